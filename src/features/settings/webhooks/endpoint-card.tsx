/*
 * Shows one webhook endpoint as a list item with its state, address, latest results and actions.
 * Whether the details are open and how editing happens is left to the parent, while testing,
 * switching on or off and deleting are handled here. Both mutations invalidate the endpoint list,
 * and the card draws its state from the `endpoint` it is given, with no copy of its own. Delivery
 * figures are fetched by the details part, which exists only while the card is expanded.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, Pencil, Send, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Skeleton } from '@/ui/skeleton'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { EventChip } from './code-views'
import { deliveryStatsQuery, type WebhookEndpoint, webhookEndpointService } from './webhook-service'
import { WebhookTestDialog } from './webhook-test-dialog'

/**
 * The first entry of each row is the key under which the count is looked up in the delivery
 * figures. `as const` keeps these keys as literal types; as plain strings they could not index the
 * figures.
 */
const TILES = [
  ['total', 'Total', 'text-ink'],
  ['successful', 'Successful', 'text-success-ink'],
  ['failed', 'Failed', 'text-danger-ink'],
] as const

function WebhookStatusPill({ enabled }: { enabled: boolean }) {
  return <StatusBadge tone={enabled ? 'success' : 'neutral'}>{enabled ? 'Active' : 'Disabled'}</StatusBadge>
}

/**
 * Mounted only while the card is expanded, so a long list of endpoints does not ask for the
 * figures of each one up front.
 */
function EndpointDetails({ endpoint }: { endpoint: WebhookEndpoint }) {
  const timeZone = useStoreTimezone()
  // Uses the store id of the endpoint itself, so the figures belong to the same store as the card.
  const stats = useQuery(deliveryStatsQuery(endpoint.store_id, endpoint.id))
  return (
    <div className="mt-3 flex flex-col gap-3 border-line-soft border-t pt-3">
      <p className="text-ink-soft text-xs">Deliveries in the last 30 days</p>
      <QueryState query={stats} loading={<Skeleton className="h-11" />}>
        {(figures) => (
          <dl className="grid max-w-md grid-cols-3 gap-4">
            {TILES.map(([key, label, colour]) => (
              <div key={key}>
                <dt className="text-ink-soft text-xs">{label}</dt>
                <dd className={cn('font-semibold text-lg tabular-nums', colour)}>
                  {figures[key].toLocaleString()}
                </dd>
              </div>
            ))}
          </dl>
        )}
      </QueryState>
      <div className="flex flex-wrap gap-1.5">
        <p className="w-full text-ink-soft text-xs">Subscribed events</p>
        {endpoint.events.map((type) => (
          <EventChip key={type} type={type} />
        ))}
      </div>
      <p className="text-ink-faint text-xs">
        Created {formatStoreDateTime(endpoint.created_at, timeZone)} · ID:{' '}
        <code className="font-mono">{endpoint.id}</code>
      </p>
    </div>
  )
}

/**
 * The parent owns the expanded state and the edit form; the card only reports the clicks.
 */
interface EndpointCardProps {
  endpoint: WebhookEndpoint
  /**
   * Also drives `aria-expanded` and the turn of the arrow, so the button and the details can't
   * disagree.
   */
  isExpanded: boolean
  onToggle: () => void
  onEdit: () => void
}

/**
 * The switch shows `enabled` from the props. It therefore moves once the parent passes a changed
 * endpoint, not at the click, and a failed update leaves it where it was.
 */
export function EndpointCard({ endpoint, isExpanded, onToggle, onEdit }: EndpointCardProps) {
  const { id, url, events, enabled, last_success_at, last_failure_at } = endpoint
  const timeZone = useStoreTimezone()
  // The test dialog is mounted only while this is true, so it starts with fresh state each time it
  // is opened.
  const [isTesting, setIsTesting] = useState(false)
  // `confirm` gives a promise of the answer, and `dialog` is the element that asks for it. It has
  // to stay rendered in the card, as at its end.
  const { confirm, dialog } = useConfirmDialog()
  // The same key for both mutations, since changing and deleting both alter the list the cards
  // come from.
  const invalidates = [['webhooks', 'endpoints']]
  // Gets only the id and the new `enabled` from the switch, so address and events are not sent
  // along from a card that may be out of date.
  const update = useStoreMutation({
    mutationFn: webhookEndpointService.update,
    invalidates,
    errorToast: 'Failed to update endpoint',
  })
  const remove = useStoreMutation({
    mutationFn: webhookEndpointService.remove,
    invalidates,
    errorToast: 'Failed to delete endpoint',
  })

  // The click handler of the delete button. Nothing is sent before the user has answered.
  async function askToDelete() {
    const isSure = await confirm({
      title: 'Delete this webhook endpoint?',
      message: 'It gets no more events. In-flight deliveries will not be cancelled.',
      confirmLabel: 'Delete',
      tone: 'danger',
      undo: null,
    })
    // `mutate` returns no promise, so a failure can't become an unhandled rejection here; it is
    // reported by the error toast set above.
    if (isSure) remove.mutate(id)
  }

  // An endpoint subscribed to `*` reads "All events", because counting its list would say one
  // event. Success and failure times are independent: both lines show if both have happened, and
  // neither does for an endpoint without deliveries.
  return (
    <li className="rounded-lg border border-line bg-surface px-4 py-3 text-sm">
      <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <div className="min-w-0 flex-1 basis-72">
          <div className="flex items-center gap-3">
            <WebhookStatusPill enabled={enabled} />
            <a
              href={url}
              target="_blank"
              rel="noopener noreferrer"
              className="truncate font-medium text-ink hover:underline"
            >
              {url}
            </a>
          </div>
          <p className="mt-1 flex flex-wrap gap-x-4 text-ink-soft text-xs">
            <span>{events.includes('*') ? 'All events' : formatCount(events.length, 'event')}</span>
            {last_success_at && (
              <span className="text-success-ink">
                Last success: {formatStoreDateTime(last_success_at, timeZone)}
              </span>
            )}
            {last_failure_at && (
              <span className="text-danger-ink">
                Last failure: {formatStoreDateTime(last_failure_at, timeZone)}
              </span>
            )}
          </p>
        </div>
        <div className="flex items-center gap-1">
          <IconButton label="Send test event" icon={<Send />} onClick={() => setIsTesting(true)} />
          <IconButton label="Edit endpoint" icon={<Pencil />} onClick={onEdit} />
          <ToggleSwitch
            aria-label="Endpoint enabled"
            title={enabled ? 'Disable' : 'Enable'}
            checked={enabled}
            busy={update.isPending}
            onCheckedChange={(isOn) => update.mutate({ id, enabled: isOn })}
          />
          <IconButton
            label="Delete endpoint"
            icon={<Trash2 />}
            busy={remove.isPending}
            onClick={askToDelete}
          />
          <IconButton
            label="Details"
            aria-expanded={isExpanded}
            icon={<ChevronDown className={cn(isExpanded && 'rotate-180')} />}
            onClick={onToggle}
          />
        </div>
      </div>
      {isExpanded && <EndpointDetails endpoint={endpoint} />}
      {isTesting && <WebhookTestDialog endpoint={endpoint} onClose={() => setIsTesting(false)} />}
      {dialog}
    </li>
  )
}
