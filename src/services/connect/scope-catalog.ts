/**
 * Holds the scopes that an application may ask for, as fixed data without logic. An entry joins
 * the identifier that code compares with two texts for people. The key types and event scopes in
 * `protocol.ts` repeat some of these identifiers and match them by exact string, so a renamed
 * value has to change there too. If `orders:read` were renamed only here, `effectOfScope` would
 * answer 'none' for the new name instead of 'events', and no type check would notice, because
 * `value` is a plain string.
 */
export interface ConnectScope {
  /**
   * Unique in the list. Mostly a subject and an action, as in `orders:read`; `read` and `write`
   * stand alone. A value without an entry in `CONNECT_SCOPE_KEY_TYPES`, such as `reviews:read`,
   * isn't publishable.
   */
  value: string
  label: string
  /**
   * Wording only: neither this nor the label is compared by the scope checks in `protocol.ts`, so
   * both can be reworded freely there.
   */
  description: string
}

/** What an application may ask for. The backend holds the same values in `app.connect_scopes`. */
export const CONNECT_SCOPE_CATALOG: ConnectScope[] = [
  { value: 'read', label: 'Read store data', description: 'Products, inventory, pricing' },
  { value: 'write', label: 'Write store data', description: 'Create/update products, inventory' },
  { value: 'products:read', label: 'View products', description: 'Product catalog and inventory' },
  { value: 'categories:read', label: 'View categories', description: 'Categories and subcategories' },
  { value: 'pricing:read', label: 'Read pricing rules', description: 'Dynamic pricing and price rules' },
  { value: 'orders:read', label: 'View orders', description: 'Read order history and status' },
  { value: 'orders:write', label: 'Manage orders', description: 'Create and update orders' },
  { value: 'customers:read', label: 'View customers', description: 'Read customer profiles' },
  { value: 'customers:write', label: 'Manage customers', description: 'Create/update customer records' },
  { value: 'payments:read', label: 'View payment records', description: 'Read payment status and history' },
  { value: 'cart:write', label: 'Manage cart', description: 'Add/remove cart items' },
  { value: 'cms:read', label: 'Read CMS content', description: 'Blog posts and lookbooks' },
  { value: 'shipping:read', label: 'Read shipping zones', description: 'Delivery zones and rates' },
  { value: 'reviews:read', label: 'View reviews', description: 'Product reviews and ratings' },
  { value: 'reviews:write', label: 'Manage reviews', description: 'Submit and remove reviews' },
  { value: 'gift_cards:read', label: 'View gift cards', description: 'Check gift-card balances' },
  { value: 'messaging:read', label: 'View messages', description: 'Read conversation threads' },
  { value: 'messaging:write', label: 'Manage messages', description: 'Send messages in threads' },
  { value: 'returns:read', label: 'View returns', description: 'Read returns and status' },
  { value: 'returns:write', label: 'Manage returns', description: 'Lodge and update returns' },
  { value: 'disputes:read', label: 'View disputes', description: 'Marketplace order disputes and status' },
  { value: 'disputes:write', label: 'Manage disputes', description: 'Lodge and update marketplace disputes' },
  { value: 'b2b:read', label: 'View wholesale', description: 'B2B quotes, POs, and invoices' },
  { value: 'b2b:write', label: 'Manage wholesale', description: 'Create/update B2B quotes, POs, invoices' },
  { value: 'promotions:read', label: 'View promotions', description: 'Promotions and discounts' },
  { value: 'recommendations:read', label: 'View recommendations', description: 'AI product recommendations' },
  { value: 'search:read', label: 'Search products', description: 'Catalog and semantic search' },
  { value: 'store:read', label: 'View store info', description: 'Store metadata and settings' },
]
