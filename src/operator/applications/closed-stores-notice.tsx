/*
 * Shows the closed stores matched to an applicant as a warning, each linked to its merchant page,
 * and renders nothing when there are none.
 */
import { Link } from 'react-router'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Notice } from '@/ui/notice'
import type { ClosedStore } from './closed-stores'

/** Warns the reviewer of an applicant whose store was closed before. */
export function ClosedStoresNotice({ stores }: { stores: ClosedStore[] }) {
  const timeZone = useStoreTimezone()
  // Stays below the hook, because React needs the same hooks to run on every render.
  if (stores.length === 0) return null
  // The text after the link is joined from the parts that exist: without owner and date it reads
  // "Wobbly Chairs: They break – active again". A reactivated store is still listed, with that
  // ending.
  return (
    <Notice tone="warning" title="A store of this applicant, or of the same name, was suspended or rejected">
      <ul>
        {stores.map(({ store_id, store_name, owner_email, is_closed, reason, closed_at }) => (
          <li key={store_id} className="break-words">
            <Link
              to={`/super/merchants/${store_id}`}
              className="focus-ring rounded-sm font-medium text-ink hover:underline"
            >
              {store_name}
            </Link>
            {[
              owner_email && ` (${owner_email})`,
              closed_at && `, ${formatStoreDate(closed_at, timeZone)}`,
              reason ? `: ${reason}` : ', without a reason',
              !is_closed && ' – active again',
            ]}
          </li>
        ))}
      </ul>
    </Notice>
  )
}
