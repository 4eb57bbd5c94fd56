import { BadgeDollarSign, Crown, LogOut, Settings, Shield, Store, User, UserCog, Users } from 'lucide-react'
import { Link } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrentStore } from '@/foundation/store/use-store'
import type { AuthUser } from '@/foundation/users/auth-user'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { SurfaceMenuItems } from '@/shared/navigation/surface-menu-items'
import { useRoleLabel } from '@/shared/rights/use-role-label'
import { Badge } from '@/ui/badge'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import { mayLeave } from '@/ui/use-leave-guard'

const ROLE_ICONS = { owner: Crown, admin: Shield, manager: UserCog, cashier: BadgeDollarSign }

const BADGE = {
  owner: 'bg-ink text-white',
  admin: '',
  cashier: '',
  other: 'border border-line-strong bg-transparent',
}

function RoleBadge({ role }: { role: string }) {
  const label = useRoleLabel(role)
  const Icon = Object.entries(ROLE_ICONS).find(([name]) => name === role)?.[1] ?? User
  const look = Object.entries(BADGE).find(([name]) => name === role)?.[1] ?? BADGE.other
  return (
    <Badge icon={<Icon aria-hidden="true" />} className={look}>
      <span className="truncate">{label}</span>
    </Badge>
  )
}

/** The signed-in user's menu: their role, their own pages and signing out. */
export function UserMenu({ user }: { user: AuthUser }) {
  const { logout, getUserRoleInStore } = useAuth()
  const { mayOpen } = usePermissions()
  const { storeId, storeName } = useCurrentStore()
  const role = storeId ? getUserRoleInStore(storeId) : user.role
  const { avatar, name, email } = user
  return (
    <Menu
      className="w-[20rem]"
      trigger={
        <button
          type="button"
          aria-label={`Account of ${name || email}`}
          className="focus-ring tap flex items-center gap-2.5 rounded-lg px-1.5 py-1 text-left transition-colors hover:bg-ink/4 data-[state=open]:bg-ink/6"
        >
          <UserAvatar {...{ avatar, name, email }} />
          <span className="hidden flex-col items-start gap-0.5 sm:flex">
            <span className="max-w-[9rem] truncate font-medium text-ink text-sm leading-[1rem] lg:max-xl:max-w-[6rem]">
              {name || email}
            </span>
            {role && <RoleBadge role={role} />}
          </span>
        </button>
      }
    >
      <div className="flex items-center gap-3 px-2 pt-2 pb-3">
        <UserAvatar {...{ avatar, name, email }} className="size-[3rem] text-base" />
        <div className="flex min-w-0 flex-col items-start gap-0.5">
          <span className="max-w-full truncate font-semibold text-ink">{name}</span>
          <span className="max-w-full truncate text-ink-soft text-xs">{email}</span>
          {role && <RoleBadge role={role} />}
        </div>
      </div>
      {storeName && (
        <div className="-mx-1 mb-1 flex items-center justify-between gap-4 border-line-soft border-y px-3 py-2">
          <span className="shrink-0 text-ink-soft text-xs">Current Store</span>
          <Badge icon={<Store aria-hidden="true" />} className={BADGE.other}>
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
