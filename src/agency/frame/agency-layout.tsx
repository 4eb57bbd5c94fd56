/*
 * Frames the agency console with its sidebar, heading and document title, and decides what the
 * current section shows to this member. The path picks the active menu item, and that item's
 * section is checked against the member's rights. A section they may not read gives a locked
 * message, and one they may read but not change gets a notice above the page.
 */
import { Briefcase, Lock } from 'lucide-react'
import { Outlet, useLocation } from 'react-router'
import { agencyDisplayName } from '@/foundation/auth/user-agencies'
import { useRouteDocumentTitle } from '@/foundation/deployment/use-document-title'
import { ConsoleFrame } from '@/shared/navigation/console-frame'
import { isWithin } from '@/shared/navigation/nav-path'
import { Sidebar, SidebarLink } from '@/shared/navigation/sidebar'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { sectionLabels } from '../team/team-roles'
import { useAgency, useIsManager, useMayRead } from '../use-agency'
import { AGENCY_NAV_ITEMS } from './navigation'

/**
 * The heading is for screen readers, as the empty state already shows the section's name in its
 * title.
 */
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

/** Said before they fill in a form that would be refused. */
function ReadOnlySection() {
  return (
    <>
      <Notice className="mb-5">You can look at everything here. Only an owner or admin can change it.</Notice>
      <Outlet />
    </>
  )
}

export function AgencyLayout() {
  const { pathname } = useLocation()
  const name = agencyDisplayName(useAgency().agency)
  useRouteDocumentTitle('/agency', name, 'Overview')
  // Every console page lies below `/agency`, so the overview link has to match exactly, with or
  // without a closing slash. At `/agency/emails` it stays inactive, while other links are also
  // active for paths below them.
  const isActive = (to: string) =>
    to === '/agency' ? /^\/agency\/?$/.test(pathname) : isWithin(pathname, to)
  const mayRead = useMayRead()
  const isReader = !useIsManager()
  // Undefined when the active item has no section or no item matches; neither the locked message
  // nor the notice then applies.
  const section = AGENCY_NAV_ITEMS.find((item) => item.section && isActive(item.to))?.section
  // Holds the section's label when reading is denied and a falsy value otherwise, so it serves
  // both as the test and as the name to show.
  const closed = section && !mayRead(section) && sectionLabels([section])
  // The locked message takes precedence, so a closed section never shows the read-only notice as
  // well. The support section is exempt from that notice, and managers do not get it.
  return (
    <ConsoleFrame
      home="/agency"
      errorSource="react:render:agency"
      surface="agency"
      standing="Agency"
      signInPath="/login?redirect=/agency"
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
    >
      {closed ? (
        <ClosedSection name={closed} />
      ) : (
        section && section !== 'support' && isReader && <ReadOnlySection />
      )}
    </ConsoleFrame>
  )
}
