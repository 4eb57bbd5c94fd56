/*
 * Sums up a completed sale in one row: its total, the units still to be handed over, and the
 * change due. It holds no state, so the parent decides how long it is shown, and the status role
 * lets screen readers announce it politely.
 */
import { CircleCheck } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { cn } from '@/ui/cn'
import type { LastSale } from './navigation-state'

/** The sale just made, until the next one begins. */
export function LastSaleSummary({ sale, className }: { sale: LastSale; className?: string }) {
  const { formatPrice } = useCurrency()
  // A missing list of units counts as empty and hides the reminder. Change is left out only if it
  // is null; a change of 0 is still shown.
  const { total, change, unscannedUnits = [] } = sale
  return (
    <div role="status" className={cn('flex items-center justify-between gap-3 px-4', className)}>
      <div className="min-w-0">
        <p className="flex items-center gap-2 text-ink-soft">
          <CircleCheck aria-hidden="true" className="size-4 shrink-0 text-success" />
          {`Sale completed: ${formatPrice(total)}`}
        </p>
        {unscannedUnits.length > 0 && (
          <p className="wrap-anywhere mt-1 font-medium text-warning-ink">
            {`Hand over ${unscannedUnits.join(', ')}`}
          </p>
        )}
      </div>
      {change !== null && (
        <p className="whitespace-nowrap text-right">
          <span className="block text-ink-faint text-xs">Change</span>
          <span className="font-semibold text-ink text-lg tabular-nums">{formatPrice(change)}</span>
        </p>
      )}
    </div>
  )
}
