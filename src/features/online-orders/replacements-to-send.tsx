import { useQuery } from '@tanstack/react-query'
import { Link } from 'react-router'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type OnlineOrder, replacementsToSendQuery } from '@/services/online-orders/online-orders-service'
import { ReplacementList } from '@/shared/returns/replacement-list'

/** An exchange doesn't change the order's items, but whoever packs looks here. */
export function ReplacementsToSend({ order }: { order: OnlineOrder }) {
  const timeZone = useStoreTimezone()
  const { data: exchanges = [] } = useQuery(replacementsToSendQuery(order))
  return exchanges.map(
    ({ id, return_number, processed_at, replacement }) =>
      replacement && (
        <section key={id} className="flex flex-col items-start gap-1">
          <h3 className="font-semibold text-ink">Replacement to send</h3>
          <ReplacementList replacement={replacement} />
          <p className="text-ink-soft">
            {`Exchanged on ${formatStoreDate(processed_at, timeZone)}: `}
            <Link
              to={`/returns?return=${id}`}
              className="focus-ring tap rounded-sm font-medium text-brand-600 hover:underline"
            >
              {`return ${return_number}`}
            </Link>
          </p>
        </section>
      ),
  )
}
