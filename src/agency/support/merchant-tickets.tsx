/*
 * Counts and lists the tickets of an agency's merchants. `escalation_reason` says who has to act
 * and `status` how far a ticket has come; the badges, filters and counters are built on these two
 * together with `is_overdue`. `TicketCounters` works on the full list, while `MerchantTickets`
 * narrows it by filter and search and then cuts out one page. The list state belongs to the
 * caller.
 */
import { LifeBuoy, TriangleAlert } from 'lucide-react'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { AnsweredButton } from '@/shared/answered-button'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import type { ListState } from '@/shared/lists/use-list-state'
import { Badge, type Tone } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { useAgency } from '../use-agency'
import { merchantTicketsQuery, type AgencySupportTicket as Ticket } from './support-service'
import { ticketStatusBadge, ticketSubject } from './ticket-display'

/**
 * Shared by badge, filter and counter so that the three read the same.
 */
const WITH_PLATFORM = `With ${PRODUCT_NAME}`

/**
 * Keyed by `escalation_reason`. A reason without an entry gets a dash from `ownerBadge`.
 */
const TICKET_OWNERSHIP_CLASSES: Record<string, { who: string; tone: Tone }> = {
  platform_fault: { who: WITH_PLATFORM, tone: 'brand' },
  merchant_operational: { who: 'Needs your reply', tone: 'warning' },
  needs_human_judgement: { who: 'Awaiting a decision', tone: 'neutral' },
}

/**
 * Judges by the reason alone, so a resolved ticket still counts as ours; callers that care about
 * progress check `status` themselves.
 */
const isOurs = (ticket: Ticket) => ticket.escalation_reason === 'merchant_operational'
const isPlatforms = (ticket: Ticket) => ticket.escalation_reason === 'platform_fault'

/**
 * The `value` is what the list state stores and `keeps` is the test applied to each ticket. The
 * last three entries compare the status exactly, and a Closed ticket has no entry of its own, so
 * it shows up under All requests.
 */
const FILTERS: { value: string; label: string; keeps: (ticket: Ticket) => boolean }[] = [
  { value: 'all', label: 'All requests', keeps: () => true },
  { value: 'mine', label: 'Needs your reply', keeps: isOurs },
  { value: 'platform', label: WITH_PLATFORM, keeps: isPlatforms },
  { value: 'overdue', label: 'Overdue', keeps: ({ is_overdue }) => is_overdue },
  ...['Open', 'Replied', 'Resolved'].map((value) => ({
    value,
    label: value,
    keeps: ({ status }: Ticket) => status === value,
  })),
]

/**
 * Truncates only inside a table cell. Used as `primary` outside a cell, the subject can wrap.
 */
const heading = (ticket: Ticket) => (
  <span className="flex items-center gap-1.5 font-medium text-ink">
    {ticket.is_overdue && (
      <TriangleAlert role="img" aria-label="Overdue" className="size-4 shrink-0 text-danger" />
    )}
    <span className="min-w-0 in-[td]:truncate">{ticketSubject(ticket)}</span>
  </span>
)

/**
 * The agency's own tickets have a null `merchant_name`, so they are told apart by `ticket_kind`
 * first.
 */
const authorOf = ({ ticket_kind, merchant_name }: Ticket) =>
  ticket_kind === 'agency' ? 'Your own request' : merchant_name

function ownerBadge({ escalation_reason }: Ticket) {
  const owner = TICKET_OWNERSHIP_CLASSES[escalation_reason ?? '']
  return owner ? <Badge tone={owner.tone}>{owner.who}</Badge> : '—'
}

