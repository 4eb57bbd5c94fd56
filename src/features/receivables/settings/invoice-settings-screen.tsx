/*
 * Loads the store's invoice settings and edits them in one form, with a second tab for payment
 * instructions. The stored record becomes the form's starting values, with a default for each
 * value that is absent. On submit the schema turns the form's strings and nulls into numbers, and
 * what form.edited makes of them goes to the mutation, which then invalidates the query the screen
 * was loaded from. Submitting passes through a confirmation dialog first. The form state lives
 * above both tab panels and also drives the guards for unsaved changes.
 */
import * as z from 'zod'
import { ACTIONS } from '@/foundation/backend/database'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import {
  getInvoiceSettings,
  type InvoiceSettings,
  updateInvoiceSettings,
} from '@/services/settings/store-settings-service'
import { CheckboxField, NumberField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Card } from '@/ui/card'
import { FormSkeleton } from '@/ui/form-skeleton'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { InvoicePaymentInstructionsManager } from './invoice-payment-instructions-manager'

/**
 * Each value must equal the value of a TabPanel below, which is what ties a tab to its content.
 */
const TABS = [
  { value: 'general', label: 'General Settings' },
  { value: 'payment-instructions', label: 'Payment Instructions' },
] as const

/**
 * The options are strings like the form's own decimal_places, which is why the stored number goes
 * through String() on the way in and Number on the way out.
 */
const DECIMAL_PLACES = ['0', '1', '2', '3'].map((value) => ({ value, label: value }))

/**
 * A cleared number field holds null in the form and is saved as 0, so leaving it empty is valid
 * input and not an error.
 */
const numberOrZero = z
  .number()
  .nullable()
  .transform((number) => number ?? 0)
/**
 * Input and output types differ here: the form holds next_number as a number or null and
 * decimal_places as text, while the parsed result has plain numbers for both. For example, null
 * and '2' come out as 0 and 2.
 */
const settingsSchema = z.object({
  prefix: z.string(),
  next_number: numberOrZero,
  tax_rate: numberOrZero,
  decimal_places: z.string().transform(Number),
  footer: z.string(),
  terms: z.string(),
  show_logo: z.boolean(),
})

export function InvoiceSettingsScreen() {
  // The query yields a list of which the first entry is taken. With an empty list `stored` is
  // undefined and the form starts from its defaults.
  const query = useStoreQuery(['invoice-settings'], getInvoiceSettings)
  return (
    <QueryState query={query} loading={<FormSkeleton />} errorTitle="Failed to load settings">
      {([stored]) => <InvoiceSettingsTabs stored={stored} />}
    </QueryState>
  )
}

/** Owns the form, so that what was typed outlives a look at the other tab. */
function InvoiceSettingsTabs({ stored }: { stored: InvoiceSettings | undefined }) {
  const [tab, setTab] = useTabParam(TABS, 'section')
  const { confirm, dialog } = useConfirmDialog()
  // The key is the one InvoiceSettingsScreen queries under, so a successful save makes the loaded
  // record stale and the screen reads it again. With another key the form would go on comparing
  // against the old values.
  const save = useStoreMutation({
    mutationFn: updateInvoiceSettings,
    invalidates: [['invoice-settings']],
    successToast: 'Settings saved',
    errorToast: 'Failed to save settings',
  })
  // The counter uses `||` where the others use `??`: a stored next_number of 0 is shown as an
  // empty field, which the schema turns back into 0, while a stored tax rate of 0 stays a visible
  // 0. With no record at all the form shows two decimal places and the logo switched on.
  const form = useZodForm({
    schema: settingsSchema,
    values: {
      prefix: stored?.prefix ?? '',
      next_number: stored?.next_number || null,
      tax_rate: stored?.tax_rate ?? null,
      decimal_places: String(stored?.decimal_places ?? 2),
      footer: stored?.footer ?? '',
      terms: stored?.terms ?? '',
      show_logo: stored?.show_logo ?? true,
    },
    // Invoices made since the form loaded have advanced the counter, too.
    onSubmit: (settings): Promise<unknown> => save.mutateAsync(form.edited(settings)),
  })
  const { isDirty } = form.formState
  // The save bar does the same, but is gone while the other tab is open.
  useUnsavedChangesGuard(isDirty)
  useLeaveGuard(isDirty)

  // Takes the place of the form in <Form>, so that a submit asks before it reaches form.submit.
  // The fields and the save bar still get the real form, since they need its state. Declining the
  // question changes nothing and keeps what was typed.
  const confirmedSettings = {
    async submit(event?: { preventDefault(): void }) {
      // Has to run before the first await: by the time the dialog is answered, the browser would
      // already have carried out its own submit and reloaded the page.
      event?.preventDefault()
      const message = 'Your invoice format and default values will be updated.'
      if (await confirm({ title: 'Save changes to invoice settings?', message, confirmLabel: 'Save' })) {
        await form.submit()
      }
    },
  }

  // Both panels take their permissions from change_bank_details, so whoever may edit the settings
  // may also edit the payment instructions. The dialog is rendered in the general panel, next to
  // the form whose submit opens it, but outside the read-only wrapper.
  return (
    <Tabs label="Invoice settings" items={TABS} value={tab} onValueChange={setTab} className="max-w-3xl">
      <TabPanel value="general">
        <ReadOnlyWithout permissions={ACTIONS.change_bank_details.permissions}>
          <Form form={confirmedSettings}>
            <Card
              title="General Invoice Settings"
              description="Customize your invoice format and default values."
            >
              <div className="flex flex-col gap-4">
                <div className="grid gap-4 sm:grid-cols-2">
                  <TextField form={form} name="prefix" label="Invoice Prefix" placeholder="INV" />
                  <NumberField
                    form={form}
                    name="next_number"
                    label="Next Invoice Number"
                    min={0}
                    max={999_999_999}
                    digits={0}
                  />
                  <NumberField
                    form={form}
                    name="tax_rate"
                    label="Default Tax Rate (%)"
                    hint="Kept for reference: invoices take your store's tax rate."
                    min={0}
                    digits={3}
                  />
                  <SelectField
                    form={form}
                    name="decimal_places"
                    label="Decimal Places"
                    hint="Kept for reference: amounts have two."
                    options={DECIMAL_PLACES}
                  />
                </div>
                <TextareaField
                  form={form}
                  name="footer"
                  label="Invoice Footer"
                  hint="If your invoices must show your tax number, write it here."
                  rows={2}
                />
                <TextareaField form={form} name="terms" label="Terms & Conditions" rows={3} />
                <CheckboxField form={form} name="show_logo" label="Show store logo on invoices" />
              </div>
            </Card>
            <SaveBar form={form} />
          </Form>
        </ReadOnlyWithout>
        {dialog}
      </TabPanel>
      <TabPanel value="payment-instructions">
        <ReadOnlyWithout permissions={ACTIONS.change_bank_details.permissions}>
          <InvoicePaymentInstructionsManager />
        </ReadOnlyWithout>
      </TabPanel>
    </Tabs>
  )
}
