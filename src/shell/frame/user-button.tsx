/*
 * Draws the signed-in user as a button with avatar, name and role badge. The role belongs to the
 * open store when there is one and to the user's own record otherwise, and nothing is drawn
 * without a user or a role.
 */
import { BadgeDollarSign, Crown, Shield, User, UserCog } from 'lucide-react'
import type { ComponentProps } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { useCurrentStore } from '@/foundation/store/use-store'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { useRoleLabel } from '@/shared/rights/use-role-label'
import { Badge } from '@/ui/badge'

const ROLE_ICONS = { owner: Crown, admin: Shield, manager: UserCog, cashier: BadgeDollarSign }

const BADGE = {
  owner: 'bg-ink text-white',
  admin: '',
  cashier: '',
  other: 'border border-line-strong bg-transparent',
}

/** The signed-in person's role in the open store. */
export function OwnRoleBadge() {
  const { user, getUserRoleInStore } = useAuth()
  const { storeId } = useCurrentStore()
  const role = storeId ? getUserRoleInStore(storeId) : user?.role
  return role ? <RoleBadge role={role} /> : null
}

/**
 * Takes the role as a plain string, so one that the tables don't list still gets a badge, with the
 * User icon and the "other" look. A manager has an icon of its own but no entry in BADGE, so it
 * takes that outlined look too.
 */
function RoleBadge({ role }: { role: string }) {
  const label = useRoleLabel(role)
  const Icon = Object.entries(ROLE_ICONS).find(([name]) => name === role)?.[1] ?? User
  // `??` and not `||`: the empty class of admin and cashier is a valid result and must not fall
  // through to "other".
  const look = Object.entries(BADGE).find(([name]) => name === role)?.[1] ?? BADGE.other
  return (
    <Badge icon={<Icon aria-hidden="true" />} className={look}>
      <span className="truncate">{label}</span>
    </Badge>
  )
}

/** Who is signed in. It opens their menu. */
export function UserButton(props: ComponentProps<'button'>) {
  const { user } = useAuth()
  if (!user) return null
  const { avatar, name, email } = user
  return (
    <button
      {...props}
      type="button"
      aria-label={`Account of ${name || email}`}
      className="focus-ring tap flex items-center gap-2.5 rounded-lg px-1.5 py-1 text-left transition-colors hover:bg-ink/4 data-[state=open]:bg-ink/6"
    >
      <UserAvatar {...{ avatar, name, email }} />
      <span className="hidden flex-col items-start gap-0.5 sm:flex">
        <span className="max-w-[9rem] truncate font-medium text-ink text-sm leading-[1rem] lg:max-xl:max-w-[6rem]">
          {name || email}
        </span>
        <OwnRoleBadge />
      </span>
    </button>
  )
}
