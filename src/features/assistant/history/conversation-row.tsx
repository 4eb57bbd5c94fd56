import { Download, Trash2 } from 'lucide-react'
import { formatCount } from '@/foundation/text/plural'
import type { AssistantConversation } from '@/services/assistant/assistant-conversations'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Menu, MenuItem } from '@/ui/menu'
import { Spinner } from '@/ui/spinner'
import { formatChatAge } from './chat-labels'
import { lastActiveAt, type TranscriptFormat } from './history-service'

interface ConversationRowProps {
  conversation: AssistantConversation
  isActive: boolean
  isBusy: boolean
  onOpen: () => void
  onDownload: (format: TranscriptFormat) => void
  onDelete: () => void
}

export function ConversationRow({
  conversation,
  isActive,
  isBusy,
  onOpen,
  onDownload,
  onDelete,
}: ConversationRowProps) {
  const { title, message_count } = conversation
  return (
    <li className={cn('flex items-center rounded-lg pr-1', isActive ? 'bg-brand-50' : 'hover:bg-ink/4')}>
      <button
        type="button"
        aria-current={isActive}
        onClick={onOpen}
        className="focus-ring min-w-0 flex-1 rounded-lg px-2 py-2 text-left"
      >
        <span className="block truncate font-medium text-sm">{title}</span>
        <span className="block text-ink-soft text-xs">
          {`${formatCount(message_count ?? 0, 'message')} · ${formatChatAge(lastActiveAt(conversation))}`}
        </span>
      </button>
      {isBusy ? (
        <Spinner className="mx-2 text-brand-600" />
      ) : (
        <>
          <Menu
            trigger={
              <IconButton
                size="sm"
                label={`Download transcript: ${title}`}
                title="Download transcript"
                icon={<Download />}
              />
            }
          >
            <MenuItem onSelect={() => onDownload('pdf')}>PDF (with charts)</MenuItem>
            <MenuItem onSelect={() => onDownload('md')}>Markdown</MenuItem>
          </Menu>
          <IconButton
            size="sm"
            label={`Delete chat: ${title}`}
            title="Delete chat"
            icon={<Trash2 />}
            onClick={onDelete}
          />
        </>
      )}
    </li>
  )
}
