/*
 * Shows the store's general settings and saves edited details once they are confirmed. The fetched
 * store feeds the form and the cards, and a copy fetched since mounting also replaces the open
 * store that the rest of the app reads. A submit passes through `confirmAndSubmit`, which
 * validates, asks, and only then lets the form run its mutation with the edited fields. The logo
 * parts and the returns card save by themselves, outside that path. A change of currency goes
 * further than other edits: it has its own warning and ends in a page reload.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useEffect } from 'react'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import type { Store } from '@/foundation/backend/records'
import { DeploymentFlagGate } from '@/foundation/deployment/feature-gates'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { COUNTRY_NAME_OPTIONS } from '@/foundation/locale/countries'
import { TIME_ZONE_OPTIONS } from '@/foundation/locale/time-zones'
import { clearCachedCurrency } from '@/foundation/money/currency-cache'
import { storeCurrencyService } from '@/foundation/money/store-currency-service'
import { useStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { SearchableSelectField, SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { SectionHeading } from '../section-heading'
import { SectionSkeleton } from '../section-skeleton'
import { LogoVariantsPanel } from './logo-variants-panel'
import { ReturnsAutomationCard } from './returns-automation-card'
import { storeDetailsSchema, toStoreDetails } from './store-details-schema'
import { saveStoreDetails, storeDetailsQuery } from './store-details-service'
import { StoreLogo } from './store-logo'

/**
 * Time between a saved currency change and the reload, so that the toast announcing it can be read
 * first.
 */
const RELOAD_DELAY_MS = 1200

/**
 * Built once, when the module loads. The code is both the stored value and the start of the label,
 * as in "KES - " followed by the name.
 */
const CURRENCY_OPTIONS = storeCurrencyService
  .getGlobalCurrencies()
  .map(({ code, name }) => ({ value: code, label: `${code} - ${name}` }))

/**
 * Both codes go into the text because the number stays while its unit changes: from USD to KES it
 * reads "What was USD 1,000 becomes KES 1,000".
 */
const currencyWarning = (before: string, after: string) =>
  [
    'Nothing is converted: prices, gift cards, debts and past sales keep their numbers.',
    `What was ${before} 1,000 becomes ${after} 1,000, also where an earlier sale is refunded.`,
    `A QuickBooks company is disconnected, since it counts in ${before}.`,
  ].join(' ')

/** A marketplace sells in shillings only, so the goods of a store that takes them up can be bought from then on. */
const OPENS_SALE =
  'What is online goes on sale at these numbers at once: take it offline first. The currency can’t be changed back.'

/**
 * `children` land below the returns card and above the save bar, inside the same read-only wrapper
 * as the form.
 */
export function GeneralSettings({ children }: { children?: ReactNode }) {
  const query = useQuery(storeDetailsQuery(useStoreId()))
  const { replaceStore } = useStore()
  // The header, the till and receipts read the open store, not this query.
  const freshStore = query.isFetchedAfterMount ? query.data : undefined
  // Until a fetch has ended since this mount, `freshStore` is undefined and nothing is replaced. A
  // result cached by an earlier visit can therefore fill the form but can't overwrite the open
  // store with older data.
  useEffect(() => freshStore && replaceStore(freshStore), [freshStore, replaceStore])

  return (
    <QueryState query={query} loading={<SectionSkeleton cards={3} />} errorTitle="Failed to load settings">
      {(store) => (
        <ReadOnlyWithout permissions={[PERMISSIONS.MANAGE_SETTINGS]}>
          <StoreDetailsForm store={store}>
            <ReturnsAutomationCard store={store} />
            {children}
          </StoreDetailsForm>
        </ReadOnlyWithout>
      )}
    </QueryState>
  )
}

