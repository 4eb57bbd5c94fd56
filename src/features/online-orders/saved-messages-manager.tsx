/*
 * Lists the store's saved messages with counts, search, a step filter and paging, and lets those
 * with permission switch, edit or delete them. One query supplies everything: the stat cards count
 * all of its messages, the filters narrow them to `matches`, and `page` is the part on screen.
 * Editing is handed to the parent through `onEdit`, while switching and deleting are mutations
 * here that refresh the preset queries. Their `pendingInput` tells which row is busy.
 */
import { useQuery } from '@tanstack/react-query'
import { MessageSquareText, Pencil, Trash2 } from 'lucide-react'
import { useCurrentStore, useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { fillOrderNoteTemplate } from '@/services/online-orders/note-tokens'
import {
  deleteOrderStatusNotePreset,
  type OrderStatusNotePreset as Preset,
  presetsQuery,
  updateOrderStatusNotePreset,
} from '@/services/online-orders/order-notes-service'
import { getOrderStatusLabel, PRESET_STEPS, statusOptions } from '@/services/online-orders/order-statuses'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { messageScopesQuery, scopeLabel, scopeOf } from './message-scopes'

const SAVED_MESSAGES_PAGE_SIZE = 10

/** `onEdit` without a message asks for a new one. */
export function SavedMessagesManager({
  mayChange,
  onEdit,
}: {
  /**
   * Without it the switches are disabled, and the buttons for editing, deleting and creating are
   * left out.
   */
  mayChange: boolean
  onEdit: (preset?: Preset) => void
}) {
  const storeId = useStoreId()
  const { storeName } = useCurrentStore()
  const query = useQuery(presetsQuery(storeId))
  const { data: scopes = [] } = useQuery(messageScopesQuery(storeId))
  // The filters start out letting everything through: an empty search and the step "all", which is
  // no real status but is tested for separately below.
  const list = useListState({ filters: { search: '', step: 'all' }, pageSize: SAVED_MESSAGES_PAGE_SIZE })
  const { confirm, dialog } = useConfirmDialog()

  const toggle = useStoreMutation({
    // Takes the message as shown and sends just its id and the opposite flag. A null flag counts
    // as off here as well, since `!null` is true.
    mutationFn: (storeId, { id, enabled }: Preset) =>
      updateOrderStatusNotePreset(storeId, { id, enabled: !enabled }),
    invalidates: [['order-presets']],
    // These values come from the saved result, not from the input, so `enabled` is already the new
    // state.
    successToast: ({ name, enabled }) => `“${name}” ${enabled ? 'is now on' : 'turned off'}`,
    errorToast: { title: 'Could not update that message' },
  })
  const remove = useStoreMutation({
    mutationFn: deleteOrderStatusNotePreset,
    invalidates: [['order-presets']],
    successToast: 'Message deleted',
    errorToast: { title: 'Could not delete that message' },
  })
  // Nothing is deleted unless the dialog is confirmed. The message names the step in lower case
  // because it stands in mid-sentence.
  async function askToDelete({ id, name, to_status }: Preset) {
    const isConfirmed = await confirm({
      title: 'Delete this message?',
      message: `“${name}” will no longer fill in when an order moves to ${getOrderStatusLabel(to_status).toLowerCase()}. Orders already sent it keep their note.`,
      confirmLabel: 'Delete',
      tone: 'danger',
      undo: null,
    })
    // The bare id becomes `pendingInput`, which the row's delete button compares with its own id
    // to show itself busy.
    if (isConfirmed) remove.mutate(id)
  }

  const { search, step } = list.filters
  // An empty term is contained in any text, so a blank search keeps all messages.
  const term = search.trim().toLowerCase()
  const presets = query.data ?? []
  // Both conditions must hold. The line break between name and body keeps a term from matching
  // across the two: a message named "On its" with the body "way" is not found by "its way".
  const matches = presets.filter(
    ({ to_status, name, body }) =>
      (step === 'all' || step === to_status) && `${name}\n${body}`.toLowerCase().includes(term),
  )
  const page = list.pageOf(matches)
  // Builds the loading state and value of a stat card. The callback may return anything, as
  // `filter` goes by truthiness, so scopeOf can serve as the test for narrowed messages. A count
  // of 0 is shown as 0, and the dash only stands in when there is no data.
  const figure = (counts: (preset: Preset) => unknown) => ({
    loading: query.isPending,
    value: query.data?.filter(counts).length ?? '—',
  })

  const title = (preset: Preset) => (
    <span className="flex items-center gap-2 font-medium text-ink">
      <span className="wrap-anywhere min-w-0 md:truncate">{preset.name}</span>
      {preset.is_system_template && (
        <span title="A starter we wrote for you — edit it to sound like you">
          <Badge>Starter</Badge>
        </span>
      )}
    </span>
  )
  // No order is at hand in this list, so the store name is the only token that gets a value.
  const text = (preset: Preset) => fillOrderNoteTemplate(preset.body, { store_name: storeName })
  const status = (preset: Preset) => {
    // Set only for the row whose write is running; the other switches keep showing their stored
    // state.
    const switching = toggle.pendingInput?.id === preset.id ? toggle.pendingInput : undefined
    // Shows the target state while the write runs. Turning off a message that is on leaves
    // `pendingInput.enabled` at true, so the switch already reads false. Afterwards the stored
    // value counts again, and anything but true is off.
    const isOn = switching ? !switching.enabled : preset.enabled === true
    return (
      <ToggleSwitch
        aria-label={`Turn ${isOn ? 'off' : 'on'} ${preset.name}`}
        checked={isOn}
        busy={Boolean(switching)}
        disabled={!mayChange}
        onCheckedChange={() => toggle.mutate(preset)}
      />
    )
  }
  // The message and status columns are hidden on mobile because the same renderers are also passed
  // to the list as `primary`, `secondary` and `trailing`.
  const columns: DataListColumn<Preset>[] = [
    {
      key: 'message',
      header: 'Message',
      mobile: 'hidden',
      cell: (preset) => (
        <>
          {title(preset)}
          <p className="max-w-md truncate text-ink-faint text-xs">{text(preset)}</p>
        </>
      ),
    },
    { key: 'step', header: 'Step', mobile: 'meta', cell: (preset) => getOrderStatusLabel(preset.to_status) },
    {
      key: 'scope',
      header: 'Applies to',
      mobile: 'meta',
      // The scopes come from a query of their own. Until it answers, the label has to be made from
      // an empty list.
      cell: (preset) => scopeLabel(scopeOf(preset), scopes),
    },
    { key: 'status', header: 'Status', mobile: 'hidden', cell: status },
  ]

  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      <StatGrid>
        <StatCard label="Saved Messages" detail="Across every step" {...figure(() => true)} />
        <StatCard label="Turned On" detail="Fill in automatically" {...figure(({ enabled }) => enabled)} />
        <StatCard label="Product-specific" detail="Narrowed to a category" {...figure(scopeOf)} />
      </StatGrid>
      <p className="max-w-prose text-ink-soft">
        When you move an order, the message saved for that step fills in ready for you to edit. Turn on the
        ones you want — nothing is sent to a customer until you do.
      </p>
      <QueryState
        query={query}
        loading={<ListRowsSkeleton rows={4} />}
        errorTitle="Could not load your saved messages"
        empty={
          <EmptyState
            icon={<MessageSquareText />}
            title="No saved messages yet"
            description="Write what you want customers to hear at each step, and it will be waiting for you the next time you move an order."
            action={mayChange && <Button onClick={() => onEdit()}>New message</Button>}
          />
        }
      >
        {() => (
          <>
            <ListToolbar
              end={
                <p className="text-ink-faint text-xs">{`Showing ${page.length} of ${matches.length}${matches.length === presets.length ? '' : ` (${presets.length} total)`}`}</p>
              }
              list={list}
              label="Search saved messages"
              filters={[
                {
                  name: 'step',
                  label: 'Step',
                  options: [{ value: 'all', label: 'All steps' }, ...statusOptions(PRESET_STEPS)],
                },
              ]}
            />
            <ResponsiveDataList
              label="Saved messages"
              items={page}
              columns={columns}
              rowKey={({ id }) => id}
              primary={title}
              secondary={text}
              trailing={status}
              actionsHeader="Actions"
              actions={
                mayChange
                  ? (preset) => (
                      <>
                        <IconButton label="Edit" icon={<Pencil />} onClick={() => onEdit(preset)} />
                        <IconButton
                          label="Delete"
                          icon={<Trash2 />}
                          busy={remove.pendingInput === preset.id}
                          onClick={() => askToDelete(preset)}
                        />
                      </>
                    )
                  : undefined
              }
              empty={
                <EmptyState title="Nothing matches that" description="Try a different search or step." />
              }
            />
            <PaginationFooter label="messages" {...list.pagination(matches.length)} />
          </>
        )}
      </QueryState>
      {dialog}
    </div>
  )
}
