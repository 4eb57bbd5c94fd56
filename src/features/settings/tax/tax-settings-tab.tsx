/*
 * Shows the open store's tax settings in a form and saves what was edited. The settings come from
 * a query keyed by store, pass through `toTaxFormValues` into the form, and on submit
 * `form.edited` decides what goes to `updateTaxSettings`. The saved answer is then written into
 * the query cache, so that other readers of that entry see it at once. The summary below the form
 * is fed from the live form values, not from the stored ones, so it follows edits that are not
 * saved yet. Reset drops the edits first and then asks the server again.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { COUNTRY_NAME_OPTIONS } from '@/foundation/locale/countries'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  editableTaxSettingsQuery,
  type TaxSettings,
  updateTaxSettings,
} from '@/services/settings/tax-settings-service'
import { NumberField, SearchableSelectField, SelectField, SwitchField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Card } from '@/ui/card'
import { toast } from '@/ui/toast'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { TaxCodeMappingPanel } from './tax-code-mapping-panel'
import { avalaraEnabledQuery } from './tax-codes'
import { TaxOverview } from './tax-overview'
import { taxSettingsSchema, toTaxFormValues } from './tax-settings-schema'

/**
 * Each `value` is what gets stored in `tax_rounding_method`; only the label may be reworded
 * freely. Going by the labels, two lines with 0.334 tax each come to 0.66 if each line is rounded
 * (0.33 + 0.33), and to 0.67 if the sum 0.668 is.
 */
const ROUNDING_METHODS = [
  { value: 'round_per_line', label: 'Round per line item' },
  { value: 'round_total', label: 'Round total tax amount' },
]

/** The form renders only once the settings have loaded, so that it can never save defaults over them. */
export function TaxSettingsTab() {
  // The whole query object is kept, because `QueryState` needs its status and the form needs
  // `refetch` for its reset.
  const query = useQuery(editableTaxSettingsQuery(useStoreId()))
  return (
    <QueryState
      query={query}
      loading={<SectionSkeleton cards={4} />}
      errorTitle="Failed to load tax settings"
      errorDescription="Please try refreshing the page"
    >
      {(stored) => (
        <ReadOnlyWithout permissions={[PERMISSIONS.MANAGE_SETTINGS]}>
          <TaxSettingsForm stored={stored} onReload={query.refetch} />
        </ReadOnlyWithout>
      )}
    </QueryState>
  )
}

/**
 * Can rely on `stored` being there, since it is rendered from inside `QueryState`. Keeping the
 * form hooks in this inner component is what lets them start from real settings.
 */
function TaxSettingsForm({ stored, onReload }: { stored: TaxSettings; onReload: () => void }) {
  const queryClient = useQueryClient()
  // Asks for the store the settings belong to. While the answer is on its way `hasTaxCodes` is
  // undefined, so the mapping panel stays out until a truthy answer arrives.
  const { data: hasTaxCodes } = useQuery(avalaraEnabledQuery(stored.store_id))
  // The cache key takes its store id from the answer, not from the store open at that moment. A
  // save that finishes after a switch to another store therefore still lands in the entry of the
  // store it was made for.
  const save = useStoreMutation({
    mutationFn: updateTaxSettings,
    invalidates: [['tax-settings']],
    // Invalidation alone would let the till show the old rate until it has refetched.
    onSuccess: (savedSettings) =>
      queryClient.setQueryData([savedSettings.store_id, 'tax-settings'], savedSettings),
    successToast: {
      title: 'Settings Saved',
      description: 'Tax settings have been updated successfully',
      variant: 'success',
    },
    errorToast: { title: 'Error', description: 'Failed to save tax settings' },
  })
  // `stored` is converted anew at each render, so settings that arrive by a refetch or by the
  // cache write after a save reach the form through `values`.
  const form = useZodForm({
    schema: taxSettingsSchema,
    values: toTaxFormValues(stored),
    // The return type is written out because `form` is used inside its own initializer; without it
    // TypeScript would have to infer the type of `form` from itself. Returning the promise of
    // `mutateAsync` lets the submission last until the server has answered, and fail if the save
    // does.
    onSubmit: (values): Promise<TaxSettings> => save.mutateAsync(form.edited(values)),
  })

  // Handed to the save bar. It neither saves nor waits for anything.
  const reset = () => {
    // Goes first, so that the fields are back at the last known settings even if the reload is
    // slow or fails.
    form.discard()
    // Not awaited: the message below appears at once. Settings that were changed elsewhere come in
    // later as a new `stored`.
    onReload()
    toast({ title: 'Settings Reset', description: 'Tax settings have been reset to saved values' })
  }

  // The save bar stands outside the form element and is tied to it by the id `tax-settings`, so
  // `id` and `formId` have to stay equal. The overview and the tax code panel are also kept
  // outside, which leaves their controls out of this form's submission. `form.watch()` without a
  // field name follows every field, so each edit renders this component again.
  return (
    <div className="flex flex-col gap-4">
      <Form id="tax-settings" form={form}>
        <SectionHeading title="Tax Configuration" description="Configure tax rates and calculation methods" />
        <Card title="General Settings" description="Basic tax configuration for your store">
          <div className="grid gap-x-8 gap-y-5 md:grid-cols-2">
            <SearchableSelectField
              form={form}
              name="default_country"
              label="Default Country"
              hint="This will be the default country for tax calculations"
              options={COUNTRY_NAME_OPTIONS}
              placeholder="Select a country"
              searchPlaceholder="Search countries…"
              allowClear
            />
            <NumberField
              form={form}
              name="default_tax_rate"
              label="Default Tax Rate (%)"
              hint="For all goods, unless Avalara is connected: food, books or children’s clothes can’t have a lower rate of their own"
              min={0}
              step={0.01}
              digits={3}
              placeholder="e.g. 20.0"
            />
            <SwitchField
              form={form}
              name="prices_include_tax"
              label="Prices Include Tax"
              hint="On if the prices you enter already contain the tax, off if it is added at the till. Trade prices follow it too. Switching it changes none of them"
              aria-label="Toggle prices include tax"
            />
            <SwitchField
              form={form}
              name="auto_calculate_tax"
              label="Auto Calculate Tax"
              hint="Calculate tax on sales at the till and on wholesale orders. Online orders always have the default rate, but none on the delivery fee. To sell to somebody who pays no tax, such as a church, write them an invoice under Collections with a tax of 0 %, and take the tax off its prices if yours include it."
              aria-label="Toggle auto calculate tax"
            />
          </div>
        </Card>
        <Card title="Calculation Settings" description="Configure how taxes are calculated and rounded">
          <div className="grid gap-x-8 gap-y-5 md:grid-cols-2">
            <SelectField
              form={form}
              name="tax_rounding_method"
              label="Tax Rounding Method"
              hint="How to handle rounding in tax calculations"
              options={ROUNDING_METHODS}
            />
            <div className="flex flex-col gap-5">
              <SwitchField
                form={form}
                name="display_tax_breakdown"
                label="Display Tax Breakdown"
                hint="Show the tax at the till's checkout when prices include it. Receipts always do."
                aria-label="Toggle display tax breakdown"
              />
              <SwitchField
                form={form}
                name="require_tax_exemption_certificate"
                label="Require Exemption Certificate"
                hint="Kept for reference: no sale asks for a certificate."
                aria-label="Toggle require tax exemption certificate"
              />
            </div>
          </div>
        </Card>
      </Form>
      <TaxOverview settings={form.watch()}>{hasTaxCodes && <TaxCodeMappingPanel />}</TaxOverview>
      <SaveBar form={form} formId="tax-settings" onReset={reset} />
    </div>
  )
}
