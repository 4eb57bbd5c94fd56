/** The public site's pages. Every first screen of the product loads this list, so it holds no more than the paths. */
export const SITE_PATHS = [
  '/',
  '/features',
  '/marketplaces',
  '/wholesale',
  '/agencies',
  '/quarro',
  '/integrations',
  '/faq',
  '/support',
  '/downloads',
  '/contact',
  '/privacy',
  '/terms',
  '/refunds',
] as const

/** Of the public site for visitors, and of the back office for who is signed in. */
export const SHARED_PATH = '/integrations'
