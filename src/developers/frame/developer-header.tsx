import { AppWindow, ChevronDown, Code, LogOut, User } from 'lucide-react'
import { useNavigate } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { cn } from '@/ui/cn'
import { Menu, MenuItem, MenuSeparator } from '@/ui/menu'

export function DeveloperHeader({ isSidebarExpanded }: { isSidebarExpanded: boolean }) {
  const { user, logout } = useAuth()
  const navigate = useNavigate()
  const name = user?.name || user?.email
  async function signOut() {
    await logout()
    navigate(developerPortalPath('login'), { replace: true })
  }
  return (
    <header
      className={cn(
        'fixed inset-x-0 top-0 z-20 flex h-16 items-center gap-2.5 border-line border-b bg-surface pr-4 pl-12 transition-[left] duration-300 lg:px-6',
        isSidebarExpanded ? 'lg:left-64' : 'lg:left-20',
      )}
    >
      <Code aria-hidden="true" className="size-7 rounded-md bg-brand-600 p-1.5 text-white" />
      <p className="mr-auto font-semibold text-ink">Developer Portal</p>
      <Menu
        className="w-64"
        trigger={
          <button
            type="button"
            aria-label={`Account of ${name}`}
            className="group focus-ring tap flex items-center gap-2.5 rounded-lg p-1.5 text-left hover:bg-canvas"
          >
            <User aria-hidden="true" className="size-8 rounded-full bg-brand-600 p-2 text-white" />
            <span className="hidden max-w-48 sm:block">
              <span className="block truncate font-medium text-ink text-sm">{name}</span>
              <span className="block text-ink-faint text-xs">Developer</span>
            </span>
            <ChevronDown
              aria-hidden="true"
              className="size-4 text-ink-faint transition-transform group-aria-expanded:rotate-180"
            />
          </button>
        }
      >
        <div className="px-2.5 py-2">
          <p className="truncate font-medium text-ink text-sm">{user?.name || 'Developer'}</p>
          <p className="truncate text-ink-faint text-xs">{user?.email}</p>
        </div>
        <MenuItem onSelect={() => navigate(developerPortalPath('apps'))}>
          <AppWindow /> My Applications
        </MenuItem>
        <MenuSeparator />
        <MenuItem tone="danger" onSelect={signOut}>
          <LogOut /> Sign out
        </MenuItem>
      </Menu>
    </header>
  )
}
