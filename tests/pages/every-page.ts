import type { Page } from '@playwright/test'
import { DEMO_AGENCY, DEMO_PEOPLE, DEMO_STORE, KNOWN_GOODS } from '../../backend/demo/known.ts'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
import type { DeploymentMode } from '../../src/foundation/deployment/deployment-flags.ts'
import { enterAgencyCode } from '../support/agency.ts'
import { connect, keys, signIn, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'
import { standInForQuarro } from '../support/quarro.ts'
import { onHost } from '../support/servers.ts'
import { DESKTOP, type Examples, PHONE, startTour } from './page-tour.ts'
import {
  agencyPaths,
  backOfficePaths,
  developerPaths,
  operatorPaths,
  sitePaths,
  standalonePaths,
  storefrontPaths,
} from './route-tables.ts'

/** How to reach each route that needs a parameter or a cart, with the demo's records. */
export async function demoExamples(): Promise<Examples> {
  const service = connect(keys().service)
  const store = await service
    .from('stores')
    .select('id')
    .eq('store_code', DEMO_STORE.code)
    .single()
    .throwOnError()
  const store_id = store.data.id
  const listed = (sku: string) =>
    service
      .from('marketplace_products_view')
      .select('product_slug')
      .match({ store_id, sku })
      .single()
      .throwOnError()
  const [product, linked, sale, client] = await Promise.all([
    listed(KNOWN_GOODS.coffee.sku),
    // Another one, since the tour waits for a page with another text.
    listed(KNOWN_GOODS.mug.sku),
    service
      .from('sales')
      .select('id')
      .match({ store_id })
      .order('created_at')
      .limit(1)
      .single()
      .throwOnError(),
    service
      .from('agency_clients')
      .select('id, agencies!inner(slug)')
      .eq('agencies.slug', DEMO_AGENCY.slug)
      .order('name')
      .limit(1)
      .single()
      .throwOnError(),
  ])
  const consent = { client_id: 'shelf-sync', redirect_uri: 'http://localhost:3000/callback', scope: 'read' }
  return {
    '/transaction-lookup/:transactionId?': `/transaction-lookup/${sale.data.id}`,
    '/connect/authorize': `/connect/authorize?${new URLSearchParams(consent)}`,
    '/sales/checkout': async (page) => {
      await page.goto('/sales/new')
      await page
        .getByRole('button', { name: /^Add to Cart/ })
        .first()
        .click()
      await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
      await page.getByRole('button', { name: 'Back to New Transaction' }).waitFor()
    },
    '/search': '/search?q=mug',
    '/store/:storeCode': `/store/${DEMO_STORE.code}`,
    '/product/:slug': `/product/${product.data.product_slug}`,
    '/products/:slug': `/products/${linked.data.product_slug}`,
    '/category/:category': '/category/home-living',
    '/super/merchants/:storeId': `/super/merchants/${store_id}`,
    '/agency/clients/:clientId': `/agency/clients/${client.data.id}`,
  }
}

/** Pages without a frame that are for somebody who is signed in. */
const needsSession = (path: string) => ['/marketplace/apply', '/connect/authorize'].includes(path)

const isSignInPage = (path: string) => /\/(login|register)$/.test(path)

type Tour = (page: Page, visit: (routes: string[]) => Promise<void>, mode: DeploymentMode) => Promise<void>

/** Every second page of the back office, beginning with the first or the second: together they take minutes. */
const halfOfBackOffice =
  (start: 0 | 1): Tour =>
  async (page, visit, mode) => {
    await signIn(page, 'owner', '/manifest.json')
    const paths = await backOfficePaths(mode, false)
    await visit(paths.filter((_, index) => index % 2 === start))
  }

export const SURFACES: Record<string, Tour> = {
  'one half of the back office': halfOfBackOffice(0),
  'the other half of the back office': halfOfBackOffice(1),
  async 'the wholesale back office'(page, visit, mode) {
    await signIn(page, 'supplier', '/manifest.json')
    await visit(await backOfficePaths(mode, true))
  },
  async 'the pages without a frame'(page, visit) {
    const paths = await standalonePaths()
    await page.goto('/manifest.json')
    await visit(paths.filter((path) => !needsSession(path)))
    await signIn(page, 'owner', '/manifest.json')
    await visit(paths.filter(needsSession))
  },
  async 'the site'(page, visit) {
    await page.goto(onHost('www', '/manifest.json'))
    await visit(sitePaths())
  },
  async 'the storefront'(page, visit) {
    await page.goto(onHost('shop', '/manifest.json'))
    await visit(['/login'])
    await page.getByLabel('Email Address').fill(DEMO_PEOPLE.shopper.email)
    await page.getByLabel('Password', { exact: true }).fill(DEFAULT_DEMO_PASSWORD)
    await page.getByRole('button', { name: 'Sign In' }).click()
    await page.waitForURL((url) => url.pathname !== '/login')
    await visit((await storefrontPaths()).filter((path) => path !== '/login'))
  },
  async 'the operator console'(page, visit, mode) {
    await signInOperator(page)
    await standInForQuarro(page)
    await visit(await operatorPaths(mode))
  },
  async 'the agency console'(page, visit) {
    await signIn(page, 'agency', '/agency')
    await enterAgencyCode(page, DEMO_PEOPLE.agency.email)
    await visit(await agencyPaths())
  },
  async 'the developer portal'(page, visit) {
    await page.goto('/manifest.json')
    await visit(developerPaths().filter(isSignInPage))
    await signIn(page, 'builder', '/manifest.json')
    await visit(developerPaths().filter((path) => !isSignInPage(path)))
  },
}

const DELETIONS = /^(Clear all|Delete|Discard|Disconnect|Remove|Revoke|Unassign|Void)\b/i
/** One thing leaves a shopper's bag or collection at once, as in every shop. */
const SHOPPER_DELETIONS = /^(Clear all|Delete)\b/i

/** Declares one test for each surface. A worker serves one mode, so each mode has a file that calls this. */
export function testEveryPage(mode: DeploymentMode): void {
  // The supplier mode has the standard mode's pages, so it checks their accessibility at a phone's width instead.
  test.use({
    deploymentMode: mode,
    viewport: mode === 'supplier' ? PHONE : DESKTOP,
    contextOptions: { reducedMotion: 'reduce' },
  })
  for (const [surface, tour] of Object.entries(SURFACES)) {
    test(`${surface} opens throughout in ${mode} mode`, async ({ page }) => {
      test.slow()
      const examples = await demoExamples()
      const deletions = surface === 'the storefront' ? SHOPPER_DELETIONS : DELETIONS
      const visit = startTour(page, mode === 'marketplace' ? deletions : undefined)
      // Outside a step, each call to the page goes through all calls before it.
      await test.step('tour', () => tour(page, (routes) => visit(routes, examples), mode))
    })
  }
}
