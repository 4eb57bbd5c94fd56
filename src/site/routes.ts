import type { ComponentType } from 'react'
import type { SITE_PATHS } from './paths'

/** The pages inside `MarketingLayout`, by path. The shell loads this file first, so it imports them only on demand. */
export const SITE_ROUTES: Record<(typeof SITE_PATHS)[number], () => Promise<{ default: ComponentType }>> = {
  '/': () => import('./home/landing-home-page'),
  '/features': () => import('./features/features-page'),
  '/marketplaces': () => import('./marketplaces/marketplaces-page'),
  '/wholesale': () => import('./wholesale/wholesale-page'),
  '/agencies': () => import('./agencies/agencies-page'),
  '/quarro': () => import('./quarro/quarro-page'),
  '/integrations': () => import('./integrations/integrations-landing-page'),
  '/faq': () => import('./faq/faq-page'),
  '/support': () => import('./support/support-page'),
  '/downloads': () => import('./downloads/downloads-page'),
  '/contact': () => import('./contact/contact-page'),
  '/privacy': () => import('./legal/privacy-policy-page'),
  '/terms': () => import('./legal/terms-of-service-page'),
  '/refunds': () => import('./legal/refund-policy-page'),
}
