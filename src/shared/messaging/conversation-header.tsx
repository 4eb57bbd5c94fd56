/*
 * Renders the top of an open conversation: who it is with, its status, a call link, a menu of
 * actions and the product it is about. The menu is driven by the ACTIONS table: an entry passes
 * its action and the flag's present value to one shared mutation, which writes the opposite. The
 * component holds no copy of the flags; it reads them from the thread prop, so the parent has to
 * supply a new thread after onChanged for the labels to turn.
 */
import { useQuery } from '@tanstack/react-query'
import { ArrowLeft, EllipsisVertical, Phone, Pin } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { linkedProductQuery } from '@/services/messaging/inbox-service'
import { messagingService } from '@/services/messaging/messaging-service'
import type { ThreadSummary } from '@/services/messaging/thread-summary'
import { Badge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import { ThreadInitial, ThreadStatusBadge } from './thread-marks'

/**
 * ACTIONS stores archiveThread, muteThread and pinThread as bare functions and calls them as its
 * own members, so they can't rely on `this` being `threads`.
 */
const { threads } = messagingService

/** Each of the menu's entries flips one flag; its texts are [to set it, to clear it]. */
const ACTIONS = {
  resolve: {
    // Resolving is a status rather than a flag of its own: clearing it writes 'active', whatever
    // the status was before it was resolved.
    write: (id: string, on: boolean) => threads.updateThread(id, { status: on ? 'resolved' : 'active' }),
    labels: ['Mark as resolved', 'Reopen conversation'],
    done: ['Marked as resolved', 'Reopened conversation'],
    failed: 'Failed to update status',
  },
  archive: {
    write: threads.archiveThread,
    labels: ['Archive', 'Unarchive'],
    done: ['Thread archived', 'Thread unarchived'],
    failed: 'Failed to archive thread',
  },
  mute: {
    write: threads.muteThread,
    labels: ['Mute', 'Unmute'],
    done: ['Thread muted', 'Thread unmuted'],
    failed: 'Failed to mute thread',
  },
  pin: {
    write: threads.pinThread,
    labels: ['Pin to top', 'Unpin'],
    done: ['Thread pinned', 'Thread unpinned'],
    failed: 'Failed to pin thread',
  },
}
/**
 * Taken from the table's keys, so a new entry there is accepted by `item` at once.
 */
type Action = keyof typeof ACTIONS

/**
 * The product card under the header. It stays out until the product has been read, and a missing
 * price is shown as zero.
 */
function LinkedProduct({ productId }: { productId: string }) {
  const { formatPrice } = useCurrency()
  const { data: product } = useQuery(linkedProductQuery(useStoreId(), productId))
  if (!product) return null
  // An empty address counts as missing, so the second one is tried, and without either the picture
  // is left out.
  const picture = product.primary_media_url || product.image
  return (
    <div className="flex w-full items-center gap-3 rounded-lg bg-canvas p-2">
      {picture && (
        <img src={picture} alt={product.name || 'Product'} className="size-10 rounded-md object-cover" />
      )}
      <div className="min-w-0">
        <p className="truncate font-medium text-ink">{product.name}</p>
        <p className="text-ink-soft text-xs">
          {formatPrice(product.selling_price || 0)}
          {product.sku && ` · SKU ${product.sku}`}
        </p>
      </div>
    </div>
  )
}

/**
 * mayChange decides whether the menu is rendered at all. onArchived is called only when a thread
 * is put into the archive, not when it is taken out.
 */
interface ConversationHeaderProps {
  thread: ThreadSummary
  isOnline: boolean
  mayChange: boolean
  onChanged: () => Promise<void>
  onArchived: () => void
  onBack: () => void
}

export function ConversationHeader({
  thread,
  mayChange,
  isOnline,
  onChanged,
  onArchived,
  onBack,
}: ConversationHeaderProps) {
  const { customerName, customerPhone } = thread
  // One mutation serves the whole menu. The action and the old value travel as its variables, so
  // the toasts describe the click that was made, even if the thread prop has changed meanwhile.
  const flip = useStoreMutation({
    mutationFn: (_, { action, was }: { action: Action; was: boolean }) =>
      ACTIONS[action].write(thread.id, !was),
    onSuccess: onChanged,
    // The old value is the index: false gives 0, the text for setting the flag, and true gives 1,
    // the text for clearing it.
    successToast: (_, { action, was }) => ACTIONS[action].done[Number(was)],
    errorToast: (_, { action }) => ({ title: ACTIONS[action].failed }),
  })
  // `was` is the flag as shown now. For a thread outside the archive it is false: the label is
  // 'Archive', the write gets true, and onArchived follows on success. For an archived one it is
  // true: 'Unarchive', a write of false, and no onArchived.
  const item = (action: Action, was: boolean) => (
    <MenuItem
      onSelect={() =>
        flip.mutate({ action, was }, { onSuccess: () => action === 'archive' && !was && onArchived() })
      }
    >
      {ACTIONS[action].labels[Number(was)]}
    </MenuItem>
  )
  // Used as both tooltip and accessible name of the call link, and only where there is a phone
  // number. The link itself keeps just digits and plus signs: '+1 (555) 010-2000' is dialled as
  // '+15550102000'.
  const call = `Call ${customerName || 'customer'} — ${customerPhone}`

  return (
    <header className="flex flex-wrap items-center gap-2 border-line border-b p-3 text-sm">
      <IconButton label="Back to conversations" icon={<ArrowLeft />} className="lg:hidden" onClick={onBack} />
      <ThreadInitial thread={thread} isOnline={isOnline} />
      <div className="min-w-40 flex-1 basis-0">
        <div className="flex items-center gap-2">
          <h2 className="truncate font-semibold text-ink">{customerName || 'Guest'}</h2>
          <Badge>{thread.customerId ? 'Customer' : 'Guest'}</Badge>
          {thread.isPinned && <Pin role="img" aria-label="Pinned" className="size-3 shrink-0" />}
        </div>
        <p className="truncate text-ink-soft">{thread.subject}</p>
      </div>
      <div className="ms-auto flex items-center gap-1">
        <ThreadStatusBadge status={thread.status} />
        {customerPhone ? (
          <a
            href={`tel:${customerPhone.replace(/[^\d+]/g, '')}`}
            title={call}
            aria-label={call}
            className={buttonStyles({ variant: 'ghost' })}
          >
            <Phone aria-hidden="true" className="size-4" />
          </a>
        ) : (
          <IconButton
            label="No phone number on file for this customer"
            title="No phone number on file for this customer"
            icon={<Phone />}
            disabled
          />
        )}
        {mayChange && (
          <Menu trigger={<IconButton label="Conversation actions" icon={<EllipsisVertical />} />}>
            {item('resolve', thread.status === 'resolved')}
            <MenuSeparator />
            {item('archive', thread.isArchived)}
            {item('mute', thread.isMuted)}
            {item('pin', thread.isPinned)}
          </Menu>
        )}
      </div>
      {thread.productId && <LinkedProduct productId={thread.productId} />}
    </header>
  )
}
