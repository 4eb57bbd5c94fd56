/*
 * Lists the store's quote requests and expands one at a time to show the quotes received for it. A
 * request's quotes are queried only once it is opened, because the component that loads them is
 * mounted then. Accepting a quote asks for confirmation, creates an order on the backend and
 * refreshes the wholesale data; paying for that order happens in the orders tab.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, FileText } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { WHOLESALE_KEY } from '@/services/wholesale/wholesale-scope'
import { QueryState } from '@/shared/lists/query-state'
import { B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { failureToast } from '@/shared/wholesale/failure-toast'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { acceptSourcingQuote, rfqQuotesQuery, type SourcingRfq, sourcingAmount } from './sourcing-service'

export function SourcingRequestsList({ rfqs, onBrowse }: { rfqs: SourcingRfq[]; onBrowse: () => void }) {
  const zone = useStoreTimezone()
  // A single id rather than a set, so opening one request closes the previous one. Pressing the
  // open request again puts it back to null.
  const [openId, setOpenId] = useState<string | null>(null)
  // This early return must stay below the hooks above, because React needs them to run in the same
  // order on each render, whether or not there are requests.
  if (rfqs.length === 0)
    return (
      <EmptyState
        icon={<FileText />}
        title="No quote requests yet"
        description="Browse suppliers and request a quote to get started."
        action={<Button onClick={onBrowse}>Browse suppliers</Button>}
      />
    )
  return (
    <ul className="divide-y divide-line-soft rounded-xl border border-line bg-surface text-sm">
      {rfqs.map((rfq) => (
        <li key={rfq.id}>
          <button
            type="button"
            aria-expanded={openId === rfq.id}
            className="focus-ring flex w-full flex-wrap items-center gap-x-3 rounded-xl px-4 py-3 text-left"
            onClick={() => setOpenId(openId === rfq.id ? null : rfq.id)}
          >
            <span className="min-w-0 flex-1">
              <span className="block break-words font-medium">
                {[rfq.listing_title, rfq.supplier_name].filter(Boolean).join(' · ')}
              </span>
              <span className="text-ink-faint">{`${rfq.quantity.toLocaleString()} units requested · ${formatStoreDate(rfq.created_at, zone)}`}</span>
            </span>
            <B2bStatusBadge status={rfq.status} tone="brand" />
            <ChevronDown
              aria-hidden="true"
              className={cn('size-4 text-ink-faint', openId === rfq.id && 'rotate-180')}
            />
          </button>
          {openId === rfq.id && <Quotes rfqId={rfq.id} />}
        </li>
      ))}
    </ul>
  )
}

/**
 * Has its own query, confirmation dialog and mutation for the request it is given. Closing the row
 * unmounts it, which also discards a confirmation that is still open.
 */
function Quotes({ rfqId }: { rfqId: string }) {
  const query = useQuery(rfqQuotesQuery(useStoreId(), rfqId))
  const { confirm, dialog } = useConfirmDialog()
  // The answer isn't used here. Invalidating the wholesale key is what brings the new order and
  // the quote's changed status onto the screen.
  const accepting = useStoreMutation({
    mutationFn: acceptSourcingQuote,
    invalidates: [WHOLESALE_KEY],
    successToast: {
      title: 'Quote accepted',
      description: 'An order was created — pay it into escrow under My Orders.',
    },
    errorToast: failureToast('Could not accept quote'),
  })
  // Takes the total already formatted for the row, so the amount that the buyer confirms is the
  // same text they just read. Only the id is sent, so the total has no effect on the order itself.
  async function accept(id: string, total: string) {
    const message = `Accepting ${total} creates an order for you to pay into escrow.`
    if (await confirm({ title: 'Accept this quote?', message, confirmLabel: 'Accept quote' }))
      accepting.mutate(id)
  }
  return (
    <div className="flex flex-col gap-2 px-4 pb-3">
      <QueryState
        query={query}
        errorTitle="Failed to load quotes"
        empty={<p className="text-ink-faint">No quote yet — the supplier is reviewing your request.</p>}
      >
        {(quotes) =>
          quotes.map(({ id, quantity, currency, unit_price, lead_time_days: days, status }) => {
            // A quote of 200 units at 1.50 gives a total of 300, and with a lead time of 14 days
            // the line ends in ` · 14d`. The quantity is the quote's own, which can differ from
            // the one in the request. Only a quote with status `sent` gets the accept button; the
            // others show their status as text.
            const total = sourcingAmount(currency, unit_price * quantity)
            return (
              <div key={id} className="flex items-center justify-between gap-3 tabular-nums">
                {`${quantity.toLocaleString()} × ${sourcingAmount(currency, unit_price)} = ${total}${days === null ? '' : ` · ${days}d`}`}
                {status === 'sent' ? (
                  <Button
                    size="sm"
                    variant="primary"
                    busy={accepting.pendingInput === id}
                    onClick={() => accept(id, total)}
                  >
                    Accept
                  </Button>
                ) : (
                  <span className="text-ink-faint">{status}</span>
                )}
              </div>
            )
          })
        }
      </QueryState>
      {dialog}
    </div>
  )
}
