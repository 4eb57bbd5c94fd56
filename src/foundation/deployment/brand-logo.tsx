/*
 * Renders a logo image, choosing between the bundled pictures by variant and tone and the agency's
 * own from the branding context. An agency has one logo, so variant and tone have no effect once
 * it is used.
 */
import { useBranding } from '@/foundation/deployment/use-branding'
import { cn } from '@/ui/cn'

type LogoVariant = 'long' | 'combined' | 'icon' | 'mv-admin'
type LogoTone = 'blue' | 'white'

export const BRAND_LOGO_IMAGES: Record<LogoVariant, Record<LogoTone, string>> = {
  long: { blue: '/branding/mv-long-blue.png', white: '/branding/mv-long-white.png' },
  combined: { blue: '/branding/mv-bag-blue.png', white: '/branding/mv-bag-white.png' },
  icon: { blue: '/branding/mv-icon-blue.png', white: '/branding/mv-icon-white.png' },
  'mv-admin': { blue: '/branding/mv-admin-blue.png', white: '/branding/mv-admin-white.png' },
}

export const BRAND_LOGO_ALTS: Record<LogoVariant, string> = {
  long: 'Merovant',
  combined: 'Merovant',
  icon: 'Merovant',
  'mv-admin': 'MV Admin',
}

/**
 * `alt` replaces either name, even when it is empty, as for a logo beside its written name.
 */
export interface BrandLogoProps {
  variant?: LogoVariant
  tone?: LogoTone
  className?: string
  alt?: string
}

/** The product's logo, or on an agency's host the agency's. */
export function BrandLogo({ variant = 'long', tone = 'blue', className, alt }: BrandLogoProps) {
  const { branding, isAgency } = useBranding()
  // Picture and name fall back separately: an agency without a logo gets the product's picture
  // with the agency's name as its text.
  return (
    <img
      src={(isAgency && branding.logo_url) || BRAND_LOGO_IMAGES[variant][tone]}
      alt={alt ?? ((isAgency && branding.brand_name) || BRAND_LOGO_ALTS[variant])}
      draggable={false}
      className={cn('select-none', className)}
    />
  )
}
