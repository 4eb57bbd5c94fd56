/*
 * Shows a store's inbox as two panes, the list of conversations and the open one, and keeps
 * replies that were begun while the user moves between them. Status and priority choose the list
 * query, and the search narrows its rows in the browser. A pressed row or the page's address sets
 * `open`, which steers the thread query, presence and the composer. Typed text goes to the
 * `drafts` map in the query cache, while `open` holds what the composer starts from. Feed events
 * and finished writes call refreshThread or reload, which bring the queries up to date.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { MessagesSquare, RefreshCw } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useSearchParams } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { capitalizeWords } from '@/foundation/text/words'
import { inboxQuery, inboxStatsQuery, inboxThreadQuery } from '@/services/messaging/inbox-service'
import { messagingService } from '@/services/messaging/messaging-service'
import type { ThreadFilters } from '@/services/messaging/thread-summary'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { matchesSearch } from '@/ui/matches-search'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ConversationHeader } from './conversation-header'
import { MessageComposer } from './message-composer'
import { MessageList } from './message-list'
import { ThreadRow } from './thread-row'
import { useMerchantPresenceHeartbeat } from './use-merchant-presence-heartbeat'
import { useStoreMessagingFeed } from './use-store-messaging-feed'
import { useThreadPresence } from './use-thread-presence'
import { useThreadRefresh } from './use-thread-refresh'
import { WaitingMailsNotice } from './waiting-mails-notice'

/**
 * Puts the value 'all' first, which threadFilters later turns into no restriction.
 */
const choices = (all: string, values: string[]) => [
  { value: 'all', label: all },
  ...values.map((value) => ({ value, label: capitalizeWords(value) })),
]
const STATUSES = choices('All Status', ['active', 'resolved', 'pending', 'escalated', 'unread', 'archived'])
const PRIORITIES = choices('All Priority', ['urgent', 'high', 'normal', 'low'])

/**
 * Two of the choices in the status menu are flags and no status of a thread, so they must not
 * reach `status`. 'unread' gives unread: true with status undefined, while 'pending' gives both
 * flags false and status 'pending'.
 */
const threadFilters = (status: string, priority: string): ThreadFilters => ({
  archived: status === 'archived',
  unread: status === 'unread',
  status: ['all', 'unread', 'archived'].includes(status) ? undefined : status,
  priority: priority === 'all' ? undefined : priority,
})

/** A reply that was begun. Its order may be a later one than the conversation's first. */
interface Draft {
  /**
   * Empty when nothing is written yet and the entry only remembers an askedId. beginAt takes that
   * as the sign to use askedId in place of orderId.
   */
  prefill: string
  /**
   * Counts only together with a prefill: it is the order that the unsent words are about.
   */
  orderId?: string | null
  /** The order that "Message customer" was last pressed for, which the next reply is about. */
  askedId?: string | null
}

/** A reply that was begun stays one about its own order. */
const beginAt = (id: string, { prefill, orderId, askedId }: Draft = { prefill: '' }) => ({
  id,
  prefill,
  orderId: prefill ? orderId : askedId,
})

/**
 * Below the lg width one pane shows at a time: `open` hides the figures and the list, and its
 * absence hides the conversation.
 */
