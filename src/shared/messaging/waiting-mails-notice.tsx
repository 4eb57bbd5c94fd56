/*
 * Shows a warning while the query reports a time for the next mails, with the number waiting and
 * that time in the store's zone.
 */
import { useQuery } from '@tanstack/react-query'
import { formatStoreTime } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { waitingMailsQuery } from '@/services/messaging/inbox-service'
import { Notice } from '@/ui/notice'

/** Says that mails to customers are late, while some are. */
export function WaitingMailsNotice() {
  const zone = useStoreTimezone()
  const { data } = useQuery(waitingMailsQuery(useStoreId()))
  // Covers loading, a query without data and an answer without a next time alike: nothing is
  // drawn, so the notice doesn't flash up before it is known to apply.
  if (!data?.next_at) return null
  return (
    <Notice tone="warning" title={`${formatCount(data.waiting, 'email')} to customers must wait`}>
      Your store has sent as many as it may in an hour. The next ones go out at{' '}
      {formatStoreTime(data.next_at, zone)}. The allowance grows with your store, and a mail account of your
      own has none.
    </Notice>
  )
}
