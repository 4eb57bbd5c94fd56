import { type ReactNode, useEffect, useState } from 'react'
import {
  type AgencyBranding,
  applyAgencyAppearance,
  NON_AGENCY_BRANDING,
  resolveBranding,
  setFavicon,
} from '@/foundation/deployment/branding'
import { BrandingContext, type BrandingState } from '@/foundation/deployment/use-branding'
import { isPageTitleActive } from '@/foundation/deployment/use-document-title'
import { readLocal, removeLocal, writeLocal } from '@/foundation/runtime/local-storage'

declare global {
  /** Written into the pages of an agency's host by the server that serves them. */
  var merovantBranding: AgencyBranding | undefined
}

/** The host's branding as it was sent or last seen, so that an agency's page doesn't flash the default colours. */
function firstState(): BrandingState {
  const sentBranding = globalThis.merovantBranding
  if (sentBranding) return { branding: sentBranding, isAgency: true, ready: true }
  try {
    const branding: AgencyBranding = JSON.parse(readLocal('branding') ?? 'null') ?? NON_AGENCY_BRANDING
    return { branding, isAgency: branding.is_agency, ready: false }
  } catch {
    return { branding: NON_AGENCY_BRANDING, isAgency: false, ready: false }
  }
}

/** Resolves the host's agency and applies its name, icon and theme. */
export function BrandingProvider({ children }: { children: ReactNode }) {
  const [state, setState] = useState(firstState)

  useEffect(() => {
    let mounted = true
    applyAgencyAppearance(firstState().branding.appearance)
    const resolved = globalThis.merovantBranding ?? resolveBranding(window.location.hostname)
    Promise.resolve(resolved).then((branding) => {
      if (!mounted) return
      const isAgency = branding.is_agency
      setState({ branding, isAgency, ready: true })
      if (!isAgency) return removeLocal('branding')
      writeLocal('branding', JSON.stringify(branding))
      if (branding.brand_name && !isPageTitleActive()) document.title = branding.brand_name
      if (branding.favicon_url) setFavicon(branding.favicon_url)
      applyAgencyAppearance(branding.appearance)
      if (branding.logo_url) {
        // The name stands in for a logo that doesn't load.
        const logo = new Image()
        logo.onerror = () => {
          const withoutLogo = { ...branding, logo_url: undefined }
          writeLocal('branding', JSON.stringify(withoutLogo))
          if (mounted) setState({ branding: withoutLogo, isAgency, ready: true })
        }
        logo.src = branding.logo_url
      }
    })
    return () => {
      mounted = false
    }
  }, [])

  return <BrandingContext value={state}>{children}</BrandingContext>
}