export function CustomerMessaging() {
  // Without this permission the composer is left out and the fieldset disables the edit and delete
  // buttons, but the messages can still be read.
  const mayAnswer = usePermissions().mayDo('answer_customers')
  const storeId = useStoreId()
  const selfId = useAuth().user?.id
  const queryClient = useQueryClient()
  // The search field isn't part of threadFilters, so typing in it leaves the list query as it is,
  // while a new status or priority asks for another list.
  const list = useListState({ filters: { search: '', status: 'all', priority: 'all' }, pageSize: 50 })
  const { search, status, priority } = list.filters
  const filters = threadFilters(status, priority)
  const query = useQuery(inboxQuery(storeId, filters))
  const { data: stats, isPending: loading } = useQuery(inboxStatsQuery(storeId))

  // The prefill here is a snapshot and falls behind while the user types. It is also part of the
  // key of the conversation pane, so changing it mounts a new composer that starts from the new
  // text.
  const [open, setOpen] = useState<(Omit<Draft, 'askedId'> & { id: string }) | null>(null)
  const close = () => setOpen(null)
  /** Replies begun and not sent, by thread: a look into another conversation, or another page, must not cost them. */
  const { data: drafts } = useQuery({
    queryKey: [storeId, 'message-drafts'],
    enabled: false,
    // The map is changed in place, so a keystroke that is stored here renders nothing. The query
    // is never fetched and never collected, and its key lies outside [storeId, 'messaging'], so
    // reload leaves it alone.
    initialData: () => new Map<string, Draft>(),
    gcTime: Number.POSITIVE_INFINITY,
  })
  // With no thread open the id is '' and `enabled` holds the request back. The row from the list
  // stands in until the thread's own answer arrives, so a conversation picked there shows at once.
  const conversation = useQuery({
    ...inboxThreadQuery(storeId, open?.id ?? ''),
    enabled: open !== null,
    placeholderData: query.data?.find(({ id }) => id === open?.id),
  })

  const [parameters, setParameters] = useSearchParams()
  // Turns a link with ?thread=… into an open conversation, then takes its parameters out of the
  // address. That changes `parameters` and runs the effect again, which ends at the missing
  // thread.
  useEffect(() => {
    const id = parameters.get('thread')
    if (!id) return
    const askedId = parameters.get('order')
    // The order of the spreads matters: the empty prefill is only a default, the stored draft
    // replaces it, and the new askedId wins over an older one. A draft 'Hi' about order 1 with
    // ?order=2 stays 'Hi' about order 1 and remembers 2 for the next reply.
    if (askedId) drafts.set(id, { prefill: '', ...drafts.get(id), askedId })
    const begun = beginAt(id, drafts.get(id))
    // Words that were already begun win over those in the link, which fill only an empty reply.
    setOpen({ ...begun, prefill: begun.prefill || parameters.get('prefill') || '' })
    const rest = new URLSearchParams(parameters)
    for (const name of ['thread', 'order', 'prefill']) rest.delete(name)
    // Replacing the history entry keeps the Back button from returning to the link and opening the
    // thread again.
    setParameters(rest, { replace: true })
  }, [parameters, setParameters, drafts])

  // Matches by the beginning of the key, so it reaches the store's queries under 'messaging'
  // whatever filters follow.
  const reload = () => queryClient.invalidateQueries({ queryKey: [storeId, 'messaging'] })
  const refreshThread = useThreadRefresh(storeId, filters)
  const presence = useThreadPresence({ threadId: open?.id ?? null, selfId, storeId })
  // Fails without a toast, since the user didn't ask for it. The refresh on success brings the
  // list and its unread marks up to date.
  const markRead = useStoreMutation({
    mutationFn: (_, id: string) => messagingService.threads.markThreadAsRead(id, 'store'),
    onSuccess: (_, id) => refreshThread(id),
    errorToast: false,
  })
  useMerchantPresenceHeartbeat(storeId, selfId)
  // A customer's message in the open thread is marked as read on arrival. One for another thread
  // is left unread and shows up through the thread change.
  useStoreMessagingFeed({
    storeId,
    // Every message also changes its thread, and that event brings it into view.
    onNewMessage: ({ thread_id, sender_type }) =>
      sender_type === 'customer' && thread_id === open?.id && markRead.mutate(thread_id),
    onThreadChange: ({ id }) => refreshThread(id),
    onJoined: reload,
  })

  // Pressing the row of the open thread must not set `open` again: the draft would come back as a
  // new prefill, change the key and replace the composer under the user's hands. It is still
  // marked as read.
  function openThread(id: string) {
    if (id !== open?.id) setOpen(beginAt(id, drafts.get(id)))
    // The customer's side is told only after the service has accepted the mark.
    markRead.mutate(id, { onSuccess: () => presence.sendRead(id) })
  }

  // The count in the heading, the empty state and the pages are all taken from this narrowed list,
  // so they agree with each other. While the query loads it is empty.
  const matches = (query.data ?? []).filter(({ customerName, provider, subject }) =>
    matchesSearch([customerName, provider, subject], search),
  )
  // Undefined until the figures arrive, which shows as a dash. A real 0 shows as 0, without the
  // brand colour.
  const unread = stats?.unreadInInbox

  // Both answers must be in and empty, because undefined passes neither comparison. A filter that
  // finds nothing in a store with threads goes on to the list's own empty state, and an open
  // thread keeps its pane.
  if (stats?.totalThreads === 0 && query.data?.length === 0 && !open) {
    return (
      <EmptyState
        icon={<MessagesSquare />}
        title="No Conversations"
        description="What you write to customers about their orders appears here. They get it by email, and answer to your store's email address."
      />
    )
  }
  return (
    <div className="flex flex-col gap-4">
      <WaitingMailsNotice />
      <StatGrid className={cn(open && 'max-lg:hidden')}>
        <StatCard loading={loading} label="Conversations" value={stats?.totalThreads ?? '—'} />
        <StatCard
          loading={loading}
          label="Unread"
          value={<span className={cn(unread && 'text-brand-600')}>{unread ?? '—'}</span>}
        />
        <StatCard loading={loading} label="Active" value={stats?.activeThreads ?? '—'} />
        <StatCard loading={loading} label="Resolved" value={stats?.resolvedThreads ?? '—'} />
      </StatGrid>
      <div className="flex h-[calc(100dvh-19rem)] min-h-[28rem] overflow-hidden rounded-xl border border-line bg-surface lg:h-[calc(100dvh-24rem)]">
        <section
          aria-label="Conversations"
          className={cn(
            'flex w-full shrink-0 flex-col border-line lg:w-96 lg:border-e',
            open && 'max-lg:hidden',
          )}
        >
          <div className="grid grid-cols-2 gap-2 border-line border-b p-3">
            <div className="col-span-2 flex items-center gap-2">
              <h2 className="font-semibold text-ink">Conversations</h2>
              <p className="me-auto text-ink-faint text-xs">
                {query.data && `${matches.length} shown${unread ? ` · ${unread} unread` : ''}`}
              </p>
              <IconButton
                size="sm"
                label="Refresh"
                icon={<RefreshCw />}
                busy={query.isFetching}
                onClick={reload}
              />
            </div>
            <div className="col-span-2 *:w-full!">
              <SearchField
                label="Search conversations"
                placeholder="Search conversations..."
                value={search}
                onValueChange={(search) => list.setFilters({ search })}
              />
            </div>
            <Select
              size="sm"
              aria-label="Status"
              options={STATUSES}
              value={status}
              onValueChange={(status) => list.setFilters({ status })}
            />
            <Select
              size="sm"
              aria-label="Priority"
              options={PRIORITIES}
              value={priority}
              onValueChange={(priority) => list.setFilters({ priority })}
            />
          </div>
          <div className="min-h-0 flex-1 overflow-y-auto">
            <div ref={list.topRef} />
            <QueryState
              query={query}
              loading={<ListRowsSkeleton className="p-3" />}
              errorTitle="Error Loading Messages"
              errorDescription="Failed to load messaging data"
              isEmpty={matches.length === 0}
              empty={
                <ListEmptyState
                  list={list}
                  label="conversations"
                  title="No Conversations"
                  description="Your messages to customers appear here."
                />
              }
            >
              {() => (
                <>
                  <ul className="divide-y divide-line-soft">
                    {list.pageOf(matches).map((thread) => (
                      <ThreadRow
                        key={thread.id}
                        thread={thread}
                        isOpen={thread.id === open?.id}
                        isOnline={thread.id === open?.id && presence.customerOnline}
                        onOpen={() => openThread(thread.id)}
                      />
                    ))}
                  </ul>
                  {matches.length > list.pageSize && (
                    <div className="p-3">
                      <PaginationFooter label="conversations" {...list.pagination(matches.length)} />
                    </div>
                  )}
                </>
              )}
            </QueryState>
          </div>
        </section>
        <section
          aria-label="Conversation"
          className={cn('flex min-w-0 flex-1 flex-col', !open && 'max-lg:hidden')}
        >
          {open ? (
            <QueryState
              key={`${open.id} ${open.prefill}`}
              query={conversation}
              loading={<ListRowsSkeleton className="p-3" />}
              errorTitle="Error Loading Messages"
            >
              {(thread) =>
                thread ? (
                  <>
                    <ConversationHeader
                      thread={thread}
                      mayChange={mayAnswer}
                      isOnline={presence.customerOnline}
                      onChanged={() => refreshThread(thread.id)}
                      onArchived={() => !filters.archived && close()}
                      onBack={close}
                    />
                    <fieldset disabled={!mayAnswer} className="contents">
                      <MessageList
                        messages={thread.messages}
                        presence={presence}
                        onChanged={() => refreshThread(thread.id)}
                      />
                    </fieldset>
                    {mayAnswer && (
                      <MessageComposer
                        threadId={thread.id}
                        prefill={open.prefill}
                        orderId={open.orderId}
                        onDraft={(text, about) => {
                          // Read before the entry is written anew, or the order that was asked for
                          // would be lost with the first keystroke.
                          const askedId = drafts.get(thread.id)?.askedId
                          // Once the box is emptied, the reply is no longer about its old order.
                          // With askedId 2, clearing a text about order 1 makes the next words
                          // about order 2.
                          const orderId = text ? about : askedId
                          drafts.set(thread.id, { prefill: text, orderId, askedId })
                          // Plain typing leaves the order as it is and so doesn't render the
                          // inbox. The update keeps the prefill, so the composer stays mounted,
                          // and it checks the id in case another thread has been opened.
                          if (orderId !== open.orderId)
                            setOpen((now) => (now?.id === thread.id ? { ...now, orderId } : now))
                        }}
                        onTyping={presence.setTyping}
                        onUnsent={(text, orderId) => {
                          // Whatever was written after the failed message is kept below it: 'A'
                          // that failed and 'B' typed since become 'A', a line break and 'B'. The
                          // filter avoids a stray line break when one of them is empty.
                          const later = drafts.get(thread.id)
                          const prefill = [text, later?.prefill].filter(Boolean).join('\n')
                          const draft = { prefill, orderId, askedId: later?.askedId }
                          // Stored first, so the words survive even when the thread isn't open and
                          // the update below changes nothing.
                          drafts.set(thread.id, draft)
                          // The joined text is a new prefill, so the pane gets a new key and its
                          // composer starts with the words put back.
                          setOpen((now) => (now?.id === thread.id ? beginAt(thread.id, draft) : now))
                        }}
                        onSent={(orderId) => {
                          // The next one is about the order that was named last, perhaps by a colleague.
                          const later = drafts.get(thread.id)
                          // A request for the order just written about is settled. If order 8 was
                          // asked for while a message about 7 was on its way, 8 stays for the next
                          // reply.
                          const askedId = later?.askedId === orderId ? undefined : later?.askedId
                          // Only askedId is replaced, so words typed during sending are kept.
                          if (later) drafts.set(thread.id, { ...later, askedId })
                          // Leaves the order alone if it has changed since the message was sent.
                          setOpen((now) =>
                            now?.id === thread.id && now.orderId === orderId
                              ? { ...now, orderId: askedId }
                              : now,
                          )
                          // The composer hands this promise on from its own onSuccess, so sending
                          // can wait for the refreshed thread.
                          return refreshThread(thread.id)
                        }}
                      />
                    )}
                  </>
                ) : (
                  <EmptyState
                    className="m-auto"
                    title="This conversation is not in this store"
                    action={<Button onClick={close}>Back to conversations</Button>}
                  />
                )
              }
            </QueryState>
          ) : (
            <EmptyState
              className="m-auto"
              icon={<MessagesSquare />}
              title="Select a Conversation"
              description="Choose a conversation from the list on the left to view your messages and write another."
            />
          )}
        </section>
      </div>
    </div>
  )
}
