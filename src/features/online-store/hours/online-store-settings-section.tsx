/*
 * Shows and saves the rules for when and how the online store takes orders, next to the cards for
 * weekly hours and exceptions. The query's result goes into `SettingsForm`, which turns stored
 * values into form values, validates them with `schema` and saves through a store mutation.
 * Invalidating `online-store-settings` afterwards makes the query load again. Amounts are text
 * while they are edited, so they pass through `moneyText` on the way in and `parseMoney` where the
 * form needs to calculate.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import { useCurrency } from '@/foundation/money/use-currency'
import { settings } from '@/foundation/runtime/settings'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  type OnlineStoreSettings,
  OnlineStoreSettingsService,
  onlineStoreSettingsQuery,
} from '@/services/online-store/online-store-settings-service'
import { MoneyField, NumberField, SelectField, SwitchField, TextareaField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { SaveBar } from '@/shared/forms/save-bar'
import { optionalMoneyAmount } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Card } from '@/ui/card'
import { FormSkeleton } from '@/ui/form-skeleton'
import { moneyText, parseMoney } from '@/ui/money-text'
import { Notice } from '@/ui/notice'
import { ClosureExceptionsCard } from './closure-exceptions-card'
import { PoliciesHelp, ThresholdsHelp } from './help-panels'
import { OperatingHoursCard } from './operating-hours-card'

/**
 * These values must stay the same as those in the schema's `online_store_status` enum.
 */
const STATUSES = [
  { value: 'open', label: 'Open' },
  { value: 'closed', label: 'Closed' },
]

const FIELDS = 'flex flex-col gap-4'

/**
 * One rule shared by the four amounts below, so they accept and refuse the same input.
 */
const amount = optionalMoneyAmount('Enter an amount of 0 or more')

/**
 * `max_advance_order_days` may be null, so a form without a number there still passes validation.
 * The limits of 1 and 30 are set on the input, not here.
 */
const schema = z.object({
  online_store_enabled: z.boolean(),
  online_store_status: z.string().pipe(z.enum(['open', 'closed'])),
  closure_message: z.string(),
  min_delivery_amount: amount,
  min_pickup_amount: amount,
  small_order_threshold: amount,
  small_order_fee: amount,
  accept_orders_when_closed: z.boolean(),
  allow_order_scheduling: z.boolean(),
  max_advance_order_days: z.number().nullable(),
})

/** When the online store takes orders. The settings, the week and the exceptions are saved separately. */
export function OnlineStoreSettingsSection() {
  // Only the settings form waits for this query. The two cards beside it load their own data, so a
  // failure here doesn't hide them.
  const query = useQuery(onlineStoreSettingsQuery(useStoreId()))
  return (
    <div className="grid items-start gap-4 xl:grid-cols-[2fr_3fr]">
      <QueryState
        query={query}
        loading={<FormSkeleton fields={6} />}
        errorTitle="Failed to load store settings"
      >
        {(stored) => <SettingsForm stored={stored} />}
      </QueryState>
      <div className="flex min-w-0 flex-col gap-4">
        <OperatingHoursCard />
        <ClosureExceptionsCard />
      </div>
    </div>
  )
}

/** Nothing else in the back office tells merchants what to send their customers. */
function StoreAddress() {
  const { storeCode } = useCurrentStore()
  // The address needs both parts. Without a configured storefront or a store code, nothing is
  // shown rather than a broken link.
  if (!settings.storefrontUrl || !storeCode) return null
  const address = `${settings.storefrontUrl}/store/${storeCode}`
  return (
    <p className="text-ink-soft text-sm">
      {'Your store’s address for shoppers: '}
      <a
        href={address}
        target="_blank"
        rel="noopener noreferrer"
        className="focus-ring break-all rounded-sm font-medium text-brand-700 underline"
      >
        {address}
      </a>
    </p>
  )
}

/**
 * Rendered only once the settings have loaded, so `stored` is present, though single settings in
 * it may still be null.
 */
