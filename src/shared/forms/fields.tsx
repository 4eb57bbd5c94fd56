/*
 * Connects input controls to a react-hook-form form: a caller names a path, and the control gets
 * its value, its change handler and its error message. useBinding reads and writes one path.
 * useField builds on it: it sorts props into those of the `Field` wrapper and those of the
 * control, and works out the required mark. Text, number, date and choice fields go through
 * useField, password and boolean fields call useBinding directly, and ControlField calls
 * useController for a control of the caller's own.
 */
import { type ReactNode, use, useId } from 'react'
import {
  type FieldPath,
  type FieldPathByValue,
  type FieldPathValue,
  type FieldValues,
  useController,
} from 'react-hook-form'
import { CurrencyContext } from '@/foundation/money/use-currency'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { PasswordInput, type PasswordInputProps } from '@/shared/sign-in/password-input'
import { Checkbox, type CheckboxProps } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { DateInput, type DateInputProps } from '@/ui/date-input'
import { Field, type FieldProps, MarksRequired } from '@/ui/field'
import { Input, type InputProps } from '@/ui/input'
import { MoneyInput, type MoneyInputProps } from '@/ui/money-input'
import { unreadAmount } from '@/ui/money-text'
import { NumberInput, type NumberInputProps } from '@/ui/number-input'
import { RadioGroup, type RadioGroupProps } from '@/ui/radio-group'
import { SearchableSelect, type SearchableSelectProps } from '@/ui/searchable-select'
import { Select, type SelectProps } from '@/ui/select'
import { Textarea, type TextareaProps } from '@/ui/textarea'
import { ToggleSwitch, type ToggleSwitchProps } from '@/ui/toggle-switch'

/**
 * `children` and `error` are left out because the field components supply both themselves.
 */
type LabelProps = Omit<FieldProps, 'children' | 'error'>

/** `name` accepts only the paths that hold a `Value`, such as `lines.0.price`. */
interface Binding<Values extends FieldValues, Output, Value> {
  form: ZodForm<Values, Output>
  name: FieldPathByValue<Values, Value | undefined>
  /** Called after the user changed the value, for fields that depend on this one. */
  onValueChange?: (value: Value) => void
}

/**
 * Props that the binding sets, so a caller can't pass a second value or handler beside it. The
 * `on${string}Change` pattern covers names such as onCheckedChange and onValuesChange. A field's
 * own `onValueChange` comes back in through Binding.
 */
type Owned =
  'form' | 'name' | 'value' | 'values' | 'checked' | 'ref' | 'onBlur' | `on${string}Change` | 'onChange'

/** A field's props: its binding, its label, and the rest for the control. `className` goes to the wrapper. */
type Props<Values extends FieldValues, Output, Value, Control> = Binding<Values, Output, Value> &
  LabelProps &
  Omit<Control, Owned | keyof LabelProps>

/**
 * Needs `form.control` from the form that owns `name`. The value may be undefined, as nothing
 * guarantees a default for the path, so components turn it into what their control takes as empty.
 */
function useBinding<Values extends FieldValues, Output, Value>(binding: Binding<Values, Output, Value>) {
  const { form, name, onValueChange } = binding
  const { field, fieldState } = useController({ control: form.control, name })
  return {
    value: field.value as Value | undefined,
    error: fieldState.error?.message,
    onBlur: field.onBlur,
    // The order matters to dependent fields: the old error goes first, then the value is stored,
    // and only then is the caller told, so its callback finds the new value already in the form.
    change: (value: Value) => {
      if (fieldState.error) form.clearErrors(name)
      field.onChange(value)
      onValueChange?.(value)
    },
  }
}

/**
 * The part of a select's props that tells whether it can be blank. Both are optional so that the
 * props of a text field fit too.
 */
interface Choices {
  options?: readonly { value: string }[]
  placeholder?: string
}

/**
 * Gives the empty value of the same kind as the current one: 'now' gives '', ['a'] gives [], and
 * 5, null or undefined gives null. useField asks the schema about this value, so the mark doesn't
 * vanish once the field is filled.
 */
