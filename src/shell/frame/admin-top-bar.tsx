/*
 * Draws the fixed bar of the back office: the storefront link at the left, the store selector in
 * the middle of wide screens, and the assistant, notifications, settings and user menu at the
 * right. `AdminTopBar` decides by sign-in, deployment mode, permissions and number of stores what
 * may appear, while the smaller components get their own data from hooks, and some render nothing
 * when it is missing. `PopupButton` joins each trigger to the popup that it opens.
 */
import { AppWindow, ExternalLink, Settings } from 'lucide-react'
import { useState } from 'react'
import { Link } from 'react-router'
import { PendingBadge } from '@/features/assistant/assistant-launcher'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { loadable } from '@/foundation/runtime/load-page'
import { useCurrentStore, useStoreSwitcher } from '@/foundation/store/use-store'
import { useAssistantPanel } from '@/services/assistant/assistant-panel'
import { useAssistantDisplayName } from '@/services/assistant/use-assistant-display-name'
import { useAssistantEnabled } from '@/services/assistant/use-assistant-enabled'
import { AssistantAvatar } from '@/shared/avatars/assistant-avatar'
import { buttonStyles } from '@/ui/button'
import { cn } from '@/ui/cn'
import { BellButton } from './bell-button'
import { PopupButton, type PopupProps } from './popup-button'
import { StoreSelectorButton } from './store-selector-button'
import { useBell } from './use-bell'
import { useStorefrontBuilderLink } from './use-storefront-builder-link'
import { UserButton } from './user-button'

/**
 * Both popups come in through dynamic imports, which keeps their code out of the bar's own. They
 * are created once, outside the components: made during a render, they would be new types each
 * time and lose their state.
 */
const NotificationList = loadable<PopupProps>(() => import('./notification-list'))
const UserMenu = loadable<PopupProps>(() => import('./user-menu'))

function NotificationBell() {
  const { unreadCount, markRead } = useBell()
  // Opening the list marks everything as read, as the predicate accepts every notification. With
  // nothing unread the call is spared. `void` lets the popup open without waiting for the result.
  const onOpen = () => unreadCount > 0 && void markRead(() => true)
  return <PopupButton Trigger={BellButton} Popup={NotificationList} kind="dialog" onOpen={onOpen} />
}

/**
 * `arrowClass` may be `false` so that the bar can pass a bare `condition && 'class'`.
 */
function BuilderLink({ arrowClass }: { arrowClass?: string | false }) {
  const { storeId } = useCurrentStore()
  const link = useStorefrontBuilderLink(storeId)
  // Holds the URL that failed and not just a flag, so a different logo, after a change of store
  // for example, gets its own attempt. A logo that fails leaves the label and arrow; the
  // `AppWindow` icon stands in only where no logo is set.
  const [brokenLogo, setBrokenLogo] = useState<string | null>(null)
  if (!link) return null
  const { url, label, logo_url: logo } = link
  // Below `sm` the label is hidden, which leaves `aria-label` and `title` to name the link.
  return (
    <a
      href={url}
      target="_blank"
      rel="noopener noreferrer"
      title={label}
      aria-label={`${label} (opens in a new tab)`}
      className={cn(buttonStyles({ variant: 'ghost' }), 'tap min-w-0 shrink px-2.5')}
    >
      {!logo && <AppWindow aria-hidden="true" />}
      {logo && logo !== brokenLogo && (
        <img
          src={logo}
          alt=""
          onError={() => setBrokenLogo(logo)}
          className="size-5 shrink-0 rounded-sm object-contain"
        />
      )}
      <span className="hidden truncate sm:block">{label}</span>
      <ExternalLink aria-hidden="true" className={cn('size-3! text-ink-faint', arrowClass)} />
    </a>
  )
}

function AssistantButton() {
  const panel = useAssistantPanel()
  const text = `Ask ${useAssistantDisplayName()}`
  // The hook is called on every render before anything is returned, so the order of hooks holds
  // whether or not the assistant is enabled.
  if (!useAssistantEnabled()) return null
  // Below `md` only the avatar is visible, so the button carries its text in `aria-label` and
  // `title` too.
  return (
    <button
      type="button"
      title={text}
      aria-label={text}
      onClick={() => panel.open()}
      className={cn(buttonStyles({ variant: 'ghost' }), 'tap relative px-2.5')}
    >
      <PendingBadge className="top-0 left-0 sm:hidden" />
      <AssistantAvatar className="size-5!" />
      <span className="hidden md:inline">{text}</span>
    </button>
  )
}

/** The bar over every page of the back office. */
export function AdminTopBar({ isSidebarExpanded = true }: { isSidebarExpanded?: boolean }) {
  const { user, isAuthenticated } = useAuth()
  const { mayOpen } = usePermissions()
  const { mode } = useDeploymentConfig()
  // Below `lg` the selector in the middle is hidden, so someone with several stores sees the
  // current store's name beside the storefront link instead. The link gives up its arrow below
  // `sm` to make room for it.
  const { currentStore, hasMultipleStores } = useStoreSwitcher()
  // Has to stay below the hooks, whose number may not change when someone signs in or out.
  if (!isAuthenticated || !user) return null
  // From `lg` on, the left edge follows the sidebar: 16rem when expanded, 5rem when folded.
  // `isSidebarExpanded` must therefore match what the sidebar shows, or the bar covers part of it
  // or leaves a gap. The safe area at the top is added to the height and again as padding, so the
  // contents keep their 4rem below it.
  return (
    <header
      className={cn(
        'fixed top-0 right-0 left-0 z-30 flex h-[calc(4rem+var(--safe-top))] items-center gap-3 border-line border-b bg-surface px-3 pt-[var(--safe-top)] sm:px-4 print:hidden',
        'transition-[left] duration-300 motion-reduce:transition-none',
        isSidebarExpanded ? 'lg:left-[16rem]' : 'lg:left-[5rem]',
      )}
    >
      <div className="ml-[3rem] flex min-w-0 flex-1 items-center lg:ml-0 lg:min-w-[4.5rem] xl:min-w-[11rem]">
        {mode !== 'marketplace' && <BuilderLink arrowClass={hasMultipleStores && 'max-sm:hidden'} />}
        {hasMultipleStores && (
          <p className="line-clamp-4 min-w-0 break-words font-medium text-[0.6875rem] leading-tight lg:hidden">
            {currentStore?.store_name}
          </p>
        )}
      </div>
      <div className="hidden min-w-[200px] max-w-[20rem] lg:block 2xl:max-w-[28rem]">
        <StoreSelectorButton className="w-full" />
      </div>
      <div className="flex flex-1 items-center justify-end gap-1 lg:min-w-max">
        <AssistantButton />
        <NotificationBell />
        {mayOpen('/settings') && (
          <Link
            to="/settings"
            aria-label="Settings"
            title="Settings"
            className={cn(buttonStyles({ variant: 'ghost' }), 'tap w-9 px-0 [&_svg]:size-4.5')}
          >
            <Settings aria-hidden="true" />
          </Link>
        )}
        <span aria-hidden="true" className="mx-1.5 h-6 w-px shrink-0 bg-line sm:mx-2" />
        <PopupButton Trigger={UserButton} Popup={UserMenu} kind="menu" />
      </div>
    </header>
  )
}
