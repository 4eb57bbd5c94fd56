/*
 * Lists the current store's past chats and lets the user search, open, download or delete them.
 * The search filters the titles already loaded and sends no request. Each action is a mutation of
 * its own, and the one in progress marks its row as busy. The messages of an opened chat are not
 * shown here but handed to `onOpen`.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import {
  type AssistantConversation,
  deleteAssistantConversation,
  getAssistantMessages,
} from '@/services/assistant/assistant-conversations'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { IconButton } from '@/ui/icon-button'
import { SearchField } from '@/ui/search-field'
import { Skeleton } from '@/ui/skeleton'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { AssistantMessage } from '../ask-service'
import { ConversationRow } from './conversation-row'
import { downloadTranscript, pastChatsQuery, runningWorkflowsQuery } from './history-service'

function RunningWorkflows({ storeId, onLeave }: { storeId: string; onLeave?: () => void }) {
  const { data: count } = useQuery(runningWorkflowsQuery(storeId))
  const { mayOpen } = usePermissions()
  // Shows nothing while the count loads, when it is zero, or when the user may not open the page
  // that the link leads to.
  if (!count || !mayOpen('/settings/workflows')) return null
  return (
    <Link
      to="/settings/workflows"
      onClick={onLeave}
      className="focus-ring flex items-center gap-2 rounded-lg bg-brand-50 px-2.5 py-2 text-xs hover:bg-brand-100"
    >
      <span className="flex-1">
        <span className="font-medium">{`${formatCount(count, 'workflow')} running`}</span> from your
        conversations
      </span>
      <span className="font-medium text-brand-700">Manage</span>
    </Link>
  )
}

interface AssistantHistoryPanelProps {
  assistantName: string
  /**
   * Null marks no row as active.
   */
  activeConversationId: string | null
  /** Gives the list a head of its own, with a way back. */
  onBack?: () => void
  /**
   * Called only after the messages have arrived, so the chat on screen stays until then.
   */
  onOpen: (conversationId: string, messages: AssistantMessage[]) => void
}

export function AssistantHistoryPanel({
  assistantName,
  activeConversationId,
  onBack,
  onOpen,
}: AssistantHistoryPanelProps) {
  const { storeId } = useCurrentStore()
  // Goes to the transcript, so that its times follow the store and not the browser.
  const timeZone = useStoreTimezone()
  // Held back until a store is known, so no list is requested without one.
  const chats = useQuery({ ...pastChatsQuery(storeId ?? ''), enabled: storeId !== null })
  const [search, setSearch] = useState('')
  const { confirm, dialog } = useConfirmDialog()
  const open = useStoreMutation({ mutationFn: getAssistantMessages, errorToast: 'Could not open this chat' })
  const download = useStoreMutation({
    mutationFn: downloadTranscript,
    errorToast: 'Could not download the transcript',
  })
  const remove = useStoreMutation({
    mutationFn: deleteAssistantConversation,
    invalidates: [['assistant-chats']],
    errorToast: 'Could not delete this chat',
  })
  const askToDelete = async ({ id, title }: AssistantConversation) => {
    const message = `"${title}" and its messages will be deleted. Download the transcript first if you want to keep it.`
    // The deletion waits for the answer in the dialog, which appears only because `dialog` is
    // rendered at the end of this component.
    if (
      await confirm({
        title: 'Delete this chat?',
        message,
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate(id)
  }

  // Opening and deleting take a bare id, while a download takes an object that holds the
  // conversation. All three are brought down to one id here, which the rows compare with their
  // own.
  const busyId = open.pendingInput ?? download.pendingInput?.conversation.id ?? remove.pendingInput
  const searchText = search.trim().toLowerCase()
  // Letter case and outer spaces do not count: ` SALES ` finds `Weekly sales`. A chat without a
  // title is listed while the field is empty and drops out once a search is typed. The result is
  // undefined until the chats have loaded, which `list` relies on.
  const matches = chats.data?.filter(({ title }) => (title ?? '').toLowerCase().includes(searchText))

  function list() {
    // The error is shown only when there are no chats to show: if a later refresh fails, those
    // already loaded stay on screen.
    if (!matches && chats.error) return <FailedState error={chats.error} onRetry={() => chats.refetch()} />
    if (!matches) return [1, 2, 3, 4].map((row) => <Skeleton key={row} className="mb-2 h-11" />)
    // An empty result can mean a search that found nothing or no chats at all. The trimmed text
    // tells them apart, so a field with only spaces counts as no search.
    if (!matches.length && searchText)
      return (
        <EmptyState
          title="No chats match that search"
          description="Try a different word from the chat title."
        />
      )
    if (!matches.length) {
      const description = `Your conversations with ${assistantName} are saved here automatically.`
      return <EmptyState title="No saved chats yet" description={description} />
    }
    return (
      <ul>
        {matches.map((conversation) => {
          // Ties the row to both of its marks, active and busy. While any row is busy, a click to
          // open or download does nothing, so a second chat cannot load over the first.
          const { id } = conversation
          return (
            <ConversationRow
              key={id}
              conversation={conversation}
              isActive={id === activeConversationId}
              isBusy={id === busyId}
              onOpen={() => !busyId && open.mutate(id, { onSuccess: (messages) => onOpen(id, messages) })}
              onDownload={(format) =>
                !busyId && download.mutate({ conversation, format, assistantName, timeZone })
              }
              onDelete={() => askToDelete(conversation)}
            />
          )
        })}
      </ul>
    )
  }

  // Only the list scrolls, so the search field and the link to the workflows stay in view.
  return (
    <div className="flex min-h-0 flex-1 flex-col gap-2 p-2">
      {onBack && (
        <div className="flex items-center gap-1">
          <IconButton size="sm" label="Back to chat" icon={<ArrowLeft />} onClick={onBack} />
          <h3 className="font-semibold text-sm">Past chats</h3>
        </div>
      )}
      {storeId && <RunningWorkflows storeId={storeId} onLeave={onBack} />}
      <SearchField
        label="Search chats"
        placeholder="Search chats…"
        className="shrink-0 sm:w-full"
        value={search}
        onValueChange={setSearch}
      />
      <div className="min-h-0 flex-1 overflow-y-auto">{list()}</div>
      {dialog}
    </div>
  )
}
