/*
 * Shows the Shippo connector as a switched card around a form for the token, default carrier and
 * test mode. ShippingSection waits for the integration settings and reduces their row to
 * ShippoSettings, from which ShippoCard fills its form. Of a stored token the form knows just that
 * it exists, through `tokenConfigured`. A save sends the typed values along with the settings that
 * the form showed, then invalidates the settings so that the card gets fresh ones.
 */
import { Truck } from 'lucide-react'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { CheckboxField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useSeen } from '@/shared/forms/use-seen'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Notice } from '@/ui/notice'
import { CredentialFormField, SAVED_PLACEHOLDER } from '../credential-form-field'
import { SwitchedConnectorCard } from '../switched-connector-card'
import { INTEGRATION_SETTINGS_KEY, useIntegrationSettings } from '../use-integration-settings'
import { type ShippoSettings, saveShippoSettings, shippoSettingsOf } from './shippo-service'

function ShippoCard({ settings }: { settings: ShippoSettings }) {
  // Leaves `testMode` and `defaultCarrier` in `stored`, the two saved values that the form can
  // show.
  const { enabled, tokenConfigured, ...stored } = settings
  // The toast for errors is off because the form shows `save.error` in a notice above its button.
  const save = useStoreMutation({
    mutationFn: saveShippoSettings,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    successToast: 'Shippo connected — your token was accepted.',
    errorToast: false,
  })
  // A token is required until one is stored; after that an empty field means that the stored one
  // stays. Trimming comes before the length check, so a token of spaces has length 0 and fails the
  // minimum of 1.
  const form = useZodForm({
    schema: z.object({
      token: z
        .string()
        .trim()
        .min(tokenConfigured ? 0 : 1, 'API token is required.'),
      defaultCarrier: z.string(),
      testMode: z.boolean(),
    }),
    defaultValues: { ...stored, token: '' },
    async onSubmit(values): Promise<void> {
      // `seen` lets the service merge the edits with settings that were changed elsewhere in the
      // meantime.
      await save.mutateAsync({ ...values, seen: seenSettings })
      // Runs after the save has succeeded, so a failed one keeps what was typed. The saved values
      // become the form's new starting point, and the token is emptied so that the next save
      // doesn't send it again.
      form.reset({ ...values, token: '' })
    },
  })
  // Stands below the form because it needs the dirty flag. `onSubmit` may still use it, as it runs
  // after the render has assigned it.
  const seenSettings = useSeen(settings, form.formState.isDirty)
  return (
    <SwitchedConnectorCard
      title="Shippo — multi-carrier shipping"
      description="Checks your Shippo token and keeps it. Carrier rates, labels and tracking are not available yet."
      icon={Truck}
      column="shippo_enabled"
      isEnabled={enabled}
      isConfigured={tokenConfigured}
      disabledMessage="Shippo disabled — using your delivery zones / distance rates."
    >
      <Form form={form} className="max-w-xl">
        <CredentialFormField
          form={form}
          name="token"
          label="API token"
          type="secret"
          placeholder={tokenConfigured ? SAVED_PLACEHOLDER : 'shippo_live_… or shippo_test_…'}
          hint={
            tokenConfigured
              ? 'A token is saved. Enter a new one to replace it.'
              : 'From your Shippo dashboard → API.'
          }
        />
        <TextField
          form={form}
          name="defaultCarrier"
          label="Default carrier (optional)"
          placeholder="e.g. USPS"
          hint="Preferred carrier when buying a label without choosing one. Leave blank for cheapest."
        />
        <CheckboxField form={form} name="testMode" label="Test mode (use your Shippo test token)" />
        {save.error && <Notice tone="danger">{save.error.message}</Notice>}
        <Button type="submit" variant="primary" className="self-start" busy={form.isSubmitting}>
          {tokenConfigured ? 'Update Shippo' : 'Connect Shippo'}
        </Button>
        <p className="text-ink-faint text-xs">
          Post orders yourself and enter their tracking numbers by hand.
        </p>
      </Form>
    </SwitchedConnectorCard>
  )
}

export default function ShippingSection() {
  const { isLoaded, error, row } = useIntegrationSettings()
  // `isLoaded` means that there is data, so a failed first load ends here too and renders nothing
  // instead of an endless skeleton. The form mounts once the row is known and so doesn't start
  // from the fallback values.
  if (!isLoaded) return !error && <FormSkeleton />
  return (
    <>
      <ShippoCard settings={shippoSettingsOf(row)} />
      <p className="text-ink-soft text-sm">
        Your delivery zones and distance rates stay where they are and keep working.
      </p>
    </>
  )
}
