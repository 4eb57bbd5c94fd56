import { Banknote, CreditCard, Smartphone } from 'lucide-react'
import type { ComponentType } from 'react'
import { Link } from 'react-router'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import type { PaymentMethodOption } from '@/services/checkout/tenders'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'

const PAYMENT_METHOD_ICONS: Record<string, ComponentType> = {
  cash: Banknote,
  paystack: CreditCard,
  stripe: CreditCard,
  mpesa: Smartphone,
  mpesa_c2b: Smartphone,
}

interface PaymentMethodGridProps {
  methods: readonly PaymentMethodOption[]
  selected: string
  onSelect: (method: string) => void
  disabled: boolean
}

/** Every new store comes here with its first cart. */
function NoMethods() {
  const { hasAllPermissions } = usePermissions()
  return (
    <div className="rounded-lg border border-line border-dashed px-4 py-5 text-center">
      <p className="font-medium text-ink">No payment methods enabled.</p>
      <p className="text-ink-soft">Please configure payment settings first.</p>
      {hasAllPermissions(PERMISSIONS.VIEW_SETTINGS, PERMISSIONS.MANAGE_SETTINGS) && (
        <Link to="/settings/payment" className={buttonStyles({ className: 'mt-3' })}>
          Open payment settings
        </Link>
      )}
    </div>
  )
}

export function PaymentMethodGrid({ methods, selected, onSelect, disabled }: PaymentMethodGridProps) {
  if (!methods.length) return <NoMethods />
  return (
    <fieldset disabled={disabled} className="grid grid-cols-2 gap-2">
      <legend className="sr-only">Select Payment Method</legend>
      {methods.map(({ id, name }) => {
        const Icon = PAYMENT_METHOD_ICONS[id] ?? CreditCard
        return (
          <button
            key={id}
            type="button"
            aria-pressed={id === selected}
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
