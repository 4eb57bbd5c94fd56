import { zodResolver } from '@hookform/resolvers/zod'
import { type SyntheticEvent, useEffect, useRef, useState } from 'react'
import { type FieldValues, type UseFormProps, type UseFormReturn, useForm } from 'react-hook-form'
import type * as z from 'zod'
import { isErrorHandled, showErrorToast } from '@/foundation/backend/error-toast'
import { editedFields } from '@/shared/forms/edited-fields'
import { refusesBlank } from '@/shared/forms/refuses-blank'
import { toast, withdrawToasts } from '@/ui/toast'

export interface ZodFormOptions<Input extends FieldValues, Output>
  extends Pick<UseFormProps<Input>, 'mode' | 'reValidateMode'> {
  schema: z.ZodType<Output, Input>
  /** What a dialog or a blank form starts from; read once. */
  defaultValues?: NoInfer<Input>
  /** For settings, instead: the stored values. Fields that haven't been edited follow them. */
  values?: NoInfer<Input>
  /** Awaited before the validation, for what isn't in the form yet, such as a running upload. */
  beforeSubmit?: () => Promise<unknown>
  /** Gets the parsed values, usually `mutation.mutateAsync`. If it rejects, the form keeps what was typed. */
  onSubmit: (values: NoInfer<Output>) => unknown
}

export interface ZodForm<Input extends FieldValues, Output = unknown>
  extends UseFormReturn<Input, unknown, Output> {
  /** Validates and submits. Ignored while a submit is running; never rejects. */
  submit: (event?: SyntheticEvent) => Promise<void>
  isSubmitting: boolean
  /** The values are on their way: what is edited now isn't saved with them. */
  isSending: boolean
  /** Whether the schema refuses a blank value there. */
  requires(name: string, blank: unknown): boolean
  /** The parsed values without those that are as the form loaded them: what a settings form writes. */
  edited(values: Output): Partial<Output>
  /** Goes back to the stored or default values. */
  discard: () => void
}

const INVALID_CONTROL =
  ':is(input, textarea, select, button)[aria-invalid="true"], [aria-invalid="true"] input'

export const focusInvalidControl = (root: ParentNode) =>
  root.querySelector<HTMLElement>(INVALID_CONTROL)?.focus()

/** react-hook-form with a zod schema. Errors appear on submit, the first gets the focus, and editing clears one. */
export function useZodForm<Input extends FieldValues, Output>({
  schema,
  defaultValues,
  values,
  beforeSubmit,
  onSubmit,
  ...modes
}: ZodFormOptions<Input, Output>): ZodForm<Input, Output> {
  const form = useForm<Input, unknown, Output>({
    reValidateMode: modes.mode === 'onChange' ? 'onChange' : 'onSubmit',
    ...modes,
    resolver: zodResolver(schema),
    defaultValues: (defaultValues ?? values) as UseFormProps<Input>['defaultValues'],
    values,
    resetOptions: values && { keepDirtyValues: true },
    // It would go by the order of registration, and can't reach our composite controls.
    shouldFocusError: false,
  })
  // Reading it subscribes to it, which `keepDirtyValues` needs.
  if (values) void form.formState.dirtyFields

  const isRunning = useRef(false)
  const hasRefused = useRef(false)
  const [phase, setPhase] = useState<'preparing' | 'sending' | null>(null)
  const [submittedForm, setSubmittedForm] = useState<{ root: ParentNode; field?: Element | null } | null>(
    null,
  )
  useEffect(() => {
    if (!submittedForm) return
    const { root, field } = submittedForm
    focusInvalidControl(root)
    // A dialog locks its fields meanwhile, which takes the focus from them.
    if (document.activeElement === document.body && field instanceof HTMLElement) field.focus()
  }, [submittedForm])

  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])

  /**
   * The edits that were sent join the baseline, which may have been read anew since; what was edited during the request stays an
   * unsaved change.
   */
  const markSaved = (edits: Partial<Input>) => {
    const current = structuredClone(form.getValues())
    const saved = { ...structuredClone(form.formState.defaultValues), ...edits } as Input
    form.reset(saved, { keepDirtyValues: false })
    if (JSON.stringify(current) === JSON.stringify(saved)) return
    form.reset(current, { keepDirtyValues: false, keepDefaultValues: true })
  }

  /** The notice goes with the next submit, whose result it would cover. */
  const refuse = (title: string) => {
    hasRefused.current = true
    toast({ title, variant: 'destructive', isPassing: true })
  }

  const submit = async (event?: SyntheticEvent) => {
    event?.preventDefault()
    // React would bubble it out of a dialog's portal to the form that opened the dialog.
    event?.stopPropagation()
    if (isRunning.current) return
    if (hasRefused.current) withdrawToasts()
    hasRefused.current = false
    const root = event?.currentTarget.closest('form, fieldset') ?? document
    // Its value is null, as if the user had wanted none.
    const unread = root.querySelector<HTMLInputElement>('input[data-unread]')
    if (unread) {
      refuse(`Write “${unread.value}” as a plain number, such as 1250`)
      return setSubmittedForm({ root: unread.parentElement ?? root })
    }
    // Typed beside a button of its own, such as "Set", which nobody has pressed. It may be that of a form inside this one.
    const waiting = root.querySelector<HTMLInputElement>(
      'input[data-waits-for], :scope fieldset[data-waits-for] input',
    )
    if (waiting) {
      const button = waiting.closest<HTMLElement>('[data-waits-for]')?.dataset.waitsFor
      refuse(`Not saved: press “${button}” for “${waiting.value.trim()}” first, or empty its box`)
      return waiting.focus()
    }
    isRunning.current = true
    const field = document.activeElement
    try {
      if (beforeSubmit) {
        setPhase('preparing')
        await beforeSubmit()
        // Closed in the meantime: nothing is saved.
        if (!isMounted.current) return
      }
      await form.handleSubmit(async (parsed) => {
        const sentEdits =
          values && editedFields(structuredClone(form.getValues()), Object(form.formState.defaultValues))
        setPhase('sending')
        await onSubmit(parsed)
        if (sentEdits) markSaved(sentEdits)
      })()
    } catch (error) {
      if (!isErrorHandled(error)) showErrorToast(error)
    }
    isRunning.current = false
    setPhase(null)
    // Also after a valid submit: `onSubmit` may have put a backend error on a field with `setError`.
    setSubmittedForm({ root, field })
  }

  return {
    ...form,
    submit,
    isSubmitting: phase !== null,
    isSending: phase === 'sending',
    requires: (name, blank) => refusesBlank(schema, name, blank),
    edited: (sent) => {
      const { defaultValues: loaded } = form.formState
      // What was loaded may lack something that is required.
      return editedFields(Object(sent), Object(schema.safeParse(loaded).data ?? loaded)) as Partial<Output>
    },
    discard: () => form.reset(undefined, { keepDirtyValues: false }),
  }
}

/** A form seen as one of the fields that it shares with other forms, for a section that they have in common. */
export const formPart = <Part extends FieldValues>(form: { getValues: () => NoInfer<Part> }) =>
  form as unknown as ZodForm<Part>
