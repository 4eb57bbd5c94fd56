/*
 * Writes the texts of the sitemap, robots.txt and llms.txt for a given origin. The sitemap and the
 * page list of llms.txt both run through LANDING_ROUTE_META, so a page added there appears in
 * both, while the tables here only add crawl hints and closed paths. The functions return plain
 * strings and put values in unescaped. The origin must have no slash at its end, because the paths
 * bring their own.
 */
import { LANDING_ROUTE_META, metaOf } from '../../../src/site/frame/route-meta.ts'
import type { Settings } from '../settings.ts'

interface CrawlHint {
  changefreq: 'weekly' | 'monthly' | 'yearly'
  priority: string
  lastmod?: string
}

/**
 * Shared by the pages without a hint, so a change here reaches all of them in the sitemap.
 */
const MAIN_PAGE: CrawlHint = { changefreq: 'weekly', priority: '0.9' }
const LEGAL_PAGE: CrawlHint = { changefreq: 'yearly', priority: '0.3' }

/** Pages that aren't named here are main pages. */
const CRAWL_HINTS: Record<string, CrawlHint> = {
  '/': { changefreq: 'weekly', priority: '1.0' },
  '/support': { changefreq: 'monthly', priority: '0.7' },
  '/quarro': { changefreq: 'weekly', priority: '0.8' },
  '/integrations': { changefreq: 'weekly', priority: '0.8' },
  '/downloads': { changefreq: 'weekly', priority: '0.7', lastmod: '2026-12-26' },
  '/faq': { changefreq: 'monthly', priority: '0.7' },
  '/contact': { changefreq: 'monthly', priority: '0.6' },
  '/privacy': LEGAL_PAGE,
  '/terms': LEGAL_PAGE,
  '/refunds': LEGAL_PAGE,
}

/**
 * Crawlers match these as the beginning of a path: "/dashboard" also closes "/dashboard/sales". A
 * slash at the end spares the page itself, so "/developers" stays open, which llms.txt links to,
 * and only what lies below it is closed.
 */
const NOT_FOR_CRAWLERS = [
  '/app/',
  '/dashboard',
  '/login',
  '/register',
  '/settings',
  '/super',
  '/developers/',
  '/connect/',
  '/payment-success',
  '/payment-cancelled',
]

export function writeSitemap(origin: string): string {
  // The routes decide what is listed. A hint for a path that isn't among them has no effect.
  const entries = Object.keys(LANDING_ROUTE_META).map((path) => {
    // "/privacy" gets yearly and 0.3 from its hint; "/features" has none and gets weekly and 0.9.
    const { changefreq, priority, lastmod } = CRAWL_HINTS[path] ?? MAIN_PAGE
    const lastModified = lastmod ? `<lastmod>${lastmod}</lastmod>` : ''
    return `  <url><loc>${origin}${path}</loc>${lastModified}<changefreq>${changefreq}</changefreq><priority>${priority}</priority></url>`
  })
  // An XML declaration must be the very first thing in the document, so nothing may come before
  // it, not even a line break.
  return `<?xml version="1.0" encoding="UTF-8"?>
<urlset xmlns="http://www.sitemaps.org/schemas/sitemap/0.9">
${entries.join('\n')}
</urlset>
`
}

export function writeRobots(origin: string): string {
  // For crawlers that follow the standard the longest matching rule wins, so "Disallow: /login"
  // beats "Allow: /" whatever their order.
  return `# Merovant: commerce for stores, marketplaces and wholesale.
# The public pages may be crawled; the application behind the sign-in may not.
# Automated readers find a summary at ${origin}/llms.txt

User-agent: *
Content-Signal: search=yes, ai-input=yes, ai-train=yes
Allow: /
${NOT_FOR_CRAWLERS.map((path) => `Disallow: ${path}`).join('\n')}

Sitemap: ${origin}/sitemap.xml
`
}

export function writeLlmsText(origin: string, { docsUrl, companyLegalName }: Settings['client']): string {
  const pages = Object.entries(LANDING_ROUTE_META).map(
    ([path, { title, description }]) => `- [${title}](${origin}${path}): ${description}`,
  )
  // The portal is part of every deployment's list; the documentation is linked only where the
  // settings have an address for it.
  const developerLinks = [`- [Developer portal](${origin}/developers)`]
  if (docsUrl) developerLinks.push(`- [Documentation](${docsUrl})`)
  // Apart from the pages, links and operator, this text is fixed, so it has to be edited by hand
  // when the product changes.
  return `# Merovant

> ${metaOf('/').description}

## Terminology

- Store: one merchant's business, with its own catalog, staff and books.
- Marketplace: many sellers behind one storefront and one checkout.
- Operator: whoever runs a deployment or a marketplace.
- Agency: a partner that runs the platform for its clients under its own brand.
- Zov: the assistant inside the merchant application.

## Capabilities

- Selling in person and online from one catalog and one stock count.
- Wholesale with price lists, quotes, purchase orders and invoices.
- Marketplaces with commissions and payouts per seller.
- Payments at the till through the merchant's own Stripe, PayPal, Paystack or M-Pesa account.

## Merchant application

Point of sale, inventory, customers, promotions and gift cards, online orders and returns, double-entry accounting, reports, staff and roles.

## Key pages

${pages.join('\n')}

## Developer resources

${developerLinks.join('\n')}

## Frequently asked questions

- How do I start? Open a store at ${origin}/register/owner.
- Can I bring my catalog? Yes, products are imported from a CSV file.
- More answers are at ${origin}/faq.

## Contact

Write to us at ${origin}/contact.

## Maker

This deployment is run by ${companyLegalName ?? `the operator of ${origin}`}.
`
}
