import { useState } from 'react'
import { Outlet, useLocation } from 'react-router'
import { useRouteDocumentTitle } from '@/foundation/deployment/use-document-title'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { cn } from '@/ui/cn'
import { OperatorHeader } from './operator-header'
import { OperatorSidebar } from './operator-sidebar'

export function OperatorLayout() {
  const { pathname } = useLocation()
  const [isSidebarExpanded, setIsSidebarExpanded] = useState(true)
  useRouteDocumentTitle('/super', 'Super Admin', 'Overview')
  return (
    <>
      <OperatorSidebar onExpandedChange={setIsSidebarExpanded} />
      <OperatorHeader isSidebarExpanded={isSidebarExpanded} />
      <main
        className={cn(
          'flex h-dvh flex-col pt-[calc(4rem+var(--safe-top))] transition-[padding] duration-300 motion-reduce:transition-none',
          isSidebarExpanded ? 'lg:pl-[16rem]' : 'lg:pl-[5rem]',
        )}
      >
        {/* Keyed, so that each page begins at its top. */}
        <div
          key={pathname}
          // biome-ignore lint/a11y/noNoninteractiveTabindex: a page without controls has to scroll by keyboard too
          tabIndex={0}
          className="main-content focus-ring-inside relative min-h-0 flex-1 overflow-y-auto p-4 sm:p-6"
        >
          <AppErrorBoundary resetKey={pathname} source="react:render:super-admin" homePath="/super">
            <Outlet />
          </AppErrorBoundary>
        </div>
      </main>
    </>
  )
}
