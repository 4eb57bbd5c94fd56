/*
 * Offers the payment methods as buttons of which the selected one is pressed, or explains what to
 * do when there are none. The selection belongs to the parent: a press only reports an id through
 * `onSelect`. Without methods, `NoMethods` rereads the payment settings at an interval and lets
 * those with the permission switch on cash on the spot.
 */
import { Banknote, CreditCard, Smartphone } from 'lucide-react'
import type { ComponentType } from 'react'
import { Link } from 'react-router'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import type { PaymentMethodOption } from '@/services/checkout/tenders'
import { type DirectMethod, isDirectMethod } from '@/services/payments/payment-methods'
import { getPaymentSettings, updatePaymentSettings } from '@/services/settings/store-settings-service'
import { Button, buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'

/**
 * The pause between two reads of the settings, which are repeated only while `NoMethods` is on the
 * screen.
 */
const LOOK_AGAIN_MS = 5000

/**
 * The `Record` type makes the compiler demand an icon for each direct method that is added.
 */
const ICONS: Record<DirectMethod, ComponentType> = {
  cash: Banknote,
  mpesa: Smartphone,
  mpesa_c2b: Smartphone,
}

interface PaymentMethodGridProps {
  methods: readonly PaymentMethodOption[]
  /**
   * Compared with the ids. A value that matches none leaves all buttons unpressed.
   */
  selected: string
  onSelect: (method: string) => void
  disabled: boolean
}

/** Every new store comes here with its first cart: cash needs no more than a yes. */
function NoMethods() {
  const { hasAnyPermission, mayOpen } = usePermissions()
  // Whoever is asked to switch one on does so elsewhere, while the cashier waits here with a customer.
  useStoreQuery(['payment-settings'], getPaymentSettings, { staleTime: 0, refetchInterval: LOOK_AGAIN_MS })
  // Sends the one field that changes. Invalidating the same key that is polled above has the
  // settings read again right away, not only at the next interval.
  const acceptCash = useStoreMutation({
    mutationFn: (storeId) => updatePaymentSettings(storeId, { cash_instore: true }),
    invalidates: [['payment-settings']],
    successToast: 'The till accepts cash now',
    errorToast: 'Cash could not be switched on',
  })
  // Either permission is enough to switch on cash. The link to the settings also needs `mayOpen`,
  // so the button may stand there alone.
  const mayChange = hasAnyPermission(PERMISSIONS.MANAGE_SETTINGS, 'manage_payment_providers')
  return (
    <div className="rounded-lg border border-line border-dashed px-4 py-5 text-center">
      <p className="font-medium text-ink">This store accepts no payments yet.</p>
      <p className="text-pretty text-ink-soft">
        {mayChange
          ? 'Switch cash on to complete this sale. Cards and mobile money are set up in the settings.'
          : 'Ask the store’s owner, or whoever looks after its settings, to switch on cash or another way to pay. Your cart is kept.'}
      </p>
      {mayChange && (
        <div className="mt-3 flex flex-wrap justify-center gap-2">
          <Button
            variant="primary"
            icon={<Banknote />}
            busy={acceptCash.isPending}
            onClick={() => acceptCash.mutate()}
          >
            Accept cash
          </Button>
          {mayOpen('/settings/payment') && (
            <Link to="/settings/payment" className={buttonStyles()}>
              Other ways to pay
            </Link>
          )}
        </div>
      )}
    </div>
  )
}

/**
 * The test for an empty list comes first, and `NoMethods` is a component of its own, so its
 * polling doesn't run beside a filled grid.
 */
export function PaymentMethodGrid({ methods, selected, onSelect, disabled }: PaymentMethodGridProps) {
  if (!methods.length) return <NoMethods />
  return (
    <fieldset disabled={disabled} className="grid grid-cols-2 gap-2">
      <legend className="sr-only">Select Payment Method</legend>
      {methods.map(({ id, name }) => {
        // A method with id 'mpesa' gets the phone, and one that isn't direct gets the card.
        const Icon = isDirectMethod(id) ? ICONS[id] : CreditCard
        // The type keeps a press from submitting the form around the grid. Pressing the selected
        // method again still calls `onSelect`, since preventing the mouse down only stops the
        // focus from moving.
        return (
          <button
            key={id}
            type="button"
            aria-pressed={id === selected}
            // Pressed to make sure, it leaves the focus in the field where the amount is typed next.
            onMouseDown={(event) => id === selected && event.preventDefault()}
            onClick={() => onSelect(id)}
            className={cn(
              'focus-ring flex min-h-11 min-w-0 items-center gap-2 rounded-lg border px-3 py-1 text-left font-medium transition-colors disabled:cursor-not-allowed disabled:opacity-60 [&_svg]:size-5 [&_svg]:shrink-0',
              id === selected
                ? 'border-brand-600 bg-brand-50 text-brand-700 ring-1 ring-brand-600'
                : 'border-line-strong bg-surface text-ink enabled:hover:bg-canvas',
            )}
          >
            <Icon />
            <span className="min-w-0 leading-4">{name}</span>
          </button>
        )
      })}
    </fieldset>
  )
}
