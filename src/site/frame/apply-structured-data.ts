/*
 * Maintains a single JSON-LD script in the head that describes the current page to search engines.
 * A path is first turned into a list of Schema.org nodes, and the script is then created,
 * rewritten or removed to match that list.
 */
import { SITE_ORIGIN } from '@/foundation/deployment/platform-addresses'
import { metaOf } from './route-meta'

const ELEMENT_ID = 'mv-jsonld'

const BREADCRUMB_NAMES: Record<string, string> = {
  '/features': 'Features',
  '/marketplaces': 'Marketplaces',
  '/wholesale': 'Wholesale',
  '/agencies': 'Agencies',
  '/quarro': 'Quarro',
  '/integrations': 'Integrations',
  '/faq': 'FAQ',
  '/contact': 'Contact',
  '/privacy': 'Privacy Policy',
  '/terms': 'Terms of Service',
  '/refunds': 'Refund Policy',
  '/downloads': 'Downloads',
}

/**
 * Home yields the organization and the site, a path with a breadcrumb name yields a two-step
 * trail, and anything else yields an empty list, which tells the caller to remove the script.
 */
function graphOf(path: string): object[] {
  if (path === '/') {
    // The site node names its publisher by this same id, which links the two nodes without
    // repeating the organization's data.
    const organization = `${SITE_ORIGIN}/#organization`
    return [
      {
        '@type': 'Organization',
        '@id': organization,
        name: 'Merovant',
        url: SITE_ORIGIN,
        logo: `${SITE_ORIGIN}/branding/mv-long-blue.png`,
        description: metaOf('/').description,
      },
      {
        '@type': 'WebSite',
        '@id': `${SITE_ORIGIN}/#website`,
        url: SITE_ORIGIN,
        name: 'Merovant',
        publisher: { '@id': organization },
      },
    ]
  }
  const name = BREADCRUMB_NAMES[path]
  if (!name) return []
  const itemListElement = [
    { '@type': 'ListItem', position: 1, name: 'Home', item: SITE_ORIGIN },
    { '@type': 'ListItem', position: 2, name, item: SITE_ORIGIN + path },
  ]
  return [{ '@type': 'BreadcrumbList', itemListElement }]
}

/** Writes a page's Schema.org graph; a page without one carries none of the page before. */
export function applyStructuredData(path: string): void {
  const graph = graphOf(path)
  const existingScript = document.getElementById(ELEMENT_ID)
  if (graph.length === 0) {
    existingScript?.remove()
    return
  }
  const script =
    existingScript ??
    Object.assign(document.createElement('script'), { id: ELEMENT_ID, type: 'application/ld+json' })
  script.textContent = JSON.stringify({ '@context': 'https://schema.org', '@graph': graph })
  // A reused script is already in the head, so only a new one is attached.
  if (!existingScript) document.head.append(script)
}
