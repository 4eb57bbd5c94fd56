// The server reads this file too, for the sitemap and llms.txt: it imports nothing.

export interface RouteMeta {
  /**
   * Also written to the Open Graph and Twitter title tags, so it should make sense outside the
   * browser tab.
   */
  title: string
  description: string
}

/**
 * Serves twice, as the entry for '/' and as the fallback for a path that has no entry. It stands
 * apart from the list so that the fallback is always defined and needs no lookup.
 */
const HOME: RouteMeta = {
  title: 'Merovant — Edge-native unified commerce infrastructure for stores, marketplaces & wholesale',
  description:
    'Merovant is the engine behind your store, at the counter and online. One catalog, one stock count and one ledger run a single shop, a multi-seller marketplace or a wholesale business.',
}

/** The one list of public pages, in the sitemap's order. */
export const LANDING_ROUTE_META: Record<string, RouteMeta> = {
  '/': HOME,
  '/support': {
    title: 'Support — Merovant',
    description:
      'How support works, what it can do for your store and how your data is handled, including how to restore a deleted record within 90 days.',
  },
  '/features': {
    title: 'Features — Merovant',
    description:
      'What it takes to run, grow and understand a store: catalog, point of sale, online orders, customers, accounting and analytics, in one system.',
  },
  '/marketplaces': {
    title: 'Launch a Marketplace You Own — Merovant',
    description:
      'Run a multi-seller marketplace with one checkout and every seller’s share worked out, on infrastructure dedicated to you.',
  },
  '/wholesale': {
    title: 'Sell Wholesale on Merovant — Take Orders on Terms',
    description:
      'Quote each buyer their own price, take their orders and invoice on terms, with the stock and the books of the store you already run.',
  },
  '/agencies': {
    title: 'Run Your Own Commerce Platform on Merovant — White-Label for Agencies',
    description:
      'Give your clients a complete commerce platform under your own brand and domain. Apply to become an agency partner.',
  },
  '/quarro': {
    title: 'Quarro — Generate a Storefront, No Code — Merovant',
    description:
      'Describe a storefront in your own words and have it generated, already wired to your catalog, checkout and payments.',
  },
  '/integrations': {
    title: 'Integrations — Merovant',
    description:
      'Connect Stripe, PayPal, Shopify, Google and Meta, Klaviyo, Twilio, Resend, Shippo and Avalara, while Merovant stays your single source of truth.',
  },
  '/downloads': {
    title: 'Download the Apps — Merovant',
    description:
      'Where the Merovant apps for Windows, macOS, Android and Linux stand, and what they add: receipt printing, the cash drawer and camera scanning.',
  },
  '/faq': {
    title: 'FAQ — Merovant',
    description:
      'Answers about getting started, selling in person and online, payments, marketplaces, wholesale, integrations and your data.',
  },
  '/contact': {
    title: 'Contact — Merovant',
    description:
      'Reach the right people for sales, enterprise deployments, partnerships and support, or send us a message.',
  },
  '/privacy': {
    title: 'Privacy Policy — Merovant',
    description:
      'Which personal data Merovant processes, why, how long it is kept and which rights you have over it.',
  },
  '/terms': {
    title: 'Terms of Service — Merovant',
    description:
      'The terms for using Merovant: your account, your data, acceptable use and the responsibilities of each side.',
  },
  '/refunds': {
    title: 'Refund Policy — Merovant',
    description:
      'When a payment to Merovant can be refunded, how to ask for a refund and what happens after you do.',
  },
}

/**
 * The lookup is exact, so pass a path that has been through pagePath: '/FAQ' would miss its entry
 * and get the home page's text. An unknown path gets that text too, never undefined, which lets
 * callers destructure the result directly.
 */
export const metaOf = (path: string): RouteMeta => LANDING_ROUTE_META[path] ?? HOME

/**
 * Subtracted from the public pages below, so these stay visible on an agency's host. A new public
 * page counts as marketing unless its path is added here.
 */
const LEGAL_PATHS = new Set(['/privacy', '/terms', '/refunds'])

/** The pages that an agency's host doesn't show. */
const MARKETING_PATHS = new Set(Object.keys(LANDING_ROUTE_META).filter((path) => !LEGAL_PATHS.has(path)))

/** The router decodes a path and ignores case and trailing slashes, so whatever looks a page up must too. */
export function pagePath(pathname: string): string {
  // Decodes only the escapes from %00 to %7F, in one pass: '/%46AQ' becomes '/FAQ', since hex 46
  // is 70, the code of F. Higher bytes and malformed escapes stay as written, whereas
  // decodeURIComponent would throw on a malformed one. A decoded percent sign isn't decoded again,
  // so '%2541' ends as '%41'.
  const decoded = pathname.replace(/%([0-7][0-9a-f])/gi, (_, hex: string) =>
    String.fromCharCode(Number.parseInt(hex, 16)),
  )
  // Lowercasing follows the decoding so that letters that were escaped are covered too: '/FAQ//'
  // becomes '/faq'. The lookbehind lets a match start only at the first slash of a run, which
  // spares the engine a retry from each later slash. The root loses its only slash, and the
  // fallback puts it back.
  return decoded.toLowerCase().replace(/(?<!\/)\/+$/, '') || '/'
}

/**
 * Normalizes the path itself, so a raw pathname from the address bar or a request can be passed
 * in. Legal pages and unknown paths both give false.
 */
export const isMarketingPath = (pathname: string) => MARKETING_PATHS.has(pagePath(pathname))
