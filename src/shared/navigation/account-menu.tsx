import { ChevronDown, LogOut } from 'lucide-react'
import type { ReactNode } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'
import { mayLeave } from '@/ui/use-leave-guard'

export interface AccountMenuProps {
  /** What the person is in this console. */
  title: string
  /** Its own pages for the person: menu items. */
  children: ReactNode
  /** For a console that has more to do than to end the session. */
  signOut?: () => Promise<void>
}

/** The signed-in person's menu in a console: who they are, their own pages and signing out. */
export function AccountMenu({ title, children, signOut }: AccountMenuProps) {
  const { user, logout } = useAuth()
  if (!user) return null
  const { avatar, name, email } = user

  return (
    <Menu
      className="w-64"
      trigger={
        <button
          type="button"
          aria-label={`Account of ${name || email}`}
          className="focus-ring tap group flex shrink-0 items-center gap-2.5 rounded-lg px-1.5 py-1 text-left transition-colors hover:bg-ink/4"
        >
          <UserAvatar {...{ avatar, name, email }} />
          <span className="hidden flex-col sm:flex">
            <span className="max-w-48 truncate font-medium text-ink text-sm">{name || email}</span>
            <span className="text-ink-faint text-xs">{title}</span>
          </span>
          <ChevronDown
            aria-hidden="true"
            className="size-4 text-ink-faint transition-transform group-data-[state=open]:rotate-180"
          />
        </button>
      }
    >
      <div className="px-2 py-2">
        <p className="truncate font-semibold text-ink">{name || title}</p>
        <p className="truncate text-ink-soft text-xs">{email}</p>
      </div>
      <MenuSeparator />
      {children}
      <MenuItem tone="danger" onSelect={() => mayLeave() && void (signOut ?? logout)()}>
        <LogOut aria-hidden="true" />
        Sign out
      </MenuItem>
    </Menu>
  )
}
