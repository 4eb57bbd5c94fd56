/*
 * Turns a path into a section label and joins that with a site name into the document title. The
 * label comes from the first segment behind the prefix that is no id, looked up first among the
 * labels of that prefix, then among the general ones, and title-cased if neither has it.
 */
import { PRODUCT_NAME } from '@/foundation/deployment/branding'
import { capitalize } from '@/foundation/text/words'

/** Sections whose path doesn't read as their name. */
const ROUTE_SECTION_LABELS: Record<string, string> = {
  b2b: 'B2B',
  cms: 'CMS',
  rfqs: 'RFQs',
  faq: 'FAQ',
  api: 'API',
  ecommerce: 'E-commerce',
  'gift-cards': 'Gift Cards',
  'dynamic-pricing': 'Dynamic Pricing',
  'business-health': 'Business Health',
  'product-specifications': 'Product Specifications',
  'sold-items': 'Sold Items',
  'bulk-edit': 'Bulk Edit',
  analytics: 'Store Analytics',
  quotes: 'RFQs & Quotes',
  'purchase-orders': 'Purchase Orders',
  'price-lists': 'Price Lists',
  buyers: 'Buyer Accounts',
  'marketplace-promos': 'Marketplace Promos',
  'operator-keys': 'Operator Keys',
  'sourcing-suppliers': 'Sourcing Suppliers',
  'supplier-applications': 'Supplier Applications',
  'supplier-invitations': 'Supplier Invitations',
  'b2b-conversions': 'Wholesale Conversions',
  'developer-apps': 'Developer Apps',
  'agency-applications': 'Agency Applications',
  'marketplace-merchandising': 'Merchandising',
  'onboarding-templates': 'Onboarding Templates',
  'listing-reviews': 'Listing Reviews',
  'messaging-moderation': 'Messaging Moderation',
  'error-logs': 'Error Logs',
  infra: 'Infrastructure',
  audit: 'Audit Log',
  admins: 'Admins',
  apps: 'My Applications',
  docs: 'Documentation',
}

/**
 * These win over the general labels. The keys have to equal the `prefix` that the caller passes,
 * character for character.
 */
const ROUTE_SECTION_LABELS_BY_PREFIX: Record<string, Record<string, string>> = {
  '/agency': { clients: 'Merchants', members: 'Team', brand: 'Brand & Theme' },
}

/**
 * True for a segment that is entirely digits or a UUID in either case; "2024-sale" is no id.
 */
export function isIdSegment(segment: string): boolean {
  return /^(\d+|[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12})$/i.test(segment)
}

export function titleCaseSegment(segment: string): string {
  return segment.split('-').filter(Boolean).map(capitalize).join(' ')
}

/** The name of the section that contains a path. */
export function getRouteSectionLabel(pathname: string, prefix: string, fallback: string): string {
  const rest = pathname.startsWith(prefix) ? pathname.slice(prefix.length) : pathname
  // Ids and the empty parts around slashes are dropped, so `/orders/42` gives "orders" alone.
  const [first, second] = rest.split('/').filter((segment) => segment && !isIdSegment(segment))
  if (!first) return fallback
  // "b2b" only groups other sections: `/b2b/quotes` is looked up as "quotes", while `/b2b` alone
  // keeps its own label.
  const key = first === 'b2b' && second ? second : first
  return ROUTE_SECTION_LABELS_BY_PREFIX[prefix]?.[key] ?? ROUTE_SECTION_LABELS[key] ?? titleCaseSegment(key)
}

export function composeDocumentTitle(section: string, name: string | null | undefined): string {
  // `||` rather than `??`, so that a name of blanks only also gives way to the product's.
  const siteName = name?.trim() || PRODUCT_NAME
  return section ? `${section} · ${siteName}` : siteName
}
