import { readdirSync, readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { pathToFileURL } from 'node:url'
import type { DeploymentBranding } from '../../../src/foundation/deployment/use-deployment-config.ts'
import { isAppOnlyHost } from '../../../src/shell/surface.ts'
import type { SentProduct } from '../../../src/storefront/catalogue/sent-product.ts'
import type { Backend } from '../backend.ts'
import { logFailure } from '../log.ts'
import { sentValue } from './sent-value.ts'

const DIST = resolve(import.meta.dirname, '../../../dist')
/** More would cost the page's readers more than they gain. */
const MOST_VARIANTS = 50

type Views = typeof import('../../../src/shell/first-view.tsx')
interface Chunk {
  imports?: string[]
  css?: string[]
}

/** Built with the client. */
const loadViews = (): Promise<Views> => import(pathToFileURL(resolve(DIST, 'first-view/first-view.js')).href)

/** The stylesheets that the client would load with this module. */
function stylesOf(module: string): string[] {
  const chunks: Record<string, Chunk> = JSON.parse(
    readFileSync(resolve(DIST, 'client/.vite/manifest.json'), 'utf8'),
  )
  // A set's iterator also visits what is added meanwhile.
  const neededChunks = new Set([module])
  for (const name of neededChunks) for (const next of chunks[name]?.imports ?? []) neededChunks.add(next)
  return [...neededChunks].flatMap((name) => chunks[name]?.css ?? [])
}

let homeView: Promise<string> | undefined

function homeViewOnce(): Promise<string> {
  homeView ??= loadViews()
    .then((views) => views.writeHome())
    .catch((failure: unknown) => {
      homeView = undefined
      throw failure
    })
  return homeView
}

/** Loading the views takes a third of a second, for which the first visitor after a start would wait. */
export const prepareFirstViews = () =>
  homeViewOnce().catch((failure: unknown) => logFailure('first view', failure))

async function writeHome(page: string): Promise<string> {
  const view = await homeViewOnce()
  const styles = [
    ...new Set(['src/shell/site-frame.tsx', 'src/site/home/landing-home-page.tsx'].flatMap(stylesOf)),
  ].filter((file) => !page.includes(`"/${file}"`))
  const typeface = readdirSync(resolve(DIST, 'client/assets')).find((file) =>
    file.startsWith('geist-latin-wght'),
  )
  const styleLinks = styles.map((file) => `<link rel="stylesheet" crossorigin href="/${file}">`)
  // Before everything else, or the text would be painted in its stand-in, and again with the scripts.
  const typefaceLink = `<link rel="preload" as="font" type="font/woff2" crossorigin href="/assets/${typeface}">`
  return insert(page, view)
    .replace('<script type="module"', (script) => typefaceLink + script)
    .replace('</head>', () => `${styleLinks.join('')}</head>`)
}

async function findProduct({ database }: Backend, slug: string) {
  const [sentProduct] = await database.query<SentProduct & { branding: DeploymentBranding }>(
    `select to_jsonb(product) as product, variants, (select branding from deployment_config where id = 1) as branding
     from (select * from storefront_listings(p_slug => $1) limit 1) product,
       lateral (select jsonb_agg(v) as variants from storefront_listings(p_product_ids => array[product.product_id]) v) all_of_it
     where jsonb_array_length(variants) <= $2`,
    [slug, MOST_VARIANTS],
  )
  return sentProduct
}

async function writeProduct(page: string, backend: Backend, slug: string): Promise<string> {
  const sentProduct = await findProduct(backend, slug)
  if (!sentProduct) return page
  const { product, variants } = sentProduct
  const view = (await loadViews()).writeProduct(sentProduct)
  return insert(page, view).replace(
    '</head>',
    () => `${sentValue('merovantProduct', { product, variants })}</head>`,
  )
}

/** The styles and pictures of what is shown come before the scripts. */
const insert = (page: string, view: string) =>
  page
    .replace(/<(?:script type="module"|link rel="modulepreload")/g, '$& fetchpriority="low"')
    .replace('<html ', '<html class="mv-first-view" ')
    .replace('<div id="root"></div>', () => `<div id="root">${view}</div>`)

/** The page with what there is to see at first, where visitors come from outside. A failure leaves it as it is. */
export async function withFirstView(page: string, backend: Backend, address: string): Promise<string> {
  const { hostname, pathname } = new URL(address)
  try {
    if (hostname.startsWith('shop.')) {
      const [, slug] = /^\/product\/([^/]+)$/.exec(pathname) ?? []
      return slug ? await writeProduct(page, backend, decodeURIComponent(slug)) : page
    }
    return pathname === '/' && !isAppOnlyHost(hostname) ? await writeHome(page) : page
  } catch (failure) {
    logFailure('first view', failure)
    return page
  }
}
