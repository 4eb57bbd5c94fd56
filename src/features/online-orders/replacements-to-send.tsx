/*
 * Shows one section for each of the order's returns that carries a replacement, with the goods,
 * the day of the exchange and the way to the return. Whether a section appears depends on the
 * replacement alone: sending it changes nothing here, which is why staff are asked to leave a
 * note.
 */
import { useQuery } from '@tanstack/react-query'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type OnlineOrder, orderReturnsQuery } from '@/services/online-orders/online-orders-service'
import { ReplacementList } from '@/shared/returns/replacement-list'
import { ReturnLink } from './return-link'

interface ReplacementsToSendProps {
  order: OnlineOrder
  /** Its operator ships the order's items, and doesn't see exchanges. */
  isShippedByMarketplace: boolean
}

/** An exchange doesn't change the order's items, but whoever packs looks here. */
export function ReplacementsToSend({ order, isShippedByMarketplace }: ReplacementsToSendProps) {
  const timeZone = useStoreTimezone()
  // Only decides whether the request for a note is shown; the replacements themselves are visible
  // either way.
  const mayAddNote = usePermissions().mayDo('handle_orders')
  const { data: returns = [] } = useQuery(orderReturnsQuery(order))
  return returns.map(({ id, return_number, processed_at, replacement }) => {
    // React skips null, so of three returns with one exchange a single section remains.
    if (!replacement) return null
    return (
      <section key={id} className="flex flex-col items-start gap-1">
        <h3 className="font-semibold text-ink">
          {isShippedByMarketplace ? 'Replacement to send yourself' : 'Replacement to send'}
        </h3>
        <ReplacementList replacement={replacement} />
        <p className="text-ink-soft">
          {`Exchanged on ${formatStoreDate(processed_at, timeZone)}: `}
          <ReturnLink id={id} return_number={return_number} />.
          {mayAddNote && ' Once you have sent it, add a note below, so that nobody sends it again.'}
        </p>
      </section>
    )
  })
}
