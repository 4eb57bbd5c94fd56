/*
 * Tests the path from inventory rows to saved texts: which products are preselected, how a
 * proposal falls back on the merchant's own words, and what reaches the database once edits are
 * applied. The tests share one backend and one shop, opened before the first test. The first two
 * need only the imported modules, while the last one writes products and reads them back with SQL.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { openShop, type Shop } from '../../../../backend/testing/shops.ts'
import type { EnhancerProduct } from './enhancer-candidates.ts'

let backend: TestBackend
let shop: Shop
/**
 * A type-only import, which is erased and so doesn't load the module.
 */
let texts: typeof import('./product-texts.ts')
let candidates: typeof import('./enhancer-candidates.ts')

// The modules under test are imported dynamically at the end, so that they are evaluated after the
// backend is open and the shop's token is in use. Static imports would run before this hook.
beforeAll(async () => {
  backend = await openTestApp()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  actAs(backend, shop.token)
  texts = await import('./product-texts.ts')
  candidates = await import('./enhancer-candidates.ts')
  vi.spyOn(console, 'error').mockImplementation(() => undefined)
})
afterAll(() => backend.close())

/**
 * Wrapped in a paragraph because descriptions arrive as HTML; the tags are stripped before the
 * text is judged.
 */
const words = (count: number) => `<p>${Array.from({ length: count }, () => 'word').join(' ')}</p>`

test('a product stands in the choice once, and those that lack something are chosen', () => {
  const row = (product_id: string, change: Partial<EnhancerProduct> = {}): EnhancerProduct => ({
    product_id,
    name: `Thing ${product_id}`,
    brand: 'Acme',
    category_id: null,
    category_name: null,
    subcategory_name: null,
    seo_title: 'Title',
    seo_description: 'Description',
    seo_keywords: null,
    ...change,
  })
  // Joins the chosen ids in order, so that an expectation can be a short string.
  const choose = (rows: EnhancerProduct[], descriptions: [string, string][]) =>
    [...candidates.firstSelection(candidates.toEnhancerCandidates(rows, new Map(descriptions)))].join()
  const whole: [string, string][] = ['a', 'b', 'c', 'd'].map((id) => [id, words(15)])
  const rows = [
    row('a'),
    row('a', { name: 'Other' }),
    row('b', { seo_title: ' ' }),
    row('c', { brand: null }),
    row('d'),
  ]
  // The second row of a is ignored, b has a blank SEO title and c has no brand.
  expect(choose(rows, whole)).toBe('b,c')
  // The later entry for d replaces the one with 15 words. At 14 words its description counts as
  // thin, so d is chosen too.
  expect(choose(rows, [...whole, ['d', words(14)]])).toBe('b,c,d')
  // Neither product lacks anything, so the selection falls back to all of them.
  expect(choose([row('a'), row('d')], whole)).toBe('a,d')
})

test('a text that the assistant left empty stays as the merchant wrote it', () => {
  const stored = { seo_title: 'Own title', seo_description: 'Own description', seo_keywords: 'tea, mugs' }
  // An empty string and an empty list stand for texts the assistant left out; the nulls are
  // proposals it didn't make.
  const suggestion = {
    ...{ row: 1, sku: 'a', seo_title: 'New title', seo_description: '', seo_keywords: [] },
    ...{ description: null, brand: null, subcategory: null, category: null },
  }
  const proposal = texts.proposedTexts(suggestion, { productId: 'a', name: 'Tea', categoryId: null, stored })
  expect(texts.changesOf(proposal, texts.firstEdit(proposal))).toMatchObject({
    seo_title: 'New title',
    seo_description: 'Own description',
    seo_keywords: ['tea', 'mugs'],
  })
})

test('accepted texts are written, with the category and subcategory that they name', async () => {
  const rows = await backend.database.query<{ id: string; name: string }>(
    `select id, name from categories where store_id = $1 and name in ('General', 'Books')`,
    [shop.id],
  )
  const general = rows.find(({ name }) => name === 'General')?.id ?? null
  // With every category inactive, the result shows which ones the update activates: Books, because
  // a product moves there, but not General.
  await backend.database.query(`update categories set active = false where store_id = $1`, [shop.id])
  const { writeProductRows } = await import('@/services/products/product-rows')
  const answers = await writeProductRows(
    ['a', 'b', 'c'].map((sku) => ({
      product: { name: sku, category_id: general, is_online_enabled: false },
      variants: [{ sku, price: 1 }],
    })),
    shop.id,
  )
  // Answers are matched to names by position. The repeated keyword and the trailing comma check
  // the clean-up, which keeps tea and Tea apart.
  const proposals = answers.map((answer, at) => ({
    productId: answer.error ? '' : answer.productId,
    name: 'abc'[at] ?? '',
    categoryId: general,
    seo_title: 'Title',
    seo_description: '',
    seo_keywords: 'tea, Tea, tea,',
    subcategory: 'Novels',
    category: 'Books',
  }))
  const edits = new Map(texts.firstEdits(proposals))
  const [moved, kept, refused] = proposals.map((one) => ({ id: one.productId, edit: texts.firstEdit(one) }))
  if (!moved || !kept || !refused) throw new Error('products are missing')
  // This product stays in General but still takes its subcategory there. Keywords made only of
  // commas and spaces must become null.
  edits.set(kept.id, { ...kept.edit, applyCategory: false, seo_keywords: ' , ' })
  // A rejected product must stay exactly as it was created, offline and without texts.
  edits.set(refused.id, { ...refused.edit, accepted: false })
  expect(await texts.applyProductTexts(proposals, edits, rows, shop.id)).toBe(2)

  const written = await backend.database.query(
    `select p.name, c.name as category, c.active, s.name as subcategory, seo_title, seo_description, seo_keywords, is_online_enabled as online
     from products p join categories c on c.id = p.category_id left join subcategories s on s.id = p.subcategory_id
     where p.store_id = $1 order by p.name`,
    [shop.id],
  )
  const shared = { seo_title: 'Title', seo_description: null, online: true, subcategory: 'Novels' }
  expect(written).toEqual([
    { ...shared, name: 'a', category: 'Books', active: true, seo_keywords: ['tea', 'Tea'] },
    { ...shared, name: 'b', category: 'General', active: false, seo_keywords: null },
    {
      ...{ name: 'c', category: 'General', active: false, subcategory: null },
      ...{ seo_title: null, seo_description: null, seo_keywords: null, online: false },
    },
  ])
})
