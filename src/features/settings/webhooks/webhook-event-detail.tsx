/*
 * Shows one webhook event in a dialog: when it was created, its delivery attempts and, on request,
 * its payload as JSON. The event comes from the caller already loaded, while the attempts are
 * fetched here through deliveriesQuery, so title, footer and payload can render before the
 * attempts arrive. Retrying belongs to the caller: the Retry button just calls onRetry, and
 * isRetrying drives its busy state. Times are formatted in the store's time zone, not the
 * browser's.
 */
import { useQuery } from '@tanstack/react-query'
import { Check, Clock, RotateCw, X } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDateTime, formatStoreTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { Skeleton } from '@/ui/skeleton'
import { CodeBlock, ReceiverResponse } from './code-views'
import { deliveriesQuery, type WebhookDelivery, type WebhookEvent } from './webhook-service'

function DeliveryStatusBadge({ delivery: { success, status_code } }: { delivery: WebhookDelivery }) {
  // The receiver's status code wins when there is one, so a refused call shows 500 in the danger
  // tone. With a null code the text falls back on success: 200 if true, Error if false. Tone and
  // icon depend on success alone, not on the code.
  return (
    <Badge
      tone={success ? 'success' : 'danger'}
      icon={success ? <Check aria-hidden="true" /> : <X aria-hidden="true" />}
    >
      {status_code ?? (success ? 200 : 'Error')}
    </Badge>
  )
}

interface WebhookEventDetailProps {
  event: WebhookEvent
  /**
   * Owned by the caller together with onRetry, since this component holds no retry mutation of its
   * own.
   */
  isRetrying: boolean
  onRetry: () => void
  onClose: () => void
}

export function WebhookEventDetail({ event, isRetrying, onRetry, onClose }: WebhookEventDetailProps) {
  const timeZone = useStoreTimezone()
  // The store id is taken from the event itself, so the attempts are looked up in the store that
  // the event belongs to.
  const query = useQuery(deliveriesQuery(event.store_id, event.id))
  // Starts hidden. JSON.stringify runs during rendering, and just while the payload is shown.
  const [showsPayload, setShowsPayload] = useState(false)
  return (
    <Dialog
      size="lg"
      onClose={onClose}
      title={event.type}
      description={
        <>
          {formatStoreDateTime(event.created_at, timeZone)} ·{' '}
          <code className="font-mono text-xs">{event.id}</code>
        </>
      }
      bodyClassName="grid grid-cols-1 gap-3 text-sm"
      footer={
        <>
          <Button icon={<RotateCw />} busy={isRetrying} onClick={onRetry}>
            Retry
          </Button>
          <Button onClick={onClose}>Close</Button>
        </>
      }
    >
      <h3 className="font-medium text-ink">Delivery attempts</h3>
      <QueryState
        query={query}
        loading={<Skeleton className="h-16" />}
        empty={<p className="text-ink-soft">No delivery attempts yet</p>}
      >
        {(deliveries) =>
          deliveries.map((delivery) => (
            <div key={delivery.id} className="flex flex-col gap-2 border-line-soft border-b pb-3">
              <p className="flex flex-wrap items-center gap-3 text-ink-soft tabular-nums">
                <DeliveryStatusBadge delivery={delivery} />
                <span className="text-ink">Attempt #{delivery.attempt_number}</span>
                {delivery.latency_ms !== null && (
                  <span className="flex items-center gap-1">
                    <Clock aria-hidden="true" className="size-3.5" />
                    {delivery.latency_ms}ms
                  </span>
                )}
                <span className="ml-auto">{formatStoreTime(delivery.attempted_at, timeZone)}</span>
              </p>
              <ReceiverResponse success={delivery.success} body={delivery.response_body} />
            </div>
          ))
        }
      </QueryState>
      <Button size="sm" className="justify-self-start" onClick={() => setShowsPayload(!showsPayload)}>
        {showsPayload ? 'Hide' : 'Show'} event payload
      </Button>
      {showsPayload && <CodeBlock>{JSON.stringify(event.payload, null, 2)}</CodeBlock>}
    </Dialog>
  )
}
