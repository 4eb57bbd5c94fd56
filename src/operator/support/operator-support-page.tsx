/*
 * Shows an operator the support requests of all stores and agencies, with counts above a
 * searchable list. The page component runs the query and hands the loaded result to Oversight,
 * which filters, searches and pages the tickets in the browser. The small functions before it each
 * turn one ticket into a piece of text or markup, and the table's columns and the list's compact
 * layout share them. Handling a request happens in the helpdesk, which rows link to when its
 * address is set.
 */
import { useQuery } from '@tanstack/react-query'
import { ExternalLink, LifeBuoy, TriangleAlert } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { settings } from '@/foundation/runtime/settings'
import { AnsweredButton } from '@/shared/answered-button'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { SUPPORT_REQUEST_STATUS_CLASSES } from '@/shared/support-requests'
import { StatusBadge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { Notice } from '@/ui/notice'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { Toolbar } from '@/ui/toolbar'
import { type SupportOversight, type SupportTicket, supportOversightQuery } from './support-service'

/**
 * One trailing slash is dropped, since helpdeskLink adds its own before the ticket id. An empty
 * setting stays empty, which hides the links and brings up the notice on the page.
 */
const HELPDESK_TICKETS_URL = settings.helpdeskTicketsUrl.replace(/\/$/, '')

/**
 * Goes by the reason alone, whatever the ticket's status. The filter therefore lists resolved
 * escalations too, while the card counts only the open ones.
 */
const isEscalated = (ticket: SupportTicket) => ticket.escalation_reason === 'platform_fault'

/**
 * Each entry is both a choice in the select and the test that the choice applies. Values must stay
 * unique, because Oversight takes the first match.
 */
const FILTERS: { value: string; label: string; keeps: (ticket: SupportTicket) => boolean }[] = [
  { value: 'all', label: 'All requests', keeps: () => true },
  { value: 'breach', label: 'SLA breaches', keeps: (ticket) => ticket.is_overdue },
  { value: 'escalated', label: 'Escalated to us', keeps: isEscalated },
  { value: 'agency', label: 'Agency-managed', keeps: (ticket) => ticket.agency_id !== null },
  ...['Open', 'Replied', 'Resolved'].map((value) => ({
    value,
    label: value,
    // The value doubles as the label and is compared exactly, so its spelling and capitals must
    // match the status that the backend sends.
    keeps: (ticket: SupportTicket) => ticket.status === value,
  })),
]

/**
 * The icon carries its own label because no other text here says that the ticket is overdue. A
 * blank subject gets a general title.
 */
const subjectOf = (ticket: SupportTicket) => (
  <span className="flex items-center gap-1.5 font-medium text-ink">
    {ticket.is_overdue && (
      <TriangleAlert role="img" aria-label="Overdue" className="size-4 shrink-0 text-danger" />
    )}
    {ticket.subject || 'Support request'}
  </span>
)

/**
 * Joins whatever is known about the origin of a ticket. A store named Corner with the reason
 * platform_fault and an agency gives "Corner · platform fault · agency-managed"; without an agency
 * or a sender name, that part and its separator vanish.
 */
function kindOf({ ticket_kind, sender_name, escalation_reason, agency_id }: SupportTicket): string {
  const kind =
    ticket_kind === 'agency'
      ? ['from an agency', 'about their own account']
      : [escalation_reason?.replaceAll('_', ' ') || 'unclassified', agency_id && 'agency-managed']
  return [sender_name, ...kind].filter(Boolean).join(' · ')
}

/**
 * Names who is late, so a ticket that isn't overdue shows a dash even though it has an owed_by.
 * Hours are rounded: 26.6 hours owed by the platform read "Us · 27h".
 */
const owedBy = ({ is_overdue, owed_by, hours_waiting }: SupportTicket) =>
  is_overdue ? `${owed_by === 'mv' ? 'Us' : 'Agency'} · ${Math.round(hours_waiting)}h` : '—'

/**
 * The assistant comes first, even if an email is present. A person is shown by email, then by the
 * bare kind, and an unresolved ticket gets a dash.
 */
const ticketResolverLabel = ({ resolver_kind, resolver_email }: SupportTicket) =>
  resolver_kind === 'assistant' ? 'System' : resolver_email || resolver_kind || '—'

const statusBadge = ({ status }: SupportTicket) => (
  <StatusBadge tone={SUPPORT_REQUEST_STATUS_CLASSES[status]}>{status}</StatusBadge>
)

/**
 * Encoding keeps an id with a slash or a hash sign within one path segment. The link shows only an
 * icon, so its label is what a screen reader has to read.
 */
const helpdeskLink = (ticket: SupportTicket) => (
  <a
    href={`${HELPDESK_TICKETS_URL}/${encodeURIComponent(ticket.frappe_ticket_id)}`}
    target="_blank"
    rel="noreferrer"
    aria-label="Open in the helpdesk"
    className={buttonStyles({ variant: 'ghost', size: 'sm' })}
  >
    <ExternalLink aria-hidden="true" />
  </a>
)

/**
 * An open ticket can be marked as answered only when the platform owes the step, but a replied one
 * whoever owes it. The button is given the key of the oversight query, so the counts and the list
 * can be refreshed along with the ticket.
 */
const actionsOf = (ticket: SupportTicket) => (
  <>
    {((ticket.status === 'Open' && ticket.owed_by === 'mv') || ticket.status === 'Replied') && (
      <AnsweredButton
        ticket={ticket}
        action="answered_operator"
        invalidates={supportOversightQuery.queryKey}
      />
    )}
    {HELPDESK_TICKETS_URL && helpdeskLink(ticket)}
  </>
)

/**
 * Columns hidden on mobile are those whose content the list already gets there as primary,
 * secondary and trailing.
 */
const COLUMNS: DataListColumn<SupportTicket>[] = [
  {
    key: 'request',
    header: 'Request',
    mobile: 'hidden',
    cell: (ticket) => (
      <>
        {subjectOf(ticket)}
        <p className="text-xs">{kindOf(ticket)}</p>
      </>
    ),
  },
  { key: 'owed', header: 'Owed by', cell: owedBy },
  {
    key: 'status',
    header: 'Status',
    mobile: 'hidden',
    // The resolver's own column is hidden on tablets, so its name moves under the status there.
    cell: (ticket) => (
      <>
        {statusBadge(ticket)}
        <p className={cn(ON_TABLETS, 'text-xs')}>{ticketResolverLabel(ticket)}</p>
      </>
    ),
  },
  { key: 'resolver', header: 'Resolved by', tablet: 'hidden', cell: ticketResolverLabel },
  {
    key: 'raised',
    header: 'Raised',
    cell: (ticket) => formatStoreDateTime(ticket.created_at),
  },
]

function Oversight({ tickets, attribution, breaches }: SupportOversight) {
  const list = useListState({ filters: { search: '', filter: 'all' }, pageSize: 15 })
  const { search, filter } = list.filters
  // A filter value that is not in FILTERS leaves this undefined, and the list below then shows
  // nothing rather than everything.
  const keeps = FILTERS.find(({ value }) => value === filter)?.keeps
  const shownTickets = tickets.filter(
    (ticket) =>
      keeps?.(ticket) && matchesSearch([ticket.subject, ticket.frappe_ticket_id, ticket.sender_name], search),
  )
  // The cards count from all tickets, so searching or filtering doesn't change them.
  const open = tickets.filter(({ status }) => status === 'Open')
  // Attribution has one count per kind of resolver. With 4 for the assistant and 6 for others, the
  // card shows 10, "4 by the system · 6 by a person"; a null kind falls on the person's side.
  const resolvedCount = attribution.reduce((sum, { resolved_count }) => sum + resolved_count, 0)
  const bySystem = attribution.find(({ resolver_kind }) => resolver_kind === 'assistant')?.resolved_count ?? 0

  return (
    <>
      <StatGrid>
        <StatCard label="Open" value={open.length} />
        <StatCard
          label="SLA breaches"
          value={<span className={breaches ? 'text-danger-ink' : undefined}>{breaches}</span>}
        />
        <StatCard label="Escalated to us" value={open.filter(isEscalated).length} />
        <StatCard
          label="Resolved (30d)"
          value={resolvedCount}
          detail={`${bySystem} by the system · ${resolvedCount - bySystem} by a person`}
        />
      </StatGrid>
      <Toolbar>
        <SearchField
          label="Search requests"
          placeholder="Search requests"
          value={search}
          onValueChange={(text) => list.setFilters({ search: text })}
        />
        <ChoiceSelect
          label="Which requests"
          options={FILTERS}
          value={filter}
          onValueChange={(chosen) => list.setFilters({ filter: chosen })}
        />
      </Toolbar>
      <div>
        <ResponsiveDataList
          label="Support requests"
          items={list.pageOf(shownTickets)}
          columns={COLUMNS}
          rowKey={(ticket) => ticket.id}
          primary={subjectOf}
          secondary={kindOf}
          trailing={statusBadge}
          actionsHeader="Actions"
          actions={actionsOf}
          empty={
            <EmptyState
              icon={<LifeBuoy />}
              title={tickets.length ? 'No requests match your filters' : 'No support requests yet'}
            />
          }
        />
        <PaginationFooter {...list.pagination(shownTickets.length)} label="requests" />
      </div>
    </>
  )
}

/**
 * The header and the notice stand outside QueryState, so the helpdesk stays within reach while the
 * oversight loads or when it fails.
 */
export default function OperatorSupportPage() {
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Support"
        description="Support across every store and agency. Requests are worked in the helpdesk — this is oversight."
        actions={
          HELPDESK_TICKETS_URL && (
            <a href={HELPDESK_TICKETS_URL} target="_blank" rel="noreferrer" className={buttonStyles()}>
              <ExternalLink aria-hidden="true" />
              Open helpdesk
            </a>
          )
        }
      />
      {!HELPDESK_TICKETS_URL && (
        <Notice title="The helpdesk is unavailable">Set HELPDESK_TICKETS_URL to link requests to it.</Notice>
      )}
      <QueryState query={useQuery(supportOversightQuery)} errorTitle="Could not load support oversight.">
        {(oversight) => <Oversight {...oversight} />}
      </QueryState>
    </div>
  )
}