/** The cards below the form are saved on their own; the form's bar stands below them, to stay in view. */
function StoreDetailsForm({ store, children }: { store: Store; children: ReactNode }) {
  const { confirm, dialog } = useConfirmDialog()
  const { flags } = useDeploymentConfig()
  // The same normalised shape that the form holds, so the currency comparisons below are like with
  // like. A store with no currency counts as KES here, and leaving the field at KES is then no
  // change.
  const storedDetails = toStoreDetails(store)
  const save = useStoreMutation({
    mutationFn: saveStoreDetails,
    // Name and time zone are part of many of the store's queries.
    invalidates: [[]],
    // Other edits need no reload. After a currency change the cached currency is cleared before
    // the reload is scheduled, so the clearing is done by the time the page starts again.
    onSuccess: ({ currencyChanged }) => {
      if (!currencyChanged) return
      clearCachedCurrency(store.id)
      setTimeout(() => location.reload(), RELOAD_DELAY_MS)
    },
    // Tells of the reload that `onSuccess` schedules; the two must keep the same condition.
    successToast: ({ currencyChanged }) =>
      currencyChanged
        ? { title: 'Currency updated — reloading to apply the new currency everywhere.', variant: 'info' }
        : 'Settings saved successfully',
    errorToast: 'Failed to save settings',
  })
  const form = useZodForm({
    schema: storeDetailsSchema,
    values: storedDetails,
    // The written return type lets TypeScript infer `form` although this callback mentions `form`
    // itself. At run time that is no problem, as the callback runs on submit, long after the
    // assignment.
    onSubmit: (details): ReturnType<typeof saveStoreDetails> => save.mutateAsync(form.edited(details)),
  })

  // Stands in for the form's own submit. `preventDefault` keeps the browser from sending the form
  // and leaving the page; the event is optional, so this can also be called without one.
  const confirmAndSubmit = async (event?: { preventDefault(): void }) => {
    event?.preventDefault()
    const currency = form.getValues('currency')
    // Also true for a store that is in KES already, but then the message below takes its first
    // branch and this goes unused. From USD to KES with the flag on, both the warning and
    // `OPENS_SALE` are shown; from USD to EUR, the warning alone.
    const opensSale = currency === 'KES' && flags['storefront.marketplace_enabled']
    // The order matters: `&&` stops at a failed validation, so nobody is asked to confirm details
    // that can't be saved.
    const isConfirmed =
      (await form.trigger()) &&
      (await confirm({
        title: 'Save changes to general settings?',
        message:
          currency === storedDetails.currency
            ? 'Your store information will be updated.'
            : `${currencyWarning(storedDetails.currency, currency)}${opensSale ? ` ${OPENS_SALE}` : ''}`,
        confirmLabel: 'Save',
      }))
    // Declining just ends here: nothing is sent.
    if (isConfirmed) await form.submit()
  }

  // One element for two places in the markup: the usual one, and the fallback for stores whose
  // prices the operator sets. In that fallback it is offered only while the stored currency isn't
  // KES. The hint compares the watched value with the stored one, so it goes away when the old
  // currency is picked again.
  const currencyField = (
    <SelectField
      form={form}
      name="currency"
      label="Currency"
      options={CURRENCY_OPTIONS}
      hint={
        form.watch('currency') !== storedDetails.currency && 'Prices keep their numbers: none is converted.'
      }
    />
  )
  // `Form` is given `confirmAndSubmit` as its submit, not the form's own, so that submitting leads
  // to the dialog first. `SaveBar` stands outside the form element and names it by id, so the two
  // ids must stay equal. The country can be picked only while none is stored; after that it is
  // plain read-only text, as the email is.
  return (
    <>
      <SectionHeading
        title="Store Information"
        description="Update your store details and business information."
      />
      <DeploymentFlagGate flag="branding.operator_customizable" invert>
        <StoreLogo url={store.logo_url} />
        <LogoVariantsPanel storeLogoUrl={store.logo_url} />
      </DeploymentFlagGate>
      <Form
        id="store-details"
        form={{ submit: confirmAndSubmit }}
        className="grid gap-x-8 gap-y-5 py-2 md:grid-cols-2"
      >
        <TextField form={form} name="store_name" label="Store Name" />
        <Field label="Email Address">
          <Input readOnly value={store.email ?? ''} />
        </Field>
        <TextField form={form} name="phone" label="Phone Number" type="tel" />
        <TextField form={form} name="website" label="Website" type="url" />
        <TextField form={form} name="full_address" label="Address" className="md:col-span-2" />
        <TextField form={form} name="city" label="City" />
        {store.country ? (
          <Field label="Country">
            <Input readOnly value={store.country} />
          </Field>
        ) : (
          <SearchableSelectField
            form={form}
            name="country"
            label="Country"
            hint="It can’t be changed later."
            options={COUNTRY_NAME_OPTIONS}
            placeholder="Select a country"
            searchPlaceholder="Search countries…"
          />
        )}
        <DeploymentFlagGate
          flag="pricing.set_by_operator"
          invert
          fallback={
            // A store from before the marketplace has to choose the currency of its checkout before it can sell there.
            storedDetails.currency !== 'KES' && (
              <DeploymentFlagGate flag="storefront.marketplace_enabled">{currencyField}</DeploymentFlagGate>
            )
          }
        >
          {currencyField}
        </DeploymentFlagGate>
        <SearchableSelectField
          form={form}
          name="timezone"
          label="Timezone"
          hint="Used for scheduling (campaign & promotion active hours) and time-based reporting."
          options={TIME_ZONE_OPTIONS}
          placeholder="Select a timezone…"
          searchPlaceholder="Search timezones (city, region, code)…"
          emptyText="No matching timezone"
        />
      </Form>
      {children}
      <SaveBar form={form} formId="store-details" />
      {dialog}
    </>
  )
}
