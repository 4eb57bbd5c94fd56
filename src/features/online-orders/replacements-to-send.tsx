import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type OnlineOrder, replacementsToSendQuery } from '@/services/online-orders/online-orders-service'
import { ReplacementList } from '@/shared/returns/replacement-list'

interface ReplacementsToSendProps {
  order: OnlineOrder
  /** Its operator ships the order's items, and doesn't see exchanges. */
  isShippedByMarketplace: boolean
}

/** An exchange doesn't change the order's items, but whoever packs looks here. */
export function ReplacementsToSend({ order, isShippedByMarketplace }: ReplacementsToSendProps) {
  const timeZone = useStoreTimezone()
  const maySeeReturns = usePermissions().hasPermission('view_returns')
  const { data: exchanges = [] } = useQuery(replacementsToSendQuery(order))
  return exchanges.map(({ id, return_number, processed_at, replacement }) => {
    const source = `return ${return_number}`
    return (
      <section key={id} className="flex flex-col items-start gap-1">
        <h3 className="font-semibold text-ink">
          {isShippedByMarketplace ? 'Replacement to send yourself' : 'Replacement to send'}
        </h3>
        <ReplacementList replacement={replacement} />
        <p className="text-ink-soft">
          {`Exchanged on ${formatStoreDate(processed_at, timeZone)}: `}
          {maySeeReturns ? (
            <Link
              to={`/returns?return=${id}`}
              className="focus-ring tap rounded-sm font-medium text-brand-600 hover:underline"
            >
              {source}
            </Link>
          ) : (
            source
          )}
        </p>
      </section>
    )
  })
}
