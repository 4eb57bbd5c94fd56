/*
 * Draws the settings form for automated tax through Avalara and saves it. TaxSection waits for the
 * integration settings row, turns it into AvalaraSettings and mounts AvalaraCard with it. The card
 * splits those settings into two flags and the form's starting values, and validates by a schema
 * that depends on whether credentials are stored. Saving sends the typed values together with the
 * settings that the form was showing.
 */
import { Landmark } from 'lucide-react'
import * as z from 'zod'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { CheckboxField, SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useSeen } from '@/shared/forms/use-seen'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Notice } from '@/ui/notice'
import { CredentialFormField, SAVED_PLACEHOLDER } from '../credential-form-field'
import { SwitchedConnectorCard } from '../switched-connector-card'
import { INTEGRATION_SETTINGS_KEY, useIntegrationSettings } from '../use-integration-settings'
import { type AvalaraSettings, avalaraSettingsOf, saveAvalaraSettings } from './avalara-service'

const ENVIRONMENTS = [
  { value: 'production', label: 'Production' },
  { value: 'sandbox', label: 'Sandbox' },
]

/**
 * Both credentials are needed for the first connection; after that they may stay blank to keep the
 * stored ones. With configured false, an account ID without a license key fails, and the message
 * stands at the license key field whichever of the two is missing. Values are trimmed first, so
 * spaces alone don't pass.
 */
const schemaFor = (configured: boolean) =>
  z
    .object({
      environment: z.string(),
      accountId: z.string().trim(),
      licenseKey: z.string().trim(),
      companyCode: z.string().trim().min(1, 'Company Code is required.'),
      defaultTaxCode: z.string().trim(),
      addressValidation: z.boolean(),
    })
    .refine(({ accountId, licenseKey }) => configured || (accountId && licenseKey), {
      path: ['licenseKey'],
      message: 'Account ID and License Key are required.',
    })

function AvalaraCard({ settings }: { settings: AvalaraSettings }) {
  // The two flags drive the card and the schema. What remains, environment, companyCode,
  // defaultTaxCode and addressValidation, becomes the form's starting values.
  const { enabled, configured, ...stored } = settings
  const platform = usePlatformDisplayName()
  // Errors get no toast because the form shows save.error in a notice above its button.
  const save = useStoreMutation({
    mutationFn: saveAvalaraSettings,
    invalidates: [INTEGRATION_SETTINGS_KEY],
    successToast: (_, { environment }) =>
      environment === 'sandbox'
        ? 'Avalara sandbox connected — your own tax rates still apply.'
        : 'Avalara connected — tax is now calculated automatically at the till.',
    errorToast: false,
  })
  const form = useZodForm({
    schema: schemaFor(configured),
    defaultValues: { ...stored, accountId: '', licenseKey: '' },
    // mutateAsync rejects on failure, so the reset is skipped and what the user typed stays in the
    // form. After a success the saved values become the new defaults, which makes the form clean
    // again, and the credentials are blanked.
    async onSubmit(values): Promise<void> {
      // seenSettings is declared further down, which works because this runs on submit, after the
      // render has finished.
      await save.mutateAsync({ ...values, seen: seenSettings })
      form.reset({ ...values, accountId: '', licenseKey: '' })
    },
  })
  // Needs the form's dirty flag, so it has to come after useZodForm. When credentials are already
  // stored, the save merges the typed values with this and a fresh read of the settings.
  const seenSettings = useSeen(settings, form.formState.isDirty)
  // Spread after a field's own placeholder, so it replaces that text once credentials are stored.
  // Otherwise it is false, and spreading false adds nothing.
  const saved = configured && {
    placeholder: SAVED_PLACEHOLDER,
    hint: 'A value is saved. Enter a new one to replace it.',
  }
  // Follows the select as the user changes it, before anything is saved.
  const environmentHint =
    form.watch('environment') === 'sandbox' ? (
      <span className="text-warning-ink">
        Sandbox is for testing. Real sales will not use automatic tax while this is selected — your own tax
        rates apply instead, so customers are still charged correctly.
      </span>
    ) : (
      'Automatic tax applies to sales at the till. Online orders use your own tax rate.'
    )
  return (
    <SwitchedConnectorCard
      title="Avalara — automated tax"
      description="Jurisdiction-accurate sales tax & VAT, calculated at the till and posted to your ledger."
      icon={Landmark}
      column="avalara_enabled"
      isEnabled={enabled}
      isConfigured={configured}
      disabledMessage="Avalara disabled — using your manual tax rate."
    >
      <Form form={form} className="max-w-xl">
        <SelectField
          form={form}
          name="environment"
          label="Environment"
          options={ENVIRONMENTS}
          hint={environmentHint}
        />
        <CredentialFormField
          form={form}
          name="accountId"
          label="Account ID"
          placeholder="e.g. 2000000000"
          {...saved}
        />
        <CredentialFormField
          form={form}
          name="licenseKey"
          label="License Key"
          type="secret"
          placeholder="Your Avalara license key"
          {...saved}
        />
        <TextField
          form={form}
          name="companyCode"
          label="Company Code"
          placeholder="e.g. DEFAULT"
          hint="The company in your Avalara account that holds your nexus configuration."
        />
        <TextField
          form={form}
          name="defaultTaxCode"
          label="Default tax code"
          placeholder="P0000000"
          hint="Used for products without a category-specific tax code. P0000000 = tangible goods."
        />
        <CheckboxField
          form={form}
          name="addressValidation"
          label="Validate & normalize shipping addresses before calculating tax (recommended)"
        />
        {save.error && <Notice tone="danger">{save.error.message}</Notice>}
        <Button type="submit" variant="primary" className="self-start" busy={form.isSubmitting}>
          {configured ? 'Update Avalara' : 'Connect Avalara'}
        </Button>
        <p className="text-ink-faint text-xs">
          Nexus (where you collect tax) is configured in your Avalara account. When Avalara is unavailable,{' '}
          {platform} falls back to your manual tax rate so a sale is never blocked.
        </p>
      </Form>
    </SwitchedConnectorCard>
  )
}

export default function TaxSection() {
  const { isLoaded, error, row } = useIntegrationSettings()
  // With an error and no data this renders nothing. Waiting matters because the card builds its
  // form from the settings it mounts with: drawn too early, it would begin with the fallbacks of
  // avalaraSettingsOf instead of what the store has saved.
  if (!isLoaded) return !error && <FormSkeleton />
  return (
    <>
      <AvalaraCard settings={avalaraSettingsOf(row)} />
      <p className="text-ink-soft text-sm">
        Map your product categories to tax codes, and set your manual fallback rate, in{' '}
        <strong className="font-medium text-ink">Settings → Tax</strong>.
      </p>
    </>
  )
}
