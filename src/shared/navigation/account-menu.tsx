/*
 * Draws the signed-in person's button and the menu behind it. The caller supplies the standing,
 * its own entries and the path to go to after signing out; the other surfaces come from
 * `SurfaceMenuItems`. Signing out runs in a fixed order: ask the leave guard, tell the caller, log
 * out, then navigate.
 */
import { ChevronDown, LogOut } from 'lucide-react'
import type { ReactNode } from 'react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import type { Surface } from '@/foundation/auth/use-surfaces'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { SurfaceMenuItems } from '@/shared/navigation/surface-menu-items'
import { cn } from '@/ui/cn'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import { mayLeave } from '@/ui/use-leave-guard'

interface AccountMenuProps {
  /**
   * The surface this menu is on, handed to `SurfaceMenuItems` as the current one.
   */
  surface: Surface['kind']
  /** What the person is here. */
  standing: string
  /** Where signing out leads to. */
  signInPath: string
  /**
   * Runs once leaving is settled but before `logout` starts, so it still runs within the session.
   */
  onSignOut?: () => void
  /** The surface's own entries. */
  children?: ReactNode
  className?: string
}

/** A console's account menu: who is signed in, the other places where they work, and signing out. */
export function AccountMenu({
  surface,
  standing,
  signInPath,
  onSignOut,
  children,
  className,
}: AccountMenuProps) {
  const { user, logout } = useAuth()
  const navigate = useNavigate()
  // Stays below the hooks, which React needs to be called in the same order on each render.
  if (!user) return null
  const { avatar, name, email } = user

  async function signOut() {
    // A refusal ends here, before anything was changed: the person stays signed in and on the
    // page.
    if (!mayLeave()) return
    onSignOut?.()
    await logout()
    // Replaces the history entry, so that Back doesn't lead to the page that was just signed out
    // of.
    navigate(signInPath, { replace: true })
  }

  return (
    <Menu
      className="w-64"
      trigger={
        <button
          type="button"
          aria-label={`Account of ${name || email}`}
          className={cn(
            'focus-ring tap group flex shrink-0 items-center gap-2.5 rounded-lg px-1.5 py-1 text-left transition-colors hover:bg-ink/4',
            className,
          )}
        >
          <UserAvatar {...{ avatar, name, email }} />
          <span className="hidden min-w-0 flex-1 flex-col sm:flex">
            <span className="max-w-48 truncate font-medium text-ink text-sm">{name || email}</span>
            <span className="text-ink-faint text-xs">{standing}</span>
          </span>
          <ChevronDown
            aria-hidden="true"
            className="size-4 text-ink-faint transition-transform group-data-[state=open]:rotate-180"
          />
        </button>
      }
    >
      <div className="px-2 py-2">
        <p className="truncate font-semibold text-ink">{name || standing}</p>
        <p className="truncate text-ink-soft text-xs">{email}</p>
      </div>
      {children && <MenuSeparator />}
      {children}
      <SurfaceMenuItems current={surface} />
      <MenuSeparator />
      <MenuItem tone="danger" onSelect={() => void signOut()}>
        <LogOut aria-hidden="true" />
        Sign out
      </MenuItem>
    </Menu>
  )
}
