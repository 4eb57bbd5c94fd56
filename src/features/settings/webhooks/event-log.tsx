/*
 * Lists the webhook events of the open store, filtered by type, and lets the user open one or send
 * it again. The chosen type goes into the events query, so the filtering is part of the fetch and
 * not done on loaded rows. One retry mutation serves both the rows and the detail view, and its
 * pending input tells which event is being retried. A successful retry from a row also opens that
 * event.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity, Eye, RefreshCw, RotateCw } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { EventChip } from './code-views'
import { useWebhookEventGroups } from './event-catalogue'
import { WebhookEventDetail } from './webhook-event-detail'
import { endpointsQuery, eventsQuery, type WebhookEvent, webhookActionService } from './webhook-service'

/**
 * Used twice: as the cell of the type column and as the main line of a row on small screens, where
 * that column is hidden.
 */
const typeOf = ({ type }: WebhookEvent) => <EventChip type={type} />
/**
 * Cut off by width only; the full id is still in the text. It doubles as the second line on small
 * screens.
 */
const idOf = ({ id }: WebhookEvent) => <code className="block max-w-48 truncate font-mono text-xs">{id}</code>

export function EventLog() {
  const timeZone = useStoreTimezone()
  // Flattens the groups for the select: Payments, for instance, adds `payment.succeeded`,
  // `payment.failed` and `payment.refunded` one after the other.
  const types = useWebhookEventGroups().flatMap((group) => group.types)
  // The empty string stands for all types and matches the value of the first option in the select.
  const list = useListState({ filters: { type: '' } })
  const { type } = list.filters
  // Keeps the event itself rather than its id, so the detail view stays open even if a new filter
  // or a refetch takes the row out of the list.
  const [openEvent, setOpenEvent] = useState<WebhookEvent | null>(null)
  const query = useQuery(eventsQuery(useStoreId(), type))
  // Needed only for the wording of the empty state. Until the endpoints are known, the general
  // text about activity is shown.
  const { data: endpoints } = useQuery(endpointsQuery(useStoreId()))
  // Invalidates everything under `webhooks`, not just the events, as a retry also bears on what
  // other webhook queries show.
  const retry = useStoreMutation({
    mutationFn: webhookActionService.retryEvent,
    invalidates: [['webhooks']],
    errorToast: 'Failed to retry event',
  })

  // The type filter disappears only when the list is unfiltered and known to be empty. While
  // loading, `data?.length` is undefined, which is not 0, so it shows; with a type chosen it stays
  // even for no results, or the user could not get back to all types. The separate notice covers a
  // failed refetch. Keying the detail view by event id gives it fresh state when another event is
  // opened.
  return (
    <div className="flex flex-col gap-3">
      <Toolbar
        end={
          <IconButton
            label="Refresh"
            icon={<RefreshCw />}
            busy={query.isFetching}
            onClick={() => query.refetch()}
          />
        }
      >
        {(type !== '' || query.data?.length !== 0) && (
          <Select
            aria-label="Event type"
            className="sm:w-auto"
            options={[
              { value: '', label: 'All event types' },
              ...types.map((value) => ({ value, label: value })),
            ]}
            value={type}
            onValueChange={(type) => list.setFilters({ type })}
          />
        )}
      </Toolbar>
      {query.isRefetchError && <Notice tone="danger">Failed to load events</Notice>}
      <QueryState
        query={query}
        errorTitle="Failed to load events"
        empty={
          <EmptyState
            icon={<Activity />}
            title="No events yet"
            description={
              endpoints?.length === 0
                ? 'Events are recorded once you have added an endpoint.'
                : 'Events will appear here once your store starts generating activity.'
            }
          />
        }
      >
        {(events) => (
          <ResponsiveDataList
            label="Events"
            items={events}
            rowKey={({ id }) => id}
            columns={[
              { key: 'type', header: 'Event', mobile: 'hidden', cell: typeOf },
              { key: 'id', header: 'ID', mobile: 'hidden', cell: idOf },
              {
                key: 'time',
                header: 'Time',
                mobile: 'meta',
                // Shown in the store's time zone, not in that of the browser.
                cell: (event) => formatStoreDateTime(event.created_at, timeZone),
              },
            ]}
            primary={typeOf}
            secondary={idOf}
            onRowClick={setOpenEvent}
            actionsHeader="Actions"
            actions={(event) => (
              <>
                <IconButton label="View event" icon={<Eye />} onClick={() => setOpenEvent(event)} />
                <IconButton
                  label="Retry"
                  icon={<RotateCw />}
                  busy={retry.pendingInput?.id === event.id}
                  onClick={() => retry.mutate(event, { onSuccess: () => setOpenEvent(event) })}
                />
              </>
            )}
          />
        )}
      </QueryState>
      {openEvent && (
        <WebhookEventDetail
          key={openEvent.id}
          event={openEvent}
          isRetrying={retry.pendingInput?.id === openEvent.id}
          onRetry={() => retry.mutate(openEvent)}
          onClose={() => setOpenEvent(null)}
        />
      )}
    </div>
  )
}
