/*
 * Lets an operator set a store's supply-chain position and who fulfils its orders. Each select
 * saves as soon as a value is chosen, through a mutation of its own that invalidates the merchant
 * queries. The card keeps no copy of the choices: both selects show what the `store` prop holds,
 * so a new value appears once the parent passes fresh data.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import {
  VENDOR_TYPE_DESCRIPTIONS,
  VENDOR_TYPE_LABELS,
  VENDOR_TYPES,
  type VendorType,
} from '@/shared/options/vendor-types'
import { Card } from '@/ui/card'
import { Select } from '@/ui/select'
import {
  type FulfillmentMode,
  MERCHANT_KEYS,
  type Merchant,
  setStoreFulfillmentMode,
  setStoreVendorType,
} from './merchants-service'

/**
 * Built once when the module loads, since the options depend on nothing in the store.
 */
const POSITIONS = VENDOR_TYPES.map((value) => ({
  value,
  label: `${VENDOR_TYPE_LABELS[value]} — ${VENDOR_TYPE_DESCRIPTIONS[value]}`,
}))

const MODE_LABELS = { merchant: 'Merchant-fulfilled', operator: 'Operator-fulfilled' }
/**
 * `Object.entries` types its keys as plain strings, so the fulfilment select reports a string and
 * not a `FulfillmentMode`. That is why its handler compares with `operator` and turns anything
 * else into `merchant`.
 */
const MODES = Object.entries(MODE_LABELS).map(([value, label]) => ({ value, label }))

export function CapabilitiesCard({ store, disabled }: { store: Merchant; disabled: boolean }) {
  // Shared by both mutations, so each success toast names the store below its title. The literal
  // type on `variant` keeps it from widening to string.
  const saved = (title: string) => ({ title, description: store.store_name, variant: 'success' as const })
  const position = useAppMutation({
    mutationFn: (chosen: VendorType) => setStoreVendorType(store.id, chosen),
    invalidates: MERCHANT_KEYS,
    // The first argument is the reply, which isn't needed. The second is the value that was sent,
    // so the toast names the choice that was saved even if `store` hasn't been refreshed yet.
    successToast: (_, chosen) => saved(`Supply-chain position set to ${VENDOR_TYPE_LABELS[chosen]}`),
    errorToast: 'Update failed',
  })
  const fulfillment = useAppMutation({
    mutationFn: (chosen: FulfillmentMode) => setStoreFulfillmentMode(store.id, chosen),
    invalidates: MERCHANT_KEYS,
    successToast: (_, chosen) => saved(`Fulfillment set to ${MODE_LABELS[chosen]}`),
    errorToast: 'Update failed',
  })
  // One flag locks both selects. While either save is running, or the parent has an action of its
  // own under way, no second change to the same store can be started from this card.
  const busy = disabled || position.isPending || fulfillment.isPending

  // The position is shown only for stores with B2B enabled, while fulfilment is there for each
  // store. A store without a saved mode is shown as merchant-fulfilled.
  return (
    <Card title="Capabilities">
      <div className="flex flex-col gap-5 text-sm">
        {store.b2b_enabled && (
          <div className="flex flex-col gap-1.5">
            <label htmlFor="b2b-vendor-type-current" className="font-medium">
              Supply-chain position
            </label>
            <Select
              id="b2b-vendor-type-current"
              placeholder="Not set"
              options={POSITIONS}
              value={store.vendor_type ?? ''}
              disabled={busy}
              savesAtOnce
              onValueChange={(value) => {
                // Looking the value up in `VENDOR_TYPES` narrows the select's string to a
                // `VendorType`. A value that isn't in the list, such as an empty one, finds
                // nothing and saves nothing.
                const chosenType = VENDOR_TYPES.find((type) => type === value)
                if (chosenType) position.mutate(chosenType)
              }}
            />
          </div>
        )}
        <div className="flex flex-wrap items-start justify-between gap-4">
          <div className="max-w-2xl">
            <label htmlFor="fulfillment-mode" className="font-medium">
              Fulfillment
            </label>
            <p className="mt-1 text-ink-soft">
              <strong>Merchant-fulfilled</strong> — the merchant ships each order themselves (the default).
              <br />
              <strong>Operator-fulfilled</strong> — the platform ships on the merchant's behalf: you drive
              each order's status from the Fulfillment console. Delivery fees are the merchant's all the same,
              and paid out to them: take back what the courier costs you by an adjustment under Payouts.
            </p>
          </div>
          <Select
            id="fulfillment-mode"
            className="w-auto"
            options={MODES}
            value={store.fulfillment_mode ?? 'merchant'}
            disabled={busy}
            savesAtOnce
            onValueChange={(mode) => fulfillment.mutate(mode === 'operator' ? mode : 'merchant')}
          />
        </div>
      </div>
    </Card>
  )
}
