/*
 * Shows the messages of the contact form with counts, filters and a dialog for the one that is
 * open. One query supplies the messages, and they are counted, filtered, sorted and cut into pages
 * here, in memory. Which message is open is kept in the address as `id`: a row sets it, closing
 * clears it, and an address with an id opens that message directly. The message itself is looked
 * up in the current data on each render, so the dialog follows a refetch.
 */
import { useQuery } from '@tanstack/react-query'
import { Flag, Inbox, MailOpen, TriangleAlert } from 'lucide-react'
import { useSearchParams } from 'react-router'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { StatGrid } from '@/ui/stat-card'
import { OperatorStatCard } from '../operator-stat-card'
import { byNeed, CONTACT_PRIORITIES } from './inbox-rules'
import { type ContactSubmission, inboxQuery } from './inbox-service'
import { MessageDialog } from './message-dialog'

/**
 * The empty value stands for no filter, which `ContactInbox` tests by truthiness.
 */
const PRIORITIES = [{ value: '', label: 'All priorities' }, ...CONTACT_PRIORITIES]

/**
 * Messages with the status 'spam' have no choice of their own and appear under 'All statuses'.
 */
const STATUSES = [
  { value: '', label: 'All statuses' },
  { value: 'new', label: 'New' },
  { value: 'in-progress', label: 'In progress' },
  { value: 'resolved', label: 'Resolved' },
]

/**
 * Looked up by a message's status, so a status added to the data needs a tone here. `as const`
 * keeps the tones as literals, which the badge's type can check.
 */
const STATUS_TONES = { new: 'brand', 'in-progress': 'warning', resolved: 'success', spam: 'neutral' } as const

function MessageRow({ message, onOpen }: { message: ContactSubmission; onOpen: () => void }) {
  const zone = useStoreTimezone()
  // Nothing is found for a null priority, and the row then gets the 'Not sorted' badge.
  const filed = CONTACT_PRIORITIES.find(({ value }) => value === message.priority)
  // The whole row is one button, so its parts are spans: HTML allows no block elements such as
  // `div` or `p` inside a button.
  return (
    <button
      type="button"
      onClick={onOpen}
      className="focus-ring flex w-full gap-x-4 gap-y-1 px-4 py-3 text-left text-sm hover:bg-ink/4 max-sm:flex-col"
    >
      <span className="flex min-w-0 flex-1 flex-col gap-1">
        <span className="flex flex-wrap items-center gap-2">
          {filed ? (
            <Badge tone={filed.tone}>{filed.label}</Badge>
          ) : (
            <Badge className="border border-line bg-transparent">Not sorted</Badge>
          )}
          <StatusBadge tone={STATUS_TONES[message.status]}>{message.status}</StatusBadge>
          <span className="text-ink-soft text-xs">{message.inquiry_type}</span>
        </span>
        <span className="truncate font-medium">{message.subject || '(no subject)'}</span>
        <span className="truncate text-ink-soft">{`${message.name} <${message.email}>`}</span>
      </span>
      <span className="whitespace-nowrap text-ink-soft text-xs">
        {formatStoreDateTime(message.created_at, zone)}
      </span>
    </button>
  )
}

function ContactInbox({ messages }: { messages: ContactSubmission[] }) {
  const [params, setParams] = useSearchParams()
  // Searched in all messages and not in the filtered ones, so a filter that hides the row does not
  // close its dialog. A missing or unknown id opens nothing.
  const open = messages.find(({ id }) => id === params.get('id'))
  const list = useListState({ filters: { search: '', priority: '', status: '' }, pageSize: 15 })
  const { filters } = list
  // A message must pass both filters and the search. `filter` returns a new array, so `sort`,
  // which works in place, does not reorder the array held by the query.
  const shownMessages = messages
    .filter(
      ({ priority, status, name, email, subject, message }) =>
        (!filters.priority || priority === filters.priority) &&
        (!filters.status || status === filters.status) &&
        matchesSearch([name, email, subject, message], filters.search),
    )
    .sort(byNeed)
  // Counts over all messages, so the cards stay the same while the list is filtered. The status
  // plays no part: a resolved message filed as urgent still counts under 'Urgent'.
  const filedAs = (filter: string | null) => messages.filter(({ priority }) => priority === filter).length
  // Goes by status alone, so a message not yet sorted is counted here as well as under 'Not yet
  // sorted'.
  const unansweredMessages = messages.filter(({ status }) => status === 'new' || status === 'in-progress')

  // The key gives each message a dialog of its own, so state from one is not carried over to the
  // next. Opening and closing replace the history entry, so the Back button leaves the inbox
  // instead of stepping through the messages that were read. The empty state tells an inbox
  // without messages from filters that match none.
  return (
    <div className="flex flex-col gap-4">
      <StatGrid>
        <OperatorStatCard title="Not yet sorted" value={filedAs(null)} icon={Inbox} />
        <OperatorStatCard title="Urgent" value={filedAs('urgent')} icon={TriangleAlert} tone="danger" />
        <OperatorStatCard title="Important" value={filedAs('important')} icon={Flag} tone="warning" />
        <OperatorStatCard title="Open" value={unansweredMessages.length} icon={MailOpen} />
      </StatGrid>
      <ListToolbar
        list={list}
        label="Search messages"
        placeholder="Search name, email, subject or message..."
        filters={[
          { name: 'priority', label: 'Priority', options: PRIORITIES },
          { name: 'status', label: 'Status', options: STATUSES },
        ]}
      />
      {shownMessages.length === 0 ? (
        <EmptyState
          icon={<Inbox />}
          title="Nothing here"
          description={
            messages.length ? 'No message matches those filters.' : 'No one has used the contact form yet.'
          }
        />
      ) : (
        <div>
          <Card flush>
            <ul className="divide-y divide-line">
              {list.pageOf(shownMessages).map((message) => (
                <li key={message.id}>
                  <MessageRow
                    message={message}
                    onOpen={() => setParams({ id: message.id }, { replace: true })}
                  />
                </li>
              ))}
            </ul>
          </Card>
          <PaginationFooter {...list.pagination(shownMessages.length)} label="messages" />
        </div>
      )}
      {open && (
        <MessageDialog key={open.id} message={open} onClose={() => setParams({}, { replace: true })} />
      )}
    </div>
  )
}

export default function ContactInboxPage() {
  const query = useQuery(inboxQuery)
  // Pending means that there is no data yet, so a later refetch keeps the list on screen. The
  // skeleton has four cards and no header action, like the page that takes its place. A failed
  // load is not pending and goes on to `QueryState`.
  if (query.isPending) return <PageSkeleton statCards={4} body="table" showHeaderAction={false} />
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Contact"
        description="Everything sent through the contact form, sorted so the messages that need a person come first."
      />
      <QueryState query={query} errorTitle="Could not load messages">
        {(messages) => <ContactInbox messages={messages} />}
      </QueryState>
    </div>
  )
}