const blankLike = (value: unknown) => (typeof value === 'string' ? '' : Array.isArray(value) ? [] : null)

/** Among these options none is blank. */
const hasAlwaysValue = ({ options, placeholder }: Choices) =>
  Boolean(options && !placeholder && options.every(({ value }) => value))

/** Splits a field's props into those of its `Field` and those of its control. */
function useField<Values extends FieldValues, Output, Value, Rest>(
  props: Binding<Values, Output, Value> & LabelProps & Rest & Choices,
) {
  // What is taken out here doesn't reach the control. `options` and `placeholder` stay in
  // `control`, since the select needs them as well.
  const {
    form,
    name,
    onValueChange,
    label,
    hint,
    required,
    aside,
    hideLabel,
    controlId,
    className,
    ...control
  } = props
  const { error, ...binding } = useBinding<Values, Output, Value>({ form, name, onValueChange })
  // A select with the one option 'now' and no placeholder can't be left blank, so it gets no mark.
  // One option with the value '' is enough to make it blankable again. An explicit `required`,
  // even false, wins over this.
  const isMarked = use(MarksRequired) && !hasAlwaysValue(props)
  return {
    ...binding,
    control,
    field: {
      label,
      hint,
      required: required ?? (isMarked && form.requires(name, blankLike(binding.value))),
      aside,
      hideLabel,
      controlId,
      className,
      error,
    },
  }
}

/**
 * `inputClassName` exists because `className` goes to the wrapper. The bound props come after the
 * spread of `control`, so they win over anything of the same name in it.
 */
export function TextField<Values extends FieldValues, Output>(
  props: Props<Values, Output, string, InputProps> & { inputClassName?: string },
) {
  const { inputClassName, ...rest } = props
  // useField takes `name` out of `control`, so the input gets it again from `props`.
  const { field, control, value, change, onBlur } = useField<Values, Output, string, object>(rest)
  return (
    <Field {...field}>
      <Input
        {...control}
        name={props.name}
        className={inputClassName}
        value={value ?? ''}
        onValueChange={change}
        onBlur={onBlur}
      />
    </Field>
  )
}

/** `inputName` is what password managers read; `required` marks the input, not its label. */
export function PasswordField<Values extends FieldValues, Output>({
  form,
  name,
  label,
  hint,
  controlId,
  inputName,
  ...input
}: Binding<Values, Output, string> &
  Pick<LabelProps, 'label' | 'hint' | 'controlId'> &
  Omit<PasswordInputProps, 'form' | 'name' | 'value' | 'onValueChange'> & { inputName?: string }) {
  // With useBinding instead of useField, `required` stays among the input's own props and the
  // schema isn't asked for a mark.
  const { value, error, change } = useBinding<Values, Output, string>({ form, name })
  return (
    <Field label={label} hint={hint} controlId={controlId} error={error}>
      <PasswordInput {...input} name={inputName} value={value ?? ''} onValueChange={change} />
    </Field>
  )
}

export function TextareaField<Values extends FieldValues, Output>(
  props: Props<Values, Output, string, TextareaProps> & { inputClassName?: string },
) {
  const { inputClassName, ...rest } = props
  // A missing value is shown as '', so the textarea gets a string from its first render on.
  const { field, control, value, change, onBlur } = useField<Values, Output, string, object>(rest)
  return (
    <Field {...field}>
      <Textarea
        {...control}
        className={inputClassName}
        value={value ?? ''}
        onValueChange={change}
        onBlur={onBlur}
      />
    </Field>
  )
}

/** Holds a number, or null while empty. `min` and `max` clamp; a limit with a message belongs in the schema. */
export function NumberField<Values extends FieldValues, Output>(
  props: Props<Values, Output, number | null, NumberInputProps>,
) {
  // Only undefined is turned into null below; a 0 stays 0 and isn't shown as empty.
  const { field, control, value, change, onBlur } = useField<Values, Output, number | null, object>(props)
  return (
    <Field {...field}>
      <NumberInput
        {...control}
        name={props.name}
        value={value ?? null}
        onValueChange={change}
        onBlur={onBlur}
      />
    </Field>
  )
}

