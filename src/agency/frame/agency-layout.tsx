import { Briefcase } from 'lucide-react'
import { useLocation } from 'react-router'
import { useRouteDocumentTitle } from '@/foundation/deployment/use-document-title'
import { agencyDisplayName } from '@/services/agencies/agency-service'
import { ConsoleFrame } from '@/shared/navigation/console-frame'
import { isWithin } from '@/shared/navigation/nav-path'
import { Sidebar, SidebarLink } from '@/shared/navigation/sidebar'
import { useAgency } from '../use-agency'
import { AGENCY_NAV_ITEMS } from './navigation'

export function AgencyLayout() {
  const { pathname } = useLocation()
  const name = agencyDisplayName(useAgency().agency)
  useRouteDocumentTitle('/agency', name, 'Overview')
  const isActive = (to: string) =>
    to === '/agency' ? /^\/agency\/?$/.test(pathname) : isWithin(pathname, to)
  return (
    <ConsoleFrame
      home="/agency"
      errorSource="react:render:agency"
      title="Agency"
      pageClassName="mx-auto w-full max-w-6xl"
      // On large screens the menu's head says it.
      heading={<span className="truncate font-semibold text-ink lg:hidden">{name}</span>}
      sidebar={(onExpandedChange) => (
        <Sidebar
          onExpandedChange={onExpandedChange}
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
        >
          {(menu) =>
            AGENCY_NAV_ITEMS.map((item) => (
              <SidebarLink key={item.to} item={item} active={isActive(item.to)} {...menu} />
            ))
          }
        </Sidebar>
      )}
    />
  )
}
