import { type FieldPathByValue, type FieldValues, useController } from 'react-hook-form'
import { FieldError } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { CredentialField, type CredentialFieldProps } from '@/shared/providers/credential-field'

export const SAVED_PLACEHOLDER = '•••• (saved — leave blank to keep)'

interface Props<Values extends FieldValues, Output> extends Omit<CredentialFieldProps, 'value' | 'onChange'> {
  form: ZodForm<Values, Output>
  name: FieldPathByValue<Values, string>
}

/** A `CredentialField` bound to a form. */
export function CredentialFormField<Values extends FieldValues, Output>({
  form,
  name,
  ...rest
}: Props<Values, Output>) {
  const { field, fieldState } = useController({ control: form.control, name })
  const change = (value: string) => {
    form.clearErrors(name)
    field.onChange(value)
  }
  return (
    <div className="flex flex-col gap-1.5">
      <CredentialField {...rest} value={field.value} onChange={change} />
      <FieldError>{fieldState.error?.message}</FieldError>
    </div>
  )
}
