/*
 * Draws the portal's fixed top bar with the account menu. It keeps no state of its own: the layout
 * tells it whether the sidebar is wide.
 */
import { AppWindow, Code } from 'lucide-react'
import { Link } from 'react-router'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { AccountMenu } from '@/shared/navigation/account-menu'
import { cn } from '@/ui/cn'
import { MenuItem } from '@/ui/menu'

/**
 * On large screens the bar starts where the sidebar ends, so left-64 and left-20 must match the
 * sidebar's w-64 and w-20. Below that it spans the full width, and pl-12 keeps the icon clear of
 * the fixed menu button.
 */
export function DeveloperHeader({ isSidebarExpanded }: { isSidebarExpanded: boolean }) {
  return (
    <header
      className={cn(
        'fixed inset-x-0 top-0 z-20 flex h-16 items-center gap-2.5 border-line border-b bg-surface pr-4 pl-12 transition-[left] duration-300 lg:px-6',
        isSidebarExpanded ? 'lg:left-64' : 'lg:left-20',
      )}
    >
      <Code aria-hidden="true" className="size-7 rounded-md bg-brand-600 p-1.5 text-white" />
      <p className="mr-auto font-semibold text-ink">Developer Portal</p>
      <AccountMenu surface="developers" standing="Developer" signInPath={developerPortalPath('login')}>
        <MenuItem asChild>
          <Link to={developerPortalPath('apps')}>
            <AppWindow aria-hidden="true" />
            My Applications
          </Link>
        </MenuItem>
      </AccountMenu>
    </header>
  )
}
