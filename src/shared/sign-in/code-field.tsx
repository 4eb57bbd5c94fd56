import { settings } from '@/foundation/runtime/settings'
import { ControlField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { NO_MAIL_SERVER } from '@/shared/invitations/invitation-toast'
import { cn } from '@/ui/cn'
import type { FieldProps } from '@/ui/field'
import { Input, type InputProps } from '@/ui/input'

/** The digits of a mailed code. */
export const CODE_LENGTH = 6

export interface CodeFieldProps<Output>
  extends Pick<FieldProps, 'label' | 'hint' | 'required'>,
    Pick<InputProps, 'placeholder' | 'leading'> {
  form: ZodForm<{ code: string }, Output>
  inputClassName?: string
}

/** Takes a mailed code, also one that is pasted with spaces. */
export function CodeField<Output>({
  form,
  label,
  hint,
  required,
  inputClassName,
  ...input
}: CodeFieldProps<Output>) {
  return (
    <ControlField
      form={form}
      name="code"
      label={label}
      hint={settings.mailSender ? hint : NO_MAIL_SERVER}
      required={required}
    >
      {({ value, onValueChange }) => (
        <Input
          size="lg"
          name="code"
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="000000"
          autoFocus
          required
          {...input}
          className={cn('font-mono tracking-[0.4em]', inputClassName)}
          value={value}
          // Not maxLength, which would cut a pasted "123 456" before its space is dropped.
          onValueChange={(text) => onValueChange(text.replace(/\D/g, '').slice(0, CODE_LENGTH))}
        />
      )}
    </ControlField>
  )
}
