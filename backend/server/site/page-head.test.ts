/*
 * Checks the head that withHead writes into a page, against a test database. The first test lists
 * a product whose texts contain quotes and tags, then reads its head and that of its store. The
 * table after it goes through hosts and paths, to show which pages get a head of their own and
 * which keep the title they came with.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { openShop } from '../../testing/shops.ts'
import { withHead } from './page-head.ts'

/**
 * The title is all that withHead looks for, so this is page enough.
 */
const PAGE = '<head><title>Merovant</title></head>'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

test('a shared product shows its own name, text and picture, and no markup of its seller', async () => {
  const shop = await openShop(backend, 'Duka "Bora"')
  await backend.database.query(
    `update stores set currency = 'KES', marketplace_status = 'active', listing_status = 'approved' where id = $1`,
    [shop.id],
  )
  const [product] = await backend.database.query<{ id: string }>(
    `insert into products (store_id, name, description, image, is_online_enabled)
     values ($1, 'Kikoi "Pwani"><script>', '<p>Woven in <b>Lamu</b>.</p>', '/storage/kikoi.webp', true) returning id`,
    [shop.id],
  )
  await backend.database.query(
    `insert into product_variants (store_id, product_id, sku, price, is_default) values ($1, $2, 'K', 900, true)`,
    [shop.id, product?.id],
  )
  // The slug is read back from the listing, because the insert doesn't set one.
  const [listed] = await backend.database.query<{ slug: string }>(
    'select product_slug as slug from storefront_listings(array[$1::uuid])',
    [product?.id],
  )
  const { storefrontUrl } = backend.settings
  // The forged host and the query must both be gone from the result: addresses are built from the
  // settings and the path alone.
  const head = await withHead(PAGE, backend, `http://shop.forged.example/product/${listed?.slug}?utm=1`)
  expect(head).toContain('<title>Kikoi &quot;Pwani&quot;&gt;&lt;script&gt; · ')
  expect(head).toContain('property="og:description" content="Woven in Lamu."')
  expect(head).toContain(`property="og:image" content="${storefrontUrl}/storage/kikoi.webp"`)
  expect(head).toContain(`rel="canonical" href="${storefrontUrl}/product/${listed?.slug}"`)
  // The page has no script of its own, so any that is found here would come from the product's
  // name.
  expect(head).not.toMatch(/<script|forged/)

  const [store] = await backend.database.query<{ code: string }>(
    'select lower(store_code) as code from stores where id = $1',
    [shop.id],
  )
  expect(await withHead(PAGE, backend, `http://shop.localhost/store/${store?.code}`)).toContain(
    'property="og:title" content="Duka &quot;Bora&quot; · ',
  )
})

test.each([
  ['http://www.localhost/features', 'Features — Merovant'],
  ['http://www.localhost/', 'Merovant — Edge-native'],
  ['http://localhost/', '<title>Merovant</title>'],
  ['http://localhost/dashboard', '<title>Merovant</title>'],
  ['http://shop.localhost/product/gone-00000000', '<title>Brellix Shop</title>'],
])('%s is served as "%s"', async (address, title) => {
  expect(await withHead(PAGE, backend, address)).toContain(title)
})
