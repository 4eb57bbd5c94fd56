import { CircleCheck } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { cn } from '@/ui/cn'
import type { LastSale } from './navigation-state'

/** The sale just made, until the next one begins. */
export function LastSaleSummary({ sale, className }: { sale: LastSale; className?: string }) {
  const { formatPrice } = useCurrency()
  return (
    <div role="status" className={cn('flex items-center justify-between gap-3 px-4', className)}>
      <p className="flex items-center gap-2 text-ink-soft">
        <CircleCheck aria-hidden="true" className="size-4 shrink-0 text-success" />
        {`Sale completed: ${formatPrice(sale.total)}`}
      </p>
      {sale.change !== null && (
        <p className="whitespace-nowrap text-right">
          <span className="block text-ink-faint text-xs">Change</span>
          <span className="font-semibold text-ink text-lg tabular-nums">{formatPrice(sale.change)}</span>
        </p>
      )}
    </div>
  )
}
