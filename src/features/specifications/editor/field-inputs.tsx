/*
 * Draws the input for one specification field, picked by the field's type. SpecFieldInput looks
 * the type up in a table of small components, which share the same props: the raw stored value
 * goes in, and a changed value goes out through onValueChange. None of them holds state, so the
 * form around them stays the owner of the value. Each must cope with a stored value of the wrong
 * type, which it displays as text, as empty or as unticked without altering it until the user
 * makes a change.
 */
import { ChevronDown, ExternalLink } from 'lucide-react'
import type { ComponentType } from 'react'
import type { SpecificationField } from '@/services/specifications/specification-records'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { DateInput } from '@/ui/date-input'
import { useFieldControl } from '@/ui/field'
import { Input, type InputProps, inputStyles } from '@/ui/input'
import { Menu, MenuCheckItem } from '@/ui/menu'
import { NumberInput } from '@/ui/number-input'
import { Select } from '@/ui/select'
import { Textarea } from '@/ui/textarea'
import { RemovableChip } from '../removable-chip'
import { valueText } from '../value-text'
import { isWebAddress } from './sheet-rules'

/** The label and the error come from the `Field` around the input. */
interface SpecInputProps {
  field: SpecificationField
  /** Whatever is stored: an imported or copied value may not have the type of its field. */
  value: unknown
  /**
   * Takes the whole new value in the type that the control yields, such as an array of texts from
   * the multiselect.
   */
  onValueChange: (value: unknown) => void
  /**
   * Disables the control, and also takes away the link of a web address and the removal of chips.
   */
  readOnly?: boolean
}

/**
 * The rest props carry onValueChange and the input type through to Input. They are spread first,
 * so that value, placeholder and disabled set here win over them. A placeholder stored with the
 * field goes before the one given for its type.
 */
function SpecTextInput({
  field,
  value,
  readOnly,
  placeholder,
  ...input
}: SpecInputProps & Pick<InputProps, 'type' | 'placeholder'>) {
  return (
    <Input
      {...input}
      value={valueText(value)}
      placeholder={field.placeholder_text ?? placeholder}
      disabled={readOnly}
    />
  )
}

function SpecNumberInput({ field, value, onValueChange, readOnly }: SpecInputProps) {
  // Number('') is 0, so a value with empty text is caught first; otherwise a blank field would
  // display 0. A stored '12' displays 12, while '1.2 kg' gives NaN and so an empty input.
  const number = valueText(value) === '' ? Number.NaN : Number(value)
  return (
    <NumberInput
      digits={10}
      signed
      // It may be a serial number.
      data-scanner-input={undefined}
      value={Number.isNaN(number) ? null : number}
      onValueChange={onValueChange}
      placeholder={field.placeholder_text ?? undefined}
      disabled={readOnly}
    />
  )
}

/**
 * The stored value must equal one of the options exactly. If it doesn't, for instance because the
 * option was since removed from the field, the select falls back to its empty first entry, and the
 * form keeps the old value until another is chosen.
 */
function SpecSelectInput({ field, value, onValueChange, readOnly }: SpecInputProps) {
  return (
    <Select
      options={[
        { value: '', label: `Select ${field.field_label}` },
        ...field.field_options.map((option) => ({ value: option, label: option })),
      ]}
      value={field.field_options.find((option) => option === value) ?? ''}
      onValueChange={onValueChange}
      disabled={readOnly}
    />
  )
}

/**
 * The list's button fills the whole box, and the layer of chips above it ignores the pointer, so
 * that a click beside the chips still opens the list. Preventing the default of the select event
 * keeps the menu open, so that several options can be ticked in one go.
 */
