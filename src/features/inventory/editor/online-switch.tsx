/*
 * Binds a labelled switch to the `is_online_enabled` field of any form with the shared details;
 * value and changes stay in the form.
 */
import { SwitchField } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import type { DetailsValues } from './shared-fields'

export function OnlineSwitch({ form }: { form: ZodForm<DetailsValues> }) {
  return (
    <SwitchField
      form={form}
      name="is_online_enabled"
      label="Enable online"
      hint="Publish this product to your online storefront. On by default."
    />
  )
}
