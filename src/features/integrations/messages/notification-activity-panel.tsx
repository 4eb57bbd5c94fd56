import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleMinus, CircleX, Mail, MessageSquare, RefreshCw } from 'lucide-react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { formatShortTimeAgo } from '@/foundation/locale/dates'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { activityQuery, type NotificationActivityEntry } from './messages-service'

const NOTIFICATION_ACTIVITY_PAGE_SIZE = 10

const NOTIFICATION_TRIGGER_LABELS: Record<string, string> = {
  order_confirmation: 'Order confirmation',
  order_confirmed: 'Order confirmed',
  order_processing: 'Order being prepared',
  order_shipped: 'Order shipped',
  order_delivered: 'Order delivered',
  order_cancelled: 'Order cancelled',
  order_refunded: 'Order refunded',
  customer_welcome: 'Welcome',
  gift_card: 'Gift card delivery',
}

function detailOf({ status, provider, error, attempts }: NotificationActivityEntry): string {
  if (status === 'sent') return `Sent via ${provider || 'provider'}`
  if (status === 'skipped') return error ? `Skipped — ${error}` : 'Skipped'
  if (status !== 'failed') return ''
  return `Failed${error ? ` — ${error.slice(0, 80)}` : ''}${attempts > 1 ? ` · ${attempts} attempts` : ''}`
}

function StatusMark({ status }: { status: string }) {
  if (status === 'sent') return <CircleCheck aria-hidden="true" className="text-success-ink" />
  if (status === 'failed') return <CircleX aria-hidden="true" className="text-danger" />
  return <CircleMinus aria-hidden="true" />
}

function Entry({ entry }: { entry: NotificationActivityEntry }) {
  return (
    <li className="flex items-start gap-3 px-5 py-3 text-ink-faint [&>svg]:mt-0.5 [&>svg]:size-4 [&>svg]:shrink-0">
      <StatusMark status={entry.status} />
      {entry.channel === 'sms' ? (
        <MessageSquare role="img" aria-label="SMS" />
      ) : (
        <Mail role="img" aria-label="Email" />
      )}
      <div className="min-w-0 flex-1">
        <p className="font-medium text-ink text-sm">
          {NOTIFICATION_TRIGGER_LABELS[entry.trigger_key] ?? entry.trigger_key}
        </p>
        <p className="break-words text-ink-soft text-xs">{detailOf(entry)}</p>
      </div>
      <span className="text-xs tabular-nums">{formatShortTimeAgo(entry.updated_at)}</span>
    </li>
  )
}

/** Lists the platform's mail too, so a store without a sender of its own sees what went out in its name. */
export function NotificationActivityPanel({ storeId, configured }: { storeId: string; configured: boolean }) {
  const platform = usePlatformDisplayName()
  const query = useQuery(activityQuery(storeId))
  const { page, setPage } = useListState({ filters: {}, pageSize: NOTIFICATION_ACTIVITY_PAGE_SIZE })
  const empty = configured ? (
    <EmptyState
      icon={<Mail />}
      title="No notifications sent yet."
      description="Order confirmations, shipping updates, and more will appear here."
    />
  ) : (
    <EmptyState
      icon={<Mail />}
      title="No activity yet"
      description="Configure a notification provider in the Email & SMS section to start sending — activity will appear here."
    />
  )
  return (
    <Card
      flush
      title="Notification activity"
      description={`Transactional messages ${platform} has sent to your customers.`}
      actions={
        <Button size="sm" icon={<RefreshCw />} busy={query.isFetching} onClick={() => query.refetch()}>
          Refresh
        </Button>
      }
    >
      <QueryState query={query} empty={empty}>
        {(entries) => (
          <>
            <ul className="divide-y divide-line-soft">
              {pageRows([...entries.entries()], page, NOTIFICATION_ACTIVITY_PAGE_SIZE).map(
                ([position, entry]) => (
                  <Entry key={position} entry={entry} />
                ),
              )}
            </ul>
            <PaginationFooter
              currentPage={page}
              totalItems={entries.length}
              itemsPerPage={NOTIFICATION_ACTIVITY_PAGE_SIZE}
              onPageChange={setPage}
              label="messages"
            />
          </>
        )}
      </QueryState>
    </Card>
  )
}
