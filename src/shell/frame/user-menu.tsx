/*
 * Builds the menu behind the user button: who is signed in, the current store and links to the
 * pages this person may open, with signing out at the end. The same user record feeds the header
 * here and the trigger, and OwnRoleBadge works out the role by itself in both places. Without a
 * signed-in user the whole menu, trigger included, is absent.
 */
import { LogOut, Settings, Store, User, Users } from 'lucide-react'
import { Link } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore } from '@/foundation/store/use-store'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { SurfaceMenuItems } from '@/shared/navigation/surface-menu-items'
import { Badge } from '@/ui/badge'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import { mayLeave } from '@/ui/use-leave-guard'
import type { PopupProps } from './popup-button'
import { OwnRoleBadge, UserButton } from './user-button'

/** The signed-in user's menu: their role, their own pages and signing out. */
export default function UserMenu({ openedBy }: PopupProps) {
  const { user, logout } = useAuth()
  const { mayOpen } = usePermissions()
  const { storeName } = useCurrentStore()
  // This return must stay below the hooks above it, since React needs the same hooks in the same
  // order on every render, also on the one after a sign-out.
  if (!user) return null
  const { avatar, name, email } = user
  // The profile link is there for every signed-in user, while Settings and User Management each
  // depend on `mayOpen` for their own path. The separator above User Management sits inside that
  // condition, so that it doesn't stay behind alone. On signing out, `mayLeave()` is asked first:
  // if it returns false, `logout` isn't called and the session stays.
  return (
    <Menu openedBy={openedBy} className="w-[20rem]" trigger={<UserButton />}>
      <div className="flex items-center gap-3 px-2 pt-2 pb-3">
        <UserAvatar {...{ avatar, name, email }} className="size-[3rem] text-base" />
        <div className="flex min-w-0 flex-col items-start gap-0.5">
          <span className="max-w-full truncate font-semibold text-ink">{name}</span>
          <span className="max-w-full truncate text-ink-soft text-xs">{email}</span>
          <OwnRoleBadge />
        </div>
      </div>
      {storeName && (
        <div className="-mx-1 mb-1 flex items-center justify-between gap-4 border-line-soft border-y px-3 py-2">
          <span className="shrink-0 text-ink-soft text-xs">Current Store</span>
          <Badge icon={<Store aria-hidden="true" />} className="border border-line-strong bg-transparent">
            <span className="truncate">{storeName}</span>
          </Badge>
        </div>
      )}
      <MenuItem asChild>
        <Link to="/profile">
          <User aria-hidden="true" />
          My Profile
        </Link>
      </MenuItem>
      {mayOpen('/settings') && (
        <MenuItem asChild>
          <Link to="/settings">
            <Settings aria-hidden="true" />
            Settings
          </Link>
        </MenuItem>
      )}
      {mayOpen('/users') && (
        <>
          <MenuSeparator />
          <MenuItem asChild>
            <Link to="/users">
              <Users aria-hidden="true" />
              User Management
            </Link>
          </MenuItem>
        </>
      )}
      <SurfaceMenuItems current="stores" />
      <MenuSeparator />
      <MenuItem tone="danger" onSelect={() => mayLeave() && void logout()}>
        <LogOut aria-hidden="true" />
        Sign out
      </MenuItem>
    </Menu>
  )
}
