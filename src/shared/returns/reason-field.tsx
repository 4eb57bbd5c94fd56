/*
 * Lets a return's reason be picked from `RETURN_REASONS` and binds it to `reason_code`. The
 * description that “other” calls for is left to the surrounding form.
 */
import { SelectField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { RETURN_REASONS, type ReturnReason } from './return-reasons'

interface ReasonFieldProps {
  form: ZodForm<ReturnReason>
  onValueChange?: (reason: string) => void
}

export function ReasonField({ form, onValueChange }: ReasonFieldProps) {
  return (
    <SelectField
      form={form}
      name="reason_code"
      label="Reason"
      required
      placeholder="Select a reason…"
      options={RETURN_REASONS}
      onValueChange={onValueChange}
    />
  )
}
