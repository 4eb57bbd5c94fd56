/*
 * Frames the portal's pages with a skip link, the sidebar and the header, and shows the matched
 * route in the outlet. The sidebar's width state lives here because three parts depend on it: the
 * sidebar itself, the header's left edge and the margin of the main column.
 */
import { Suspense, useRef, useState } from 'react'
import { Outlet } from 'react-router'
import { getDeveloperPortalBase } from '@/foundation/deployment/developer-portal'
import { useRouteDocumentTitle } from '@/foundation/deployment/use-document-title'
import { cn } from '@/ui/cn'
import { PageSkeleton } from '@/ui/page-skeleton'
import { SkipLink } from '@/ui/skip-link'
import { DeveloperHeader } from './developer-header'
import { DeveloperSidebar } from './developer-sidebar'

export default function DeveloperPortalLayout() {
  const [sidebarExpanded, setSidebarExpanded] = useState(true)
  // The skip link's target. The tabIndex of -1 on main lets a script focus it without adding it to
  // the tab order.
  const page = useRef<HTMLElement>(null)
  useRouteDocumentTitle(getDeveloperPortalBase(), 'Developers', 'My Applications')
  return (
    <div className="min-h-dvh bg-canvas">
      <SkipLink to={page} />
      <DeveloperSidebar isExpanded={sidebarExpanded} onExpandedChange={setSidebarExpanded} />
      <DeveloperHeader isSidebarExpanded={sidebarExpanded} />
      <main
        ref={page}
        tabIndex={-1}
        className={cn(
          'pt-16 outline-none transition-[margin] duration-300',
          sidebarExpanded ? 'lg:ml-64' : 'lg:ml-20',
        )}
      >
        <div className="p-4 sm:p-6">
          <Suspense fallback={<PageSkeleton />}>
            <Outlet />
          </Suspense>
        </div>
      </main>
    </div>
  )
}
