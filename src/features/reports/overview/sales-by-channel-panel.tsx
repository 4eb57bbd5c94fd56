/*
 * Compares till and online revenue as two labelled bars, each sized by its share of the two
 * together. The shares are worked out here from the revenues in `breakdown`, so they describe
 * these two channels and nothing else. Where wholesale is enabled, the card says that its orders
 * are left out.
 */
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useCurrency } from '@/foundation/money/use-currency'
import { percentOf, type SalesOverview } from '@/services/reports/reports-service'
import { Card } from '@/ui/card'
import { cn } from '@/ui/cn'
import { shareText } from '../figure-texts'

export function SalesByChannelPanel({
  breakdown: { pos, online },
}: {
  breakdown: SalesOverview['channelBreakdown']
}) {
  const { formatPrice } = useCurrency()
  const sellsWholesale = useB2BEnabled()
  const channels = [
    { label: 'In-store (POS)', fill: 'bg-brand-600', ...pos },
    { label: 'Online orders', fill: 'bg-success', ...online },
  ]
  return (
    <Card
      title="Sales by Channel"
      description={
        sellsWholesale &&
        'Wholesale orders aren’t among these figures. Profit Analysis has them in its bottom line.'
      }
    >
      <ul className="flex flex-col gap-4">
        {channels.map(({ label, fill, revenue, transactions }) => {
          // The same share feeds the text and the bar, but only the bar is capped at 100. If one
          // channel is negative, say 120 against -20, the other's share is 120% of the sum, which
          // the text may say but the bar can't draw. A share of 0.03 reads `<0.1%`, yet its bar
          // keeps the true width.
          const share = percentOf(revenue, pos.revenue + online.revenue)
          return (
            <li key={label}>
              <div className="mb-1.5 flex flex-wrap items-center gap-x-2 text-sm">
                <span className={cn('size-2 rounded-full', fill)} />
                <span className="mr-auto text-ink">{label}</span>
                <span className="text-ink-soft tabular-nums">
                  <span className="font-medium text-ink">{formatPrice(revenue)}</span>
                  {` · ${transactions.toLocaleString()} txns · ${shareText(share)}`}
                </span>
              </div>
              <div className="h-2 overflow-hidden rounded-full bg-ink/6">
                <div
                  className={cn('h-full rounded-full', fill)}
                  style={{ width: `${Math.min(share, 100)}%` }}
                />
              </div>
            </li>
          )
        })}
      </ul>
    </Card>
  )
}
