/*
 * Replaces the title of a served page with a full set of tags for crawlers and link previews.
 * withHead has headOf choose by host and path: storefront hosts get a product, a store or the shop
 * itself, other hosts a public page or nothing. The PageHead found this way is turned into escaped
 * markup by write. Addresses are built on origins from the settings, while the requested host only
 * decides which kind of page it is.
 */
import { html } from 'hono/html'
import type { HtmlEscapedString } from 'hono/utils/html'
import { shopName } from '../../../src/foundation/deployment/shop-name.ts'
import { textOfHtml } from '../../../src/foundation/text/html.ts'
import { isAppOnlyHost } from '../../../src/shell/surface.ts'
import { LANDING_ROUTE_META, pagePath } from '../../../src/site/frame/route-meta.ts'
import type { Backend } from '../backend.ts'
import { logFailure } from '../log.ts'
import { siteOrigin } from './site-origin.ts'

interface PageHead {
  title: string
  description?: string | null
  /** A path or an address. */
  image?: string | null
  /** Where the page is, from outside. */
  address: string
}

const LONGEST_DESCRIPTION = 200

/** One line, cut at a word. */
function inShort(text: string): string {
  // Markup goes first, so that the limit counts only text that is shown.
  const line = textOfHtml(text).replace(/\s+/g, ' ').trim()
  // The cut may fall inside a word, so the last space and whatever follows it are dropped: a cut
  // ending in "woven in La" becomes "woven in …". Text without any space keeps all 200 characters.
  return line.length <= LONGEST_DESCRIPTION
    ? line
    : `${line.slice(0, LONGEST_DESCRIPTION).replace(/\s+\S*$/, '')} …`
}

interface Shown {
  name: string
  description: string | null
  image: string | null
  path: string
}

async function findProduct({ database }: Backend, slug: string) {
  // Empty texts count as missing here, so the seller's own search texts win only when they are
  // filled in.
  const [product] = await database.query<Shown>(
    `select coalesce(nullif(seo_title, ''), product_name) as name, variant_image as image,
       coalesce(nullif(seo_description, ''), nullif(online_description, ''), product_description) as description,
       '/product/' || product_slug as path
     from storefront_listings(p_slug => $1) limit 1`,
    [slug],
  )
  return product
}

/** A store's address may have its name before its code. */
async function findStore({ database }: Backend, slug: string) {
  // Only what follows the last dash is looked up: "duka-bora-k7" gives "k7". Without a dash,
  // lastIndexOf is -1 and the slice starts at 0, which takes the whole slug.
  const [store] = await database.query<Shown>(
    `select s ->> 'store_name' as name, s ->> 'description' as description, '/store/' || lower(s ->> 'store_code') as path,
       coalesce(s ->> 'cover_url', s ->> 'logo_url') as image
     from jsonb_array_elements(storefront_stores(jsonb_build_object('code', $1::text, 'limit', 1)) -> 'stores') s`,
    [slug.slice(slug.lastIndexOf('-') + 1)],
  )
  return store
}

async function storefrontHead(backend: Backend, path: string): Promise<PageHead> {
  // The path starts with a slash, so the first part is empty and skipped: "/product/kikoi" gives
  // "product" and "kikoi". Parts after these are ignored.
  const [, kind = '', slug = ''] = path.split('/')
  const [shop] = await backend.database.query<{ name: string | null; tagline: string | null }>(
    `select branding ->> 'marketplace_name' as name, branding ->> 'storefront_tagline' as tagline
     from deployment_config where id = 1`,
  )
  const name = shopName(shop?.name)
  const record =
    slug && ['product', 'products'].includes(kind)
      ? await findProduct(backend, slug)
      : slug && kind === 'store'
        ? await findStore(backend, slug)
        : undefined
  const origin = backend.settings.storefrontUrl
  // A record brings its own path, so "/products/x" and "/product/x" name the same canonical
  // address. If nothing was found, the shop's head is used with the path as it was asked.
  return record
    ? { ...record, title: `${record.name} · ${name}`, address: origin + record.path }
    : { title: name, description: shop?.tagline, image: '/shop/hero-coffee.webp', address: origin + path }
}

/** What a page is about, for readers that run no scripts. Null for the program's own pages. */
async function headOf(backend: Backend, url: URL): Promise<PageHead | null> {
  if (url.hostname.startsWith('shop.')) return storefrontHead(backend, url.pathname)
  const path = pagePath(url.pathname)
  const meta = LANDING_ROUTE_META[path]
  const origin = siteOrigin(backend.settings)
  // Elsewhere, the root is the application's.
  if (!meta || (path === '/' && isAppOnlyHost(url.hostname))) return null
  // The root is written without its slash, like the origin itself.
  return { ...meta, image: '/branding/mv-app-preview.png', address: path === '/' ? origin : origin + path }
}

function write({
  title,
  description,
  image,
  address,
}: PageHead): HtmlEscapedString | Promise<HtmlEscapedString> {
  const about = description && inShort(description)
  // A path is resolved against the page's address: "/storage/a.webp" lands on the same origin,
  // while a full address stays as it is. An image that can't be parsed is left out, and the card
  // becomes a plain summary.
  const picture = image && URL.canParse(image, address) && new URL(image, address).href
  // The html tag escapes each text put into it, which matters because sellers write these names
  // and descriptions. The nested templates are already escaped and go in unchanged; a missing
  // description or picture adds nothing.
  return html`<title>${title}</title>
    <link rel="canonical" href="${address}" />
    <meta property="og:type" content="website" />
    <meta property="og:title" content="${title}" />
    <meta property="og:url" content="${address}" />
    <meta name="twitter:title" content="${title}" />
    <meta name="twitter:card" content="${picture ? 'summary_large_image' : 'summary'}" />
    ${
      about &&
      html`<meta name="description" content="${about}" />
    <meta property="og:description" content="${about}" />
    <meta name="twitter:description" content="${about}" />`
    }
    ${picture && html`<meta property="og:image" content="${picture}" />`}`
}

/** The page with its title, description, picture and canonical address. A failure to find them leaves it as it is. */
export async function withHead(page: string, backend: Backend, address: string): Promise<string> {
  try {
    // The address is parsed inside the try, so a malformed one also leaves the page as it is.
    const head = await headOf(backend, new URL(address))
    if (!head) return page
    const tags = String(await write(head))
    // The tags are given as a function because replace would read "$&" or "$1" in a seller's text
    // as a pattern. Only the first title is replaced, and it must stand on one line.
    return page.replace(/<title>.*?<\/title>/, () => tags)
  } catch (failure) {
    logFailure('page head', failure)
    return page
  }
}
