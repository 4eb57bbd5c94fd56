import { Briefcase, Lock } from 'lucide-react'
import { useState } from 'react'
import { Outlet, useLocation } from 'react-router'
import { agencyDisplayName } from '@/foundation/auth/user-agencies'
import { useRouteDocumentTitle } from '@/foundation/deployment/use-document-title'
import { AccountMenu } from '@/shared/navigation/account-menu'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { isWithin } from '@/shared/navigation/nav-path'
import { Sidebar, SidebarLink } from '@/shared/navigation/sidebar'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { sectionLabels } from '../team/team-roles'
import { useAgency, useMayRead } from '../use-agency'
import { AGENCY_NAV_ITEMS } from './navigation'

function ClosedSection({ name }: { name: string }) {
  return (
    <>
      <h1 className="sr-only">{name}</h1>
      <EmptyState
        icon={<Lock />}
        title={`Your access does not include the ${name} section`}
        description="Ask an owner of the agency."
      />
    </>
  )
}

export function AgencyLayout() {
  const { pathname } = useLocation()
  const name = agencyDisplayName(useAgency().agency)
  const [isSidebarExpanded, setIsSidebarExpanded] = useState(true)
  useRouteDocumentTitle('/agency', name, 'Overview')
  const isActive = (to: string) =>
    to === '/agency' ? /^\/agency\/?$/.test(pathname) : isWithin(pathname, to)
  const mayRead = useMayRead()
  const section = AGENCY_NAV_ITEMS.find((item) => item.section && isActive(item.to))?.section
  const closed = section && !mayRead(section) && sectionLabels([section])
  return (
    <>
      <Sidebar
        onExpandedChange={setIsSidebarExpanded}
        head={(wide) => (
          <div className="flex min-w-0 items-center gap-3 text-white">
            <Briefcase aria-hidden="true" className="size-5 shrink-0" />
            {wide && (
              <div className="min-w-0">
                <p className="truncate font-semibold leading-5">{name}</p>
                <p className="text-xs">Agency portal</p>
              </div>
            )}
          </div>
        )}
        foot={
          <div className="border-line-soft border-t p-3">
            <AccountMenu
              surface="agency"
              standing={name}
              signInPath="/login?redirect=/agency"
              className="w-full"
            />
          </div>
        }
      >
        {(menu) =>
          AGENCY_NAV_ITEMS.map((item) => (
            <SidebarLink key={item.to} item={item} active={isActive(item.to)} {...menu} />
          ))
        }
      </Sidebar>
      <main
        className={cn(
          'flex h-dvh flex-col pt-[var(--safe-top)] transition-[padding] duration-300 motion-reduce:transition-none',
          isSidebarExpanded ? 'lg:pl-[16rem]' : 'lg:pl-[5rem]',
        )}
      >
        <p className="shrink-0 truncate border-line border-b bg-surface pr-4 pl-[4rem] font-semibold text-ink leading-[4rem] lg:hidden">
          {name}
        </p>
        {/* Keyed, so that each page begins at its top. */}
        <div
          key={pathname}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a page without controls has to scroll by keyboard too
          tabIndex={0}
          className="main-content focus-ring-inside relative min-h-0 flex-1 overflow-y-auto p-4 sm:p-6 lg:py-8"
        >
          <div className="mx-auto w-full max-w-6xl">
            <AppErrorBoundary resetKey={pathname} source="react:render:agency" homePath="/agency">
              {closed ? <ClosedSection name={closed} /> : <Outlet />}
            </AppErrorBoundary>
          </div>
        </div>
      </main>
    </>
  )
}
