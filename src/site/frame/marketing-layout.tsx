/*
 * Frames the public pages with a header, a footer and a skip link, and renders the matched page
 * between them. On each change of page it rewrites the head and returns to the top.
 */
import { Suspense, useEffect, useRef } from 'react'
import { Outlet, useLocation } from 'react-router'
import { SkipLink } from '@/ui/skip-link'
import '../kit/site.css'
import { applyRouteMeta } from './apply-route-meta'
import { applyStructuredData } from './apply-structured-data'
import './frame.css'
import { MarketingFooter } from './marketing-footer'
import { MarketingHeader } from './marketing-header'
import { pagePath } from './route-meta'
import { useLandingFonts } from './use-landing-fonts'
import { useSiteAnalytics } from './use-site-analytics'

/** Stays mounted around the public pages, and writes each one's metadata. */
export function MarketingLayout() {
  const main = useRef<HTMLElement>(null)
  // Spellings such as '/FAQ/' and '/faq' reduce to one path, so moving between them, or changing
  // only the query, doesn't rerun the effect below.
  const path = pagePath(useLocation().pathname)
  useSiteAnalytics()
  useLandingFonts()
  useEffect(() => {
    applyRouteMeta(path)
    applyStructuredData(path)
    // Instant overrides any smooth scrolling set in the styles.
    window.scrollTo({ top: 0, behavior: 'instant' })
  }, [path])
  return (
    <div className="mv-v2">
      <SkipLink to={main} />
      <MarketingHeader />
      <main ref={main} tabIndex={-1} className="overflow-x-clip outline-none">
        <Suspense fallback={<div className="min-h-screen" />}>
          <Outlet />
        </Suspense>
      </main>
      <MarketingFooter />
    </div>
  )
}
