/*
 * Looks up the branding of the page's host once after mounting and shares it through a context.
 * Until the answer arrives, components below get the non-agency branding with `ready` false. For
 * an agency, the title, icon and theme are then set on the document itself, outside React.
 */
import { type ReactNode, useEffect, useState } from 'react'
import {
  applyAgencyAppearance,
  NON_AGENCY_BRANDING,
  resolveBranding,
  setFavicon,
} from '@/foundation/branding'
import { BrandingContext, type BrandingState } from '@/foundation/use-branding'
import { isPageTitleActive } from '@/foundation/use-document-title'

const UNKNOWN: BrandingState = { branding: NON_AGENCY_BRANDING, isAgency: false, ready: false }

/** Finds out whose host this is and gives the page the agency's name, icon and look. */
export function BrandingProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(UNKNOWN)

  useEffect(() => {
    let mounted = true
    resolveBranding(window.location.hostname).then((branding) => {
      if (!mounted) return
      const isAgency = branding.is_agency
      setState({ branding, isAgency, ready: true })
      if (!isAgency) return
      // The lookup may answer after a page has set its own title, which then stays.
      if (branding.brand_name && !isPageTitleActive()) document.title = branding.brand_name
      if (branding.favicon_url) setFavicon(branding.favicon_url)
      applyAgencyAppearance(branding.appearance)
    })
    return () => {
      mounted = false
    }
  }, [])

  return <BrandingContext value={state}>{children}</BrandingContext>
}
