import type { ComponentType } from 'react'

/** The pages inside `MarketingLayout`, by path. The shell loads this file first, so it imports them only on demand. */
export const SITE_ROUTES: Record<string, () => Promise<{ default: ComponentType }>> = {
  '/': () => import('./home/landing-home-page'),
  '/features': () => import('./features/features-page'),
}
