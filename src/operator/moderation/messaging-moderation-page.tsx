/*
 * Lets operators browse customer and merchant conversations and read one beside the list. Status,
 * priority and unread state are filtered by the backend and form part of the query key, while the
 * search text is applied here to the threads already loaded. Clicking a row stores its thread in
 * `open`, which fills the second pane. `useModerationFeed` supplies the live state shown in the
 * header.
 */
import { useInfiniteQuery } from '@tanstack/react-query'
import { MessagesSquare, RefreshCw } from 'lucide-react'
import { useState } from 'react'
import { showErrorToast } from '@/foundation/backend/error-toast'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { matchesSearch } from '@/ui/matches-search'
import { PageHeader } from '@/ui/page-header'
import { SearchField } from '@/ui/search-field'
import { Spinner } from '@/ui/spinner'
import { Toolbar } from '@/ui/toolbar'
import { ConversationPane } from './conversation-pane'
import { type ModerationThread, moderationThreadsQuery } from './moderation-service'
import { ThreadPriorityBadge, ThreadStatusBadge } from './thread-badges'
import { useModerationFeed } from './use-moderation-feed'

/**
 * Builds the options of a select. The first has an empty value, which `listModerationThreads`
 * turns into null, meaning no filter. `choices('All statuses', 'Status', ['open'])` gives "All
 * statuses" and then "Status: open" with the value `open`.
 */
const choices = (all: string, name: string, values: string[]) => [
  { value: '', label: all },
  ...values.map((value) => ({ value, label: `${name}: ${value}` })),
]
const STATUSES = choices('All statuses', 'Status', ['open', 'pending', 'resolved', 'closed'])
const PRIORITIES = choices('All priorities', 'Priority', ['low', 'normal', 'high', 'urgent'])

/**
 * Shared by both columns. The fixed height with hidden overflow makes the list and the messages
 * scroll inside their own pane instead of stretching the page; `min-w-0` lets long names be
 * truncated inside the grid.
 */
const PANE =
  'flex h-[68dvh] min-w-0 flex-col overflow-hidden rounded-xl border border-line bg-surface text-sm'

/**
 * One conversation in the list. The badge counts what the store hasn't read and is left out at
 * zero; a thread without a priority is shown as `normal`.
 */
function ThreadRow({
  thread,
  isOpen,
  onOpen,
}: {
  thread: ModerationThread
  isOpen: boolean
  onOpen: () => void
}) {
  return (
    <button
      type="button"
      aria-current={isOpen}
      onClick={onOpen}
      className={cn(
        'focus-ring flex flex-col gap-0.5 border-line border-b px-4 py-3 text-left',
        isOpen ? 'bg-brand-50' : 'hover:bg-canvas',
      )}
    >
      <span className="flex items-center justify-between gap-2">
        <span className="truncate font-medium text-ink">{thread.merchant_store_name}</span>
        {thread.unread_count_store > 0 && <Badge tone="brand">{thread.unread_count_store}</Badge>}
      </span>
      <span className="truncate text-ink-soft">{thread.customer_name || 'Customer'}</span>
      {thread.subject && <span className="truncate text-ink-soft">{thread.subject}</span>}
      <span className="mt-1 flex flex-wrap items-center gap-1.5">
        <ThreadStatusBadge status={thread.status} />
        <ThreadPriorityBadge priority={thread.priority ?? 'normal'} />
        <span className="ml-auto text-ink-soft text-xs">{formatStoreDateTime(thread.last_message_at)}</span>
      </span>
    </button>
  )
}