function SettingsForm({ stored }: { stored: OnlineStoreSettings }) {
  const { formatPrice } = useCurrency()
  const save = useStoreMutation({
    mutationFn: OnlineStoreSettingsService.updateStoreSettings,
    invalidates: [['online-store-settings']],
    successToast: 'Store settings saved successfully',
    errorToast: 'Failed to save store settings',
  })
  // Settings that were never stored get a fallback here: the store is enabled and open, takes
  // orders when closed and has no scheduling. The threshold is passed on without a fallback, so an
  // unset one isn't turned into 0 like the other amounts. The days use `||`, so a stored 0 becomes
  // 7 too, as the field starts at 1.
  const form = useZodForm({
    schema,
    values: {
      online_store_enabled: stored.online_store_enabled ?? true,
      online_store_status: stored.online_store_status ?? 'open',
      closure_message: stored.closure_message ?? '',
      min_delivery_amount: moneyText(stored.min_delivery_amount ?? 0, 2),
      min_pickup_amount: moneyText(stored.min_pickup_amount ?? 0, 2),
      small_order_threshold: moneyText(stored.small_order_threshold, 2),
      small_order_fee: moneyText(stored.small_order_fee ?? 0, 2),
      accept_orders_when_closed: stored.accept_orders_when_closed ?? true,
      allow_order_scheduling: stored.allow_order_scheduling ?? false,
      max_advance_order_days: stored.max_advance_order_days || 7,
    },
    // Sends what `form.edited` makes of the values instead of the whole set. The return type is
    // written out because `form` is used inside its own initializer, where TypeScript can't infer
    // it.
    onSubmit: (values): Promise<unknown> => save.mutateAsync(form.edited(values)),
  })
  // Without arguments `watch` follows the whole form, so the hints, the optional fields and the
  // fee notice react to input that hasn't been saved yet.
  const values = form.watch()
  // An amount that gives no number counts as 0 here, which only affects the notice below. It
  // appears when both are above 0: a threshold of 500 with a fee of 50 shows it, and clearing
  // either one hides it.
  const threshold = parseMoney(values.small_order_threshold, 2) ?? 0
  const fee = parseMoney(values.small_order_fee, 2) ?? 0

  // The closure message is shown only while the status is closed, and the advance days only while
  // scheduling is on. Both follow the choice in the form, so they appear before it is saved.
  return (
    <Form form={form}>
      <Card title="Online Store Status">
        <div className={FIELDS}>
          <SwitchField
            form={form}
            name="online_store_enabled"
            label="Online Store Enabled"
            hint="Master toggle to enable/disable your entire online store"
          />
          <StoreAddress />
          <SelectField
            form={form}
            name="online_store_status"
            label="Store Status"
            options={STATUSES}
            hint={
              values.online_store_status === 'closed' &&
              'Nobody can order online until you open again, whatever the order policies say.'
            }
          />
          {values.online_store_status === 'closed' && (
            <TextareaField
              form={form}
              name="closure_message"
              label="Closure Message"
              rows={3}
              placeholder="Enter a message to display to customers..."
            />
          )}
        </div>
      </Card>
      <Card title="Order Policies">
        <div className={FIELDS}>
          <SwitchField
            form={form}
            name="accept_orders_when_closed"
            label="Accept orders when closed"
            hint="Allow customers to place orders outside operating hours"
          />
          <SwitchField
            form={form}
            name="allow_order_scheduling"
            label="Allow order scheduling"
            hint="Let customers schedule orders for future pickup/delivery, at any hour when you are open, also today"
          />
          {values.allow_order_scheduling && (
            <NumberField
              form={form}
              name="max_advance_order_days"
              label="Max advance order days"
              min={1}
              max={30}
            />
          )}
          <PoliciesHelp />
        </div>
      </Card>
      <Card title="Order Thresholds">
        <div className={FIELDS}>
          <div className="grid gap-4 sm:max-xl:grid-cols-2">
            <MoneyField form={form} name="min_delivery_amount" label="Minimum delivery amount" />
            <MoneyField form={form} name="min_pickup_amount" label="Minimum pickup amount" />
            <MoneyField
              form={form}
              name="small_order_threshold"
              label="Small order threshold"
              placeholder="Optional"
            />
            <MoneyField form={form} name="small_order_fee" label="Small order fee" />
          </div>
          {threshold > 0 && fee > 0 && (
            <Notice>{`Orders under ${formatPrice(threshold)} will incur a ${formatPrice(fee)} small order fee`}</Notice>
          )}
          <ThresholdsHelp />
        </div>
      </Card>
      <SaveBar form={form} label="Save Settings" />
    </Form>
  )
}
