import type { ReactNode } from 'react'
import { useLocation } from 'react-router'
import { AppErrorBoundary } from '@/shared/navigation/app-error-boundary'
import { StorefrontFooter } from './storefront-footer'
import { StorefrontHeader } from './storefront-header'
import { useScrollToTop } from './use-scroll-to-top'

/** Around every page that isn't `bare`; the router renders it. A page sets its own width with `PAGE_WIDTH`. */
export function StorefrontLayout({ children }: { children: ReactNode }) {
  const { pathname } = useLocation()
  useScrollToTop()
  return (
    <div className="bg-surface">
      <StorefrontHeader />
      <main className="min-h-[80dvh]">
        <AppErrorBoundary resetKey={pathname} homePath="/">
          {children}
        </AppErrorBoundary>
      </main>
      <StorefrontFooter />
    </div>
  )
}