const COLUMNS: DataListColumn<Ticket>[] = [
  {
    key: 'request',
    header: 'Request',
    mobile: 'hidden',
    // The Raised column is hidden on tablets, so the date is repeated here under the `ON_TABLETS`
    // classes.
    cell: (ticket) => (
      <>
        {heading(ticket)}
        {authorOf(ticket)}
        <p className={cn(ON_TABLETS, 'text-xs')}>{`Raised ${formatStoreDate(ticket.created_at)}`}</p>
      </>
    ),
  },
  { key: 'owner', header: 'Owner', cell: ownerBadge },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: ticketStatusBadge },
  {
    key: 'raised',
    header: 'Raised',
    tablet: 'hidden',
    cell: ({ created_at }) => formatStoreDateTime(created_at),
  },
  {
    key: 'updated',
    header: 'Last update',
    className: 'whitespace-normal text-ink-soft',
    cell: ({ updated_at }) => formatStoreDateTime(updated_at),
  },
]

/**
 * Each counter has its own idea of what still counts. Take an Open and a Replied ticket that are
 * both `merchant_operational`, plus a Replied `platform_fault`: the first counter shows 1, as it
 * wants exactly Open, and the second shows 1, as it leaves out just Resolved and Closed. The
 * overdue counter ignores the status and trusts `is_overdue`.
 */
export function TicketCounters({ tickets }: { tickets: Ticket[] }) {
  const openTickets = tickets.filter(({ status }) => status !== 'Resolved' && status !== 'Closed')
  const overdue = tickets.filter(({ is_overdue }) => is_overdue).length
  return (
    <StatGrid>
      <StatCard
        label="Needs your reply"
        value={tickets.filter((ticket) => isOurs(ticket) && ticket.status === 'Open').length}
      />
      <StatCard label={WITH_PLATFORM} value={openTickets.filter(isPlatforms).length} />
      <StatCard
        label="Overdue"
        value={<span className={overdue ? 'text-danger-ink' : undefined}>{overdue}</span>}
      />
    </StatGrid>
  )
}

export function MerchantTickets({
  tickets,
  list,
}: {
  tickets: Ticket[]
  list: ListState<{ search: string; filter: string }>
}) {
  // Needed for `AnsweredButton` alone, which gets the key to invalidate; the tickets themselves
  // come in as a prop.
  const { queryKey } = merchantTicketsQuery(useAgency().agency.id)
  const { search, filter } = list.filters
  // Undefined for a value not in `FILTERS`, and then the test below keeps no ticket.
  const chosenFilter = FILTERS.find(({ value }) => value === filter)
  // Filtering comes before paging. `pageOf` gets the matches and the footer their total, so 32
  // matches are reported as 32 even though one page shows fewer.
  const matches = tickets.filter(
    (ticket) =>
      chosenFilter?.keeps(ticket) &&
      matchesSearch([ticket.subject, ticket.frappe_ticket_id, ticket.merchant_name], search),
  )
  // Tells an empty inbox from a search without results by looking at `tickets`, not `matches`. The
  // toolbar follows the same test, so it stays visible when a search finds nothing and can be
  // changed.
  const nothing = tickets.length
    ? { title: 'No requests match your filters', description: 'Try a different search or filter.' }
    : { title: 'No support requests yet', description: 'Requests raised by your merchants will appear here.' }
  // The answered button appears on tickets that are ours and on those with status Replied. A
  // `platform_fault` ticket has none while Open and gets one once Replied.
  return (
    <div ref={list.topRef}>
      {tickets.length > 0 && (
        <ListToolbar
          className="mb-4"
          list={list}
          label="Search requests"
          placeholder="Search requests"
          filters={[{ name: 'filter', label: 'Which requests', options: FILTERS }]}
        />
      )}
      <ResponsiveDataList
        label="Requests of your merchants"
        items={list.pageOf(matches)}
        rowKey={({ id }) => id}
        columns={COLUMNS}
        primary={heading}
        secondary={authorOf}
        trailing={ticketStatusBadge}
        actionsHeader="Actions"
        actions={(ticket) =>
          (isOurs(ticket) || ticket.status === 'Replied') && (
            <AnsweredButton ticket={ticket} action="answered_agency" invalidates={queryKey} />
          )
        }
        empty={<EmptyState icon={<LifeBuoy />} {...nothing} />}
      />
      <PaginationFooter {...list.pagination(matches.length)} label="requests" />
    </div>
  )
}
