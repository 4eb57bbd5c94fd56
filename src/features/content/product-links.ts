/*
 * Builds product slugs and storefront links from the store's settings, with the plain /products/
 * path as the fallback. buildProductUrl checks its result before returning it, while
 * previewProductUrl joins the settings just as typed.
 */
import type { Row } from '@/foundation/backend/records'

export type CmsSettings = Omit<Row<'cms_settings'>, 'store_id'>

/**
 * 'Red Shoe!' with an id starting 'abc12' gives 'red-shoe-abc12'. A name without Latin letters or
 * digits still gets the id part.
 */
export function productLinkSlug(name: string, id: string): string {
  const words = name
    .toLowerCase()
    .replace(/[^a-z0-9\s-]/g, '')
    .replace(/\s+/g, '-')
  return `${words}-${id.slice(0, 5)}`
}

const BASE = 'https://relative.invalid'
/**
 * The base lets a relative path parse and lends it https, so it passes; a link with a scheme of
 * its own keeps that and must be http or https.
 */
const isWebLink = (link: string) => URL.canParse(link, BASE) && /^https?:$/.test(new URL(link, BASE).protocol)
const plainLink = (slug: string) => `/products/${slug}`
const domainOf = (settings: CmsSettings) => settings.storefront_domain?.replace(/\/+$/, '') ?? ''

/** Always a relative or an http(s) link: settings that would give any other are ignored. */
export function buildProductUrl(settings: CmsSettings | null, slug: string): string {
  if (!settings?.use_product_slugs) return plainLink(slug)
  const path = settings.product_url_pattern.replace('{slug}', slug)
  const domain = domainOf(settings).trim()
  const origin = /^https?:\/\//i.test(domain) ? domain : `https://${domain}`
  const link = domain ? `${origin}${path.startsWith('/') ? '' : '/'}${path}` : path
  return isWebLink(link) ? link : plainLink(slug)
}

/** The settings as typed, around an example product. */
export function previewProductUrl(settings: CmsSettings): string {
  const slug = 'example-product-abc12'
  if (!settings.use_product_slugs) return plainLink(slug)
  return domainOf(settings) + settings.product_url_pattern.replace('{slug}', slug)
}
