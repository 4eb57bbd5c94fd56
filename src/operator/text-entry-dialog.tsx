/*
 * Wraps a form dialog around a single text field and a mutation. Submitting validates and trims
 * the text, then passes it to the caller's save; the remaining dialog props go through untouched.
 */
import * as z from 'zod'
import { type AppMutationOptions, useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog, type FormDialogProps } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'

/**
 * Blank text passes this schema; the disabled submit button is what holds it back.
 */
const schema = z.object({ text: z.string().trim() })

type Fields = z.output<typeof schema>

/**
 * The form and the disabled state are left out because the component supplies both.
 */
interface TextEntryDialogProps
  extends Omit<FormDialogProps<Fields, Fields>, 'form' | 'submitDisabled'>,
    Pick<AppMutationOptions<Fields, unknown>, 'invalidates' | 'successToast' | 'errorToast'> {
  label: string
  placeholder: string
  multiline?: boolean
  save: (text: string) => Promise<unknown>
}

/** Asks for the one text that a decision needs, and keeps it should the decision fail. */
export function TextEntryDialog({
  label,
  placeholder,
  multiline = false,
  save,
  invalidates,
  successToast,
  errorToast,
  onClose,
  children,
  ...dialog
}: TextEntryDialogProps) {
  const saving = useAppMutation({
    mutationFn: ({ text }: Fields) => save(text),
    invalidates,
    successToast,
    errorToast,
    onClose,
  })
  // The async variant returns a promise, so the form can wait for the save and learn of its
  // failure.
  const form = useZodForm({ schema, defaultValues: { text: '' }, onSubmit: saving.mutateAsync })
  const field = { form, name: 'text', label, placeholder, autoFocus: true } as const
  return (
    <FormDialog {...dialog} form={form} submitDisabled={!form.watch('text').trim()} onClose={onClose}>
      {multiline ? <TextareaField {...field} rows={3} /> : <TextField {...field} />}
      {children}
    </FormDialog>
  )
}