function SpecMultiSelectInput({ field, value, onValueChange, readOnly }: SpecInputProps) {
  // The button is built by hand, so the id, the description and the invalid state of the
  // surrounding Field have to be passed to it here.
  const control = useFieldControl()
  // A stored value that isn't an array counts as nothing chosen, and the first toggle replaces it
  // with an array. A chosen value that is no longer among the options has no menu entry, but still
  // gets a chip by which it can be removed.
  const chosenValues = Array.isArray(value) ? value.map(valueText) : []
  // Removes the option if it is chosen, else appends it, so the values stand in the order of
  // choosing: toggling A in ['B'] gives ['B', 'A'], and toggling B then leaves ['A'].
  const toggle = (option: string) =>
    onValueChange(
      chosenValues.includes(option)
        ? chosenValues.filter((other) => other !== option)
        : [...chosenValues, option],
    )
  // The chips overlay the button that opens the list, because buttons can't be nested.
  return (
    <div className="relative">
      <Menu
        align="start"
        className="max-h-60 w-(--radix-dropdown-menu-trigger-width) overflow-y-auto"
        trigger={
          <button
            type="button"
            id={control.id}
            aria-describedby={control['aria-describedby']}
            disabled={readOnly}
            className={cn(
              inputStyles(),
              'absolute inset-0 flex h-full items-center justify-end',
              control['aria-invalid'] && 'border-danger',
            )}
          >
            <ChevronDown aria-hidden="true" className="-mr-0.5 size-4 text-ink-faint" />
          </button>
        }
      >
        {field.field_options.map((option) => (
          <MenuCheckItem
            key={option}
            checked={chosenValues.includes(option)}
            onCheckedChange={() => toggle(option)}
            onSelect={(event) => event.preventDefault()}
          >
            {option}
          </MenuCheckItem>
        ))}
      </Menu>
      <div className="pointer-events-none relative flex min-h-9 flex-wrap items-center gap-1 p-1.5 pr-8 pointer-coarse:min-h-11">
        {chosenValues.length === 0 && (
          <span className="px-1.5 text-ink-faint text-sm">Select {field.field_label}</span>
        )}
        {chosenValues.map((option) => (
          <RemovableChip key={option} text={option} onRemove={readOnly ? undefined : () => toggle(option)} />
        ))}
      </div>
    </div>
  )
}

/**
 * Ticked for a real true and nothing else: a stored text 'true' reads as No. The visible label is
 * the answer, so the field's own label is given as the accessible name.
 */
function SpecBooleanInput({ field, value, onValueChange, readOnly }: SpecInputProps) {
  return (
    <Checkbox
      aria-label={field.field_label}
      label={value === true ? 'Yes' : 'No'}
      checked={value === true}
      onCheckedChange={onValueChange}
      disabled={readOnly}
    />
  )
}

function SpecDateInput({ value, onValueChange, readOnly }: SpecInputProps) {
  return <DateInput value={valueText(value)} onValueChange={onValueChange} disabled={readOnly} />
}

function SpecTextareaInput({ field, value, onValueChange, readOnly }: SpecInputProps) {
  return (
    <Textarea
      value={valueText(value)}
      onValueChange={onValueChange}
      placeholder={field.placeholder_text ?? undefined}
      disabled={readOnly}
    />
  )
}

/**
 * The swatch and the text input edit the same value. A native colour input takes six hex digits
 * after the #, so for other text, such as 'red' or '#fff', the swatch falls back to black while
 * the text input still shows what is stored.
 */
function SpecColorInput(props: SpecInputProps) {
  const text = valueText(props.value)
  return (
    <div className="flex gap-2">
      <input
        type="color"
        aria-label={`Pick ${props.field.field_label}`}
        value={/^#[0-9a-f]{6}$/i.test(text) ? text : '#000000'}
        onChange={(event) => props.onValueChange(event.target.value)}
        disabled={props.readOnly}
        className={cn(inputStyles(), 'w-12 shrink-0 p-1')}
      />
      <SpecTextInput {...props} placeholder="#000000" />
    </div>
  )
}

function SpecUrlInput(props: SpecInputProps) {
  const address = valueText(props.value)
  return (
    <div className="flex items-center gap-1">
      <SpecTextInput {...props} type="url" placeholder="https://example.com" />
      {isWebAddress(address) && !props.readOnly && (
        <a
          href={address}
          target="_blank"
          rel="noopener noreferrer"
          aria-label="Open in a new tab"
          className="tap-height grid w-9 shrink-0 place-items-center self-stretch rounded-lg text-brand-700"
        >
          <ExternalLink aria-hidden="true" className="size-4" />
        </a>
      )}
    </div>
  )
}

/**
 * Keyed by field_type. The components, including the two inline ones, are created once at module
 * level; if they were made during a render, React would remount the input at each keystroke and it
 * would lose focus.
 */
const SPEC_FIELD_INPUTS: Record<string, ComponentType<SpecInputProps>> = {
  number: SpecNumberInput,
  select: SpecSelectInput,
  multiselect: SpecMultiSelectInput,
  boolean: SpecBooleanInput,
  date: SpecDateInput,
  textarea: SpecTextareaInput,
  color: SpecColorInput,
  url: SpecUrlInput,
  email: (props) => <SpecTextInput {...props} type="email" placeholder="name@example.com" />,
  phone: (props) => <SpecTextInput {...props} type="tel" placeholder="+1 (555) 123-4567" />,
}

/** The control for a field's type; a line of text for the types that have none. */
export function SpecFieldInput(props: SpecInputProps) {
  // A type without an entry in the table gets the plain text input.
  const Control = SPEC_FIELD_INPUTS[props.field.field_type] ?? SpecTextInput
  return <Control {...props} />
}
