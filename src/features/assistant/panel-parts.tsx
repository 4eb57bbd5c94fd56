import { PanelLeftClose, SquarePen, X } from 'lucide-react'
import type { ReactNode } from 'react'
import { AssistantAvatar } from '@/shared/avatars/assistant-avatar'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { useStoredFlag } from './use-stored-flag'

export const CORNER = 'fixed right-4 bottom-[calc(1rem+var(--safe-bottom))] z-50 print:hidden'

export function PanelHeader({ name, children }: { name: string; children: ReactNode }) {
  return (
    <div className="flex h-14 shrink-0 items-center border-line-soft border-b pr-2 pl-3">
      <span className="relative mr-2.5 shrink-0">
        <AssistantAvatar variant="color" className="size-9" />
        <span className="absolute right-0 bottom-0 size-2.5 rounded-full bg-success ring-2 ring-surface" />
      </span>
      <div className="min-w-0 flex-1">
        <h2 className="truncate font-semibold text-sm">{`Ask ${name}`}</h2>
        <p className="truncate text-ink-faint text-xs">Your store assistant</p>
      </div>
      {children}
    </div>
  )
}

/** The past chats beside the expanded panel. */
export function PanelRail({ onNewChat, children }: { onNewChat: () => void; children: ReactNode }) {
  const { isOn: isCollapsed, set } = useStoredFlag('expanded_rail')
  return (
    <div
      className={cn(
        'flex shrink-0 flex-col border-line-soft border-r bg-canvas max-md:hidden',
        isCollapsed ? 'w-12' : 'w-64',
      )}
    >
      <div className="flex h-14 shrink-0 items-center border-line-soft border-b px-2">
        {!isCollapsed && (
          <>
            <h2 className="flex-1 pl-1 font-semibold text-sm">Past chats</h2>
            <IconButton size="sm" label="New chat" icon={<SquarePen />} onClick={onNewChat} />
          </>
        )}
        <IconButton
          size="sm"
          label={isCollapsed ? 'Show past chats' : 'Hide past chats'}
          icon={<PanelLeftClose className={cn(isCollapsed && 'rotate-180')} />}
          onClick={() => set(!isCollapsed)}
        />
      </div>
      {!isCollapsed && children}
    </div>
  )
}

interface MinimisedPillProps {
  name: string
  isPending: boolean
  onRestore: () => void
  onClose: () => void
}

export function MinimisedPill({ name, isPending, onRestore, onClose }: MinimisedPillProps) {
  return (
    <aside
      aria-label="Assistant"
      className={cn(CORNER, 'z-20 flex items-center rounded-full bg-surface pr-1.5 shadow-pop')}
    >
      <button
        type="button"
        aria-label={`Reopen ${name}`}
        onClick={onRestore}
        className="focus-ring flex h-11 items-center gap-2 rounded-full px-1.5 font-medium text-sm"
      >
        <AssistantAvatar variant="color" className="size-8" />
        {`Ask ${name}`}
        {isPending && <span title="Working…" className="size-2 animate-pulse rounded-full bg-brand-600" />}
      </button>
      <IconButton
        size="sm"
        label="Close assistant"
        title="Close (end session)"
        icon={<X />}
        className="rounded-full"
        onClick={onClose}
      />
    </aside>
  )
}