export default function MessagingModerationPage() {
  const list = useListState({
    filters: { search: '', status: '', priority: '', unread: false },
    pageSize: 25,
  })
  // `search` is kept out of the query filters. Left in, each keystroke would make a new query key
  // and start again from the first page.
  const { search, ...filters } = list.filters
  const query = useInfiniteQuery(moderationThreadsQuery(filters))
  const isLive = useModerationFeed()
  // Holds the whole thread rather than its id, so the pane stays open when a filter or a refetch
  // drops that thread from the list.
  const [open, setOpen] = useState<ModerationThread>()
  // Joins the loaded pages in order before searching them; until the first page arrives this is an
  // empty list. A match on a page that hasn't been loaded isn't found.
  const threads = (query.data?.pages ?? [])
    .flatMap((page) => page.threads)
    .filter((thread) =>
      matchesSearch([thread.merchant_store_name, thread.customer_name, thread.subject], search),
    )
  // `refetch` and `fetchNextPage` resolve even when the request fails, so the error has to be read
  // from the result; a `catch` would not see it. The title comes first so that the returned
  // function can be handed to `then`.
  const report = (title: string) => (result: { error: unknown }) =>
    result.error && showErrorToast(result.error, title)

  // Below the `lg` width one pane shows at a time: the list until a thread is open, then the
  // conversation until `onBack` clears it. `isEmpty` is passed explicitly because loaded pages can
  // still leave no thread after the search. "Load more" disappears during a search, which covers
  // only loaded threads. The `key` on the conversation pane mounts a new one for each thread, so
  // no scroll position carries over from the previous one.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Messaging Moderation"
        description="Oversight of customer↔merchant conversations across all active merchants"
        actions={
          <>
            <StatusBadge tone={isLive ? 'success' : 'neutral'}>{isLive ? 'Live' : 'Offline'}</StatusBadge>
            <Button
              icon={<RefreshCw />}
              onClick={() => query.refetch().then(report('Failed to load conversations'))}
            >
              Refresh
            </Button>
          </>
        }
      />
      <Toolbar>
        <SearchField
          label="Search conversations"
          placeholder="Search merchant, customer, or subject…"
          value={search}
          onValueChange={(search) => list.setFilters({ search })}
        />
        <ChoiceSelect
          label="Status"
          options={STATUSES}
          value={filters.status}
          onValueChange={(status) => list.setFilters({ status })}
        />
        <ChoiceSelect
          label="Priority"
          options={PRIORITIES}
          value={filters.priority}
          onValueChange={(priority) => list.setFilters({ priority })}
        />
        <Checkbox
          label="Merchant-unread only"
          checked={filters.unread}
          onCheckedChange={(unread) => list.setFilters({ unread })}
        />
      </Toolbar>
      <div className="grid gap-4 lg:grid-cols-[22rem_1fr]">
        <section className={cn(PANE, open && 'max-lg:hidden')}>
          <h2 className="border-line border-b px-4 py-3 font-semibold text-ink">Conversations</h2>
          <div className="flex flex-1 flex-col overflow-y-auto">
            <QueryState
              query={query}
              loading={<Spinner className="m-auto" />}
              errorTitle="Failed to load conversations"
              isEmpty={threads.length === 0}
              empty={
                <EmptyState
                  title="No conversations"
                  description="Customer↔merchant threads will appear here as they come in."
                />
              }
            >
              {() =>
                threads.map((thread) => (
                  <ThreadRow
                    key={thread.id}
                    thread={thread}
                    isOpen={thread.id === open?.id}
                    onOpen={() => setOpen(thread)}
                  />
                ))
              }
            </QueryState>
            {query.hasNextPage && !search.trim() && (
              <Button
                className="m-3 shrink-0"
                disabled={query.isFetchingNextPage}
                onClick={() => query.fetchNextPage().then(report('Failed to load more'))}
              >
                {query.isFetchingNextPage ? 'Loading…' : 'Load more'}
              </Button>
            )}
          </div>
        </section>
        <section className={cn(PANE, !open && 'justify-center max-lg:hidden')}>
          {open ? (
            <ConversationPane key={open.id} thread={open} onBack={() => setOpen(undefined)} />
          ) : (
            <EmptyState
              icon={<MessagesSquare />}
              title="Select a conversation"
              description="Choose a thread on the left to review the messages."
            />
          )}
        </section>
      </div>
    </div>
  )
}
