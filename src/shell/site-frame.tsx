import { Suspense } from 'react'
import { Link, Navigate, Outlet, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { useBranding, usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { useDocumentTitle } from '@/foundation/deployment/use-document-title'
import { AuthBrand } from '@/shared/sign-in/auth-brand'
import { MarketingLayout } from '@/site/frame/marketing-layout'
import { isMarketingPath, metaOf, pagePath } from '@/site/frame/route-meta'

/** The sign-in form would tell a merchant who is signed in that they aren't. */
const useWayIn = () => (useAuth().user ? '/dashboard-redirect' : '/login')

/** The legal pages on an agency's host: under its logo or name, without the platform's menu. */
function AgencyLegalFrame() {
  const [page] = metaOf(pagePath(useLocation().pathname)).title.split(' — ')
  useDocumentTitle(`${page} · ${usePlatformDisplayName()}`)
  const wayIn = useWayIn()
  return (
    <div className="mv-v2">
      <header className="border-line border-b px-6 py-4">
        <Link to={wayIn} className="focus-ring block w-fit rounded-lg">
          <AuthBrand variant="combined" className="h-10" />
        </Link>
      </header>
      <main>
        <Suspense fallback={<div className="min-h-screen" />}>
          <Outlet />
        </Suspense>
      </main>
    </div>
  )
}

/** The public site's frame. On an agency's host only the legal pages are shown: the rest is not its brand. */
export default function SiteFrame() {
  const { pathname } = useLocation()
  const { isAgency, ready } = useBranding()
  const isMarketing = isMarketingPath(pathname)
  const wayIn = useWayIn()
  if (ready && isAgency && isMarketing) return <Navigate replace to={wayIn} />
  if (isAgency) return <AgencyLegalFrame />
  // Not the platform's frame first, and then the agency's.
  return ready || isMarketing ? <MarketingLayout /> : null
}
