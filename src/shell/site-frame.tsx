import { Navigate, useLocation } from 'react-router'
import { useBranding } from '@/foundation/deployment/use-branding'
import { MarketingLayout } from '@/site/frame/marketing-layout'
import { isMarketingPath } from '@/site/frame/route-meta'

/** The public site's frame. On an agency's host only the legal pages are shown: the rest is not its brand. */
export default function SiteFrame() {
  const { pathname } = useLocation()
  const { isAgency, ready } = useBranding()
  if (ready && isAgency && isMarketingPath(pathname)) return <Navigate replace to="/login" />
  return <MarketingLayout />
}
