import { createContext, use } from 'react'
import { type AgencyBranding, NON_AGENCY_BRANDING, PRODUCT_NAME } from '@/foundation/deployment/branding'
import { DEFAULT_KEY_PREFIX } from '@/foundation/deployment/default-key-prefix'

export interface BrandingState {
  branding: AgencyBranding
  isAgency: boolean
  /** The host has been looked up. */
  ready: boolean
}

export const BrandingContext = createContext<BrandingState>({
  branding: NON_AGENCY_BRANDING,
  isAgency: false,
  ready: false,
})

export function useBranding(): BrandingState {
  return use(BrandingContext)
}

/** What replaces the logo on the host of an agency that has none; null where there is a logo. */
export function useNameForLogo(): string | null {
  const { branding } = useBranding()
  const name = usePlatformDisplayName()
  return name === PRODUCT_NAME || branding.logo_url ? null : name
}

/** The platform's name in texts: on an agency's host the agency's. */
export function usePlatformDisplayName(): string {
  const { branding, isAgency } = useBranding()
  if (!isAgency || branding.hide_mv_credit === false) return PRODUCT_NAME
  return branding.brand_name || 'your platform'
}

/** The first part of every API key: on an agency's host the agency's. */
export function useKeyPrefix(): string {
  return useBranding().branding.key_prefix || DEFAULT_KEY_PREFIX
}