/** Holds the text as typed: start it with `moneyText` and parse it with `moneyAmount`. Shows the store's currency. */
export function MoneyField<Values extends FieldValues, Output>({
  finer,
  ...props
}: Props<Values, Output, string, Partial<MoneyInputProps>> & {
  /** What to do about an amount with more decimals. */
  finer?: string
}) {
  // `finer` is already taken out of `props`, so it serves the message below and doesn't reach the
  // input.
  const { field, control, value, change, onBlur } = useField<Values, Output, string, object>(props)
  // Undefined where no CurrencyContext is provided. It is passed before the spread of `control`,
  // as `digits` is, so a caller's own currency or digits win.
  const symbol = use(CurrencyContext)?.currencySymbol
  // Most schemas say of such a text that there is no amount.
  const unread = field.error && unreadAmount(value ?? '', props.digits ?? 2, finer)
  // The message about the typed text goes before that of the schema: for “1.200” it says how to
  // write the amount instead of “Enter a price”. It is worked out only while the field has an
  // error, so typing alone brings up none.
  return (
    <Field {...field} error={unread || field.error}>
      <MoneyInput
        name={props.name}
        digits={2}
        currency={symbol}
        {...control}
        value={value ?? ''}
        onValueChange={change}
        onBlur={onBlur}
      />
    </Field>
  )
}

/** Holds "yyyy-mm-dd", or '' while empty. */
export function DateField<Values extends FieldValues, Output>(
  props: Props<Values, Output, string, DateInputProps>,
) {
  // A missing value becomes '', the same as an emptied date.
  const { field, control, value, change, onBlur } = useField<Values, Output, string, object>(props)
  return (
    <Field {...field}>
      <DateInput {...control} value={value ?? ''} onValueChange={change} onBlur={onBlur} />
    </Field>
  )
}

export function SelectField<Values extends FieldValues, Output>(
  props: Props<Values, Output, string, SelectProps>,
) {
  // `control` holds the options too, but typed only as having a `value`; they are passed again
  // from `props` for their full type.
  const { field, control, value, change, onBlur } = useField<Values, Output, string, object>(props)
  return (
    <Field {...field}>
      <Select
        {...control}
        options={props.options}
        value={value ?? ''}
        onValueChange={change}
        onBlur={onBlur}
      />
    </Field>
  )
}

type SearchableProps = Omit<SearchableSelectProps, 'multiple'>

/** Holds the chosen option's value, or '' for none. */
export function SearchableSelectField<Values extends FieldValues, Output>(
  props: Props<Values, Output, string, SearchableProps>,
) {
  // Picking the option that is already chosen changes nothing: no error is cleared and
  // `onValueChange` isn't called, so fields that depend on this one aren't reset for no reason.
  const { field, control, value, change } = useField<Values, Output, string, object>(props)
  return (
    <Field {...field}>
      <SearchableSelect
        {...control}
        options={props.options}
        value={value}
        onChange={(next) => next !== value && change(next)}
      />
    </Field>
  )
}

export function MultiSelectField<Values extends FieldValues, Output>(
  props: Props<Values, Output, string[], SearchableProps>,
) {
  // The value is a list, so the schema is asked whether it refuses an empty list once the field
  // holds one.
  const { field, control, value, change } = useField<Values, Output, string[], object>(props)
  return (
    <Field {...field}>
      <SearchableSelect
        {...control}
        options={props.options}
        multiple
        values={value}
        onValuesChange={change}
      />
    </Field>
  )
}

export function RadioField<Values extends FieldValues, Output>(
  props: Props<Values, Output, string, RadioGroupProps<string>>,
) {
  // A missing value becomes null, for which no option is chosen.
  const { field, control, value, change } = useField<Values, Output, string, object>(props)
  return (
    <Field {...field}>
      <RadioGroup {...control} options={props.options} value={value ?? null} onValueChange={change} />
    </Field>
  )
}

/** An error that belongs to no single control, such as that of a field array. Renders nothing without one. */
export function FieldError({ id, children }: { id?: string; children: ReactNode }) {
  // Callers pass the message unchecked: undefined and '' both end here.
  if (!children) return null
  return (
    <p id={id} role="alert" className="text-danger-ink text-xs">
      {children}
    </p>
  )
}

