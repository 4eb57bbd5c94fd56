/*
 * Picks the name and logo that stand for the merchant's side on the consent card. The sources are
 * tried in turn, and the first one with something to show wins; the product's own mark is the last
 * resort.
 */
import { useQuery } from '@tanstack/react-query'
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { useBranding } from '@/foundation/deployment/use-branding'
import { useCurrentStore } from '@/foundation/store/use-store'
import { AppLogo } from '@/shared/connect/app-logo'
import { agencyMarkQuery } from './consent-service'

function usePlatformMark(): { name: string; logo?: string | null } {
  const { branding } = useBranding()
  const { store } = useCurrentStore()
  // Asked only for a store that belongs to an agency. Until the answer is there, the choice falls
  // through to the product.
  const agency = useQuery({ ...agencyMarkQuery(store?.id ?? ''), enabled: Boolean(store?.agency_id) }).data
  if (branding.is_agency && (branding.brand_name || branding.logo_url))
    return { name: branding.brand_name || 'Your platform', logo: branding.logo_url }
  // A store's name alone isn't enough here: without a logo, its agency or the product is shown
  // instead.
  if (store?.logo_url) return { name: store.store_name || PRODUCT_NAME, logo: store.logo_url }
  if (agency?.name || agency?.logo) return { name: agency.name || 'Your platform', logo: agency.logo }
  return { name: PRODUCT_NAME, logo: '/branding/mv-icon-blue.png' }
}

/** The merchant's side of the connection: the host's agency, the store, its agency or the product. */
export function PlatformMark() {
  const { name, logo } = usePlatformMark()
  return (
    <AppLogo
      url={logo}
      alt={name}
      className="size-14 rounded-xl bg-surface p-1.5"
      fallback={
        <span className="line-clamp-2 text-center font-semibold text-ink text-xs leading-tight [overflow-wrap:anywhere]">
          {name}
        </span>
      }
    />
  )
}
