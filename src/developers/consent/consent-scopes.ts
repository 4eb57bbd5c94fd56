/**
 * Decides which requested scopes a merchant gets to see, and holds the words they are described
 * in. The filter runs first, and its result is both the list on the consent card and the upper
 * limit of what can be approved. The wording is looked up by scope afterwards. A scope without an
 * entry is still valid: the grant list then shows its raw name, so new scopes should get wording
 * here.
 */
const WHOLESALE_CONNECT_SCOPES = new Set(['b2b:read', 'b2b:write'])
/**
 * Scopes are matched by their full name, not by the part before the colon. A further dispute or
 * wholesale scope has to be added to its set by hand, or it would be offered to stores without
 * that feature.
 */
const DISPUTE_CONNECT_SCOPES = new Set(['disputes:read', 'disputes:write'])

/** Leaves out the scopes of features that the store doesn't have: they are neither shown nor granted. */
export function filterConsentScopes(
  scopes: string[],
  wholesaleEnabled: boolean,
  marketplaceEnabled: boolean,
) {
  // A scope has to pass both tests, and one that is in neither set passes always. With wholesale
  // on and marketplace off, `b2b:read`, `other`, `disputes:write` and `read` come out as
  // `b2b:read`, `other` and `read`. The result is a new array in the order of the request, and it
  // can be empty.
  return scopes.filter(
    (scope) =>
      (wholesaleEnabled || !WHOLESALE_CONNECT_SCOPES.has(scope)) &&
      (marketplaceEnabled || !DISPUTE_CONNECT_SCOPES.has(scope)),
  )
}

/** The scopes in a merchant's words. */
export const CONNECT_CONSENT_WORDING: Record<string, { label: string; description: string }> = {
  read: { label: 'Read store data', description: 'View products, inventory, pricing' },
  write: { label: 'Write store data', description: 'Create and update products, inventory' },
  'products:read': { label: 'View products', description: 'Read the product catalog and inventory' },
  'categories:read': { label: 'View categories', description: 'Read categories and subcategories' },
  'pricing:read': { label: 'View pricing', description: 'Read dynamic pricing and price rules' },
  'orders:read': { label: 'View orders', description: 'Read order history and status' },
  'orders:write': { label: 'Manage orders', description: 'Create and update orders' },
  'customers:read': { label: 'View customers', description: 'Read customer profiles' },
  'customers:write': { label: 'Manage customers', description: 'Create and update customer records' },
  'payments:read': { label: 'View payment records', description: 'Read payment status and history' },
  'payments:write': {
    label: 'Start payments',
    description: 'Begin a payment on your payment provider for an order',
  },
  'cart:write': { label: 'Manage cart', description: 'Add and remove cart items' },
  'cms:read': { label: 'View content', description: 'Read blog posts and lookbooks' },
  'shipping:read': { label: 'View shipping', description: 'Read delivery zones and rates' },
  'reviews:read': { label: 'View reviews', description: 'Read product reviews and ratings' },
  'reviews:write': { label: 'Manage reviews', description: 'Submit and remove reviews' },
  'gift_cards:read': { label: 'View gift cards', description: 'Check gift-card balances' },
  'messaging:read': { label: 'View messages', description: 'Read customer conversation threads' },
  'messaging:write': { label: 'Manage messages', description: 'Send messages in conversation threads' },
  'returns:read': { label: 'View returns', description: 'Read returns and their status' },
  'returns:write': { label: 'Manage returns', description: 'Lodge and update returns' },
  'disputes:read': {
    label: 'View disputes',
    description: 'Read marketplace order disputes and their status',
  },
  'disputes:write': { label: 'Manage disputes', description: 'Lodge and update marketplace order disputes' },
  'b2b:read': { label: 'View wholesale', description: 'Read B2B quotes, purchase orders, and invoices' },
  'b2b:write': { label: 'Manage wholesale', description: 'Create and update B2B quotes, POs, and invoices' },
  'promotions:read': { label: 'View promotions', description: 'Read promotions and discounts' },
  'recommendations:read': { label: 'View recommendations', description: 'Read AI product recommendations' },
  'search:read': { label: 'Search products', description: 'Run catalog and semantic search' },
  'store:read': { label: 'View store info', description: 'Read store metadata and settings' },
}