/**
 * Of the label props only these three are taken. There is no `required` here, as neither boolean
 * field works out a mark.
 */
type BooleanProps<Values extends FieldValues, Output, Control> = Binding<Values, Output, boolean> &
  Pick<LabelProps, 'label' | 'hint' | 'className'> &
  Omit<Control, Owned | keyof LabelProps>

export function CheckboxField<Values extends FieldValues, Output>(
  props: BooleanProps<Values, Output, CheckboxProps> & { inputClassName?: string },
) {
  // `label` and `hint` stay in `control` and so go to the checkbox; no `Field` is put around it.
  const { form, name, onValueChange, className, inputClassName, ...control } = props
  const { value, error, change } = useBinding<Values, Output, boolean>({ form, name, onValueChange })
  // Links the message to the checkbox. The attribute is set only while there is an error, because
  // the element with this id doesn't exist otherwise.
  const errorId = useId()
  return (
    <div className={cn('flex flex-col gap-1.5', className)}>
      <Checkbox
        {...control}
        className={inputClassName}
        aria-invalid={error ? true : undefined}
        aria-describedby={error && errorId}
        checked={value === true}
        onCheckedChange={change}
      />
      <FieldError id={errorId}>{error}</FieldError>
    </div>
  )
}

/** A settings row: label and hint on the left, the switch on the right. */
export function SwitchField<Values extends FieldValues, Output>(
  props: BooleanProps<Values, Output, ToggleSwitchProps>,
) {
  // `label` and `hint` are taken out because the row renders them itself, beside the switch.
  const { form, name, onValueChange, label, hint, className, ...control } = props
  const { value, error, change } = useBinding<Values, Output, boolean>({ form, name, onValueChange })
  // Both texts get their id from this one. The label is a plain paragraph, so the switch is named
  // through `aria-labelledby`, unless the caller gives an `aria-label`. Without a hint no
  // description is referred to.
  const id = useId()
  return (
    <div className={cn('flex items-start justify-between gap-4 text-sm pointer-coarse:min-h-7', className)}>
      <div className="flex min-w-0 flex-col gap-0.5">
        <p id={`${id}-label`} className="font-medium text-ink">
          {label}
        </p>
        {hint && (
          <p id={`${id}-hint`} className="text-ink-faint text-xs">
            {hint}
          </p>
        )}
        <FieldError>{error}</FieldError>
      </div>
      <ToggleSwitch
        aria-labelledby={props['aria-label'] ? undefined : `${id}-label`}
        aria-describedby={hint ? `${id}-hint` : undefined}
        {...control}
        checked={value === true}
        onCheckedChange={change}
      />
    </div>
  )
}

/**
 * `Name` is a type parameter so that the value handed to `children` has the type of exactly that
 * path, not of all the form's fields together.
 */
export interface ControlFieldProps<Values extends FieldValues, Output, Name extends FieldPath<Values>>
  extends LabelProps {
  form: ZodForm<Values, Output>
  name: Name
  children: (control: {
    value: FieldPathValue<Values, Name>
    onValueChange: (value: FieldPathValue<Values, Name>) => void
  }) => ReactNode
}

/** Binds any other control: `<ControlField …>{(control) => <PhoneInput {...control} />}</ControlField>`. */
export function ControlField<Values extends FieldValues, Output, Name extends FieldPath<Values>>({
  form,
  name,
  children,
  ...label
}: ControlFieldProps<Values, Output, Name>) {
  const { field, fieldState } = useController({ control: form.control, name })
  // Clears the error and stores the value as useBinding does. A caller that must react to a change
  // wraps this function inside `children`.
  const onValueChange = (value: FieldPathValue<Values, Name>) => {
    if (fieldState.error) form.clearErrors(name)
    field.onChange(value)
  }
  // `required` is passed on as the caller gave it; the schema isn't asked here.
  return (
    <Field {...label} error={fieldState.error?.message}>
      {children({ value: field.value, onValueChange })}
    </Field>
  )
}
