/*
 * Checks what the product editor sends when it is saved, for the form of a single-variant product
 * and for the editor of all variants. The tests build a draft from loaded values, alter a few
 * fields and compare the resulting write. Unchanged fields must stay out of it, and a changed
 * price or counted stock must carry the figures that were on screen when the editor opened. New
 * products and new variants are sent whole instead.
 */
import { describe, expect, test } from 'vitest'
import type { ProductDetail, VariantDetail } from '@/services/products/product-records'
import {
  detailsDraftOf,
  newProduct,
  newProductWithVariants,
  type ProductFormSubmission,
  type ProductFormValues,
  productChanges,
  productWithVariantsChanges,
  variantDraftOf,
} from './editor-submissions.ts'

/**
 * What the form held when it opened. The spreads only group the fields; the result is one flat
 * object.
 */
const LOADED: ProductFormValues = {
  ...{ name: 'Mug', sku: 'MUG', category: 'c1', subcategory: 's1', image: 'https://x.test/a.png', brand: '' },
  ...{ price: 9, cost_price: 4, stock: 10, threshold: 2, barcode: '12345678', barcode_type: 'EAN8' },
  ...{ tracking_mode: 'quantity', is_online_enabled: true, gtin: '', condition: 'new', mpn: 'M1' },
  ...{
    weight_grams: 0,
    dimensions_cm: '',
    google_product_category: '',
    meta_product_category: '',
    tags: ['a'],
  },
}
/**
 * Whatever `changes` names is the whole difference from the loaded values. It is spread last, so a
 * test can replace `_loaded` as well.
 */
const edited = (changes: Partial<ProductFormSubmission>): ProductFormSubmission => ({
  ...LOADED,
  _loaded: LOADED,
  _changes: [],
  ...changes,
})

/**
 * The 3 raises come back as `raises_shown` in each write that carries a stock.
 */
const ITEM = { variant_id: 'v1', stock_raises: 3 }

describe('the editor of a product sold in one form', () => {
  // Each row has a title, the edits, and the expected product and variant parts. Name and text
  // belong to the product, price and MPN to its variant. A new price brings both old prices along,
  // even though the cost is the same, and an emptied MPN becomes null. With `hasCount`, a stock of
  // 10 is sent although 10 was shown. A change to tracking by barcode drops the shared code and
  // sends no stock, despite the 2 in the form.
  test.each<[string, Partial<ProductFormSubmission>, object, object[]]>([
    ['nothing', {}, {}, []],
    ['the name', { name: 'Cup' }, { name: 'Cup' }, []],
    [
      'the price, the MPN emptied',
      { price: 11, mpn: '' },
      {},
      [{ price: 11, mpn: null, prices_shown: { price: 9, cost_price: 4 } }],
    ],
    ['the stock', { stock: 7 }, {}, [{ stock: 7, stock_shown: 10, raises_shown: 3, held_shown: 0 }]],
    [
      'a count that is the number shown',
      { hasCount: true },
      {},
      [{ stock: 10, stock_shown: 10, raises_shown: 3, held_shown: 0 }],
    ],
    [
      'the way of tracking',
      { tracking_mode: 'barcode', stock: 2 },
      {},
      [{ tracking_mode: 'barcode', barcode: null }],
    ],
    [
      'the text',
      { description: '<p>New</p>', description_blocks: { blocks: [] } },
      { description: '<p>New</p>', description_blocks: { blocks: [] } },
      [],
    ],
  ])('sends %s alone when that was changed', (_, changes, product, variants) => {
    const write = productChanges(ITEM, edited(changes))
    // The id is added to each expected variant here. Where the list is empty, no variant may be
    // sent at all, not even one with just its id.
    expect(write).toEqual({ product, variants: variants.map((variant) => ({ ...variant, id: 'v1' })) })
  })

  test('leaves the number of units standing when they are to be counted by hand', () => {
    const _loaded: ProductFormValues = { ...LOADED, tracking_mode: 'barcode' }
    const sent = (stock: number) => productChanges(ITEM, edited({ _loaded, barcode: '', stock })).variants
    // The stock is still the 10 that was loaded, so only the way of tracking goes out. Entering 0
    // is a real count and is sent with the 10 it replaces.
    expect(sent(10)).toEqual([{ id: 'v1', tracking_mode: 'quantity' }])
    expect(sent(0)).toEqual([
      { id: 'v1', tracking_mode: 'quantity', stock: 0, stock_shown: 10, raises_shown: 3, held_shown: 0 },
    ])
  })

  test('registers a new product’s units in place of a stock and a shared code', () => {
    // The form still holds a stock of 10 and a shared barcode from `LOADED`; the write must turn
    // them into 0 and null and pass on the two unit codes.
    const { variants } = newProduct(edited({ tracking_mode: 'barcode', _scannedBarcodes: ['A', 'B'] }))
    expect(variants).toMatchObject([
      { name: 'Default', stock: 0, barcode: null, scannedBarcodes: ['A', 'B'], weight_grams: 0 },
    ])
  })
})

/**
 * Many fields are null, as a stored variant may have them. The missing cost price shows up in the
 * tests below as 0 in `prices_shown`.
 */
const VARIANT: VariantDetail = {
  ...{
    id: 'v1',
    store_id: 's',
    product_id: 'p',
    sku: 'A',
    name: 'Red',
    variant_attributes: { Colour: 'Red' },
  },
  ...{ is_default: true, is_active: null, price: 5, cost_price: null, tracking_mode: null, barcode: null },
  ...{
    barcode_type: null,
    gtin: '400',
    mpn: null,
    condition: 'used',
    weight_grams: null,
    dimensions_cm: null,
  },
  ...{
    image: null,
    deleted_at: null,
    created_at: '',
    updated_at: null,
    inventory: { stock: 4, threshold: 1, raises: 3 },
  },
}
const PRODUCT: ProductDetail = {
  ...{
    id: 'p',
    store_id: 's',
    name: 'Shirt',
    brand: null,
    category_id: 'c1',
    subcategory_id: null,
    image: null,
  },
  ...{ description: 'Old', description_blocks: null, tags: null, has_variants: true, is_active: true },
  ...{ is_online_enabled: null, online_name: null, online_description: null, online_price: null },
  ...{ online_sale_price: null, featured: null, seo_title: null, seo_description: null, seo_keywords: null },
  ...{ google_product_category: null, meta_product_category: null, deleted_at: null, created_at: '' },
  ...{ updated_at: null, categories: null, media: [] },
  variants: [VARIANT, { ...VARIANT, id: 'v2', sku: 'B', is_default: false }],
}

describe('the editor of all variants', () => {
  const drafts = PRODUCT.variants.map(variantDraftOf)
  // Destructured items may be undefined to the compiler, and the check narrows them for all the
  // tests below.
  const [first, second] = drafts
  if (!first || !second) throw new Error('two variants are needed')

  test('sends what changed of each, the new ones whole, and which ones it knew', () => {
    // Without an id the draft counts as a new variant. It keeps the GTIN and the condition of the
    // one it was copied from.
    const added = { ...second, id: undefined, sku: 'C', stock: 3 }
    const details = { ...detailsDraftOf(PRODUCT), brand: 'Loom' }
    const write = productWithVariantsChanges(PRODUCT, details, [{ ...first, stock: 6, price: 7 }, added])
    // The known ids come from the loaded product, not from the drafts: v2 is listed although its
    // draft was left out, and the new variant has no id to list.
    expect(write.product).toEqual({ brand: 'Loom', has_variants: true, known_variant_ids: ['v1', 'v2'] })
    const prices_shown = { price: 5, cost_price: 0 }
    expect(write.variants).toEqual([
      { id: 'v1', price: 7, prices_shown, stock: 6, stock_shown: 4, raises_shown: 3, held_shown: 0 },
      expect.objectContaining({ sku: 'C', stock: 3, gtin: '400', condition: 'used' }),
    ])
    const counted = productWithVariantsChanges(PRODUCT, details, [{ ...first, hasCount: true }])
    expect(counted.variants).toEqual([{ id: 'v1', stock: 4, stock_shown: 4, raises_shown: 3, held_shown: 0 }])
    // One draft remains, so `has_variants` turns false although the product was loaded with true.
    // An untouched variant is still sent, with nothing but its id.
    const untouched = productWithVariantsChanges(PRODUCT, detailsDraftOf(PRODUCT), [first])
    expect(untouched).toEqual({
      product: { has_variants: false, known_variant_ids: ['v1', 'v2'] },
      variants: [{ id: 'v1' }],
    })
  })

  test('clears a picture that was uploaded and removed again', () => {
    // The loaded product has no picture and neither has the draft, so comparing the two finds no
    // difference. The stored upload alone is the reason to send null.
    const details = { ...detailsDraftOf(PRODUCT), _storedImage: 'https://x.test/a.png' }
    expect(productWithVariantsChanges(PRODUCT, details, drafts).product).toMatchObject({ image: null })
  })

  // The columns are the sizes' pictures before the save and what is written for each: null clears
  // a picture, undefined leaves it alone. In the last row the first size keeps its copy of "old",
  // because the other size has a picture of its own.
  test.each([
    ['drops the copies that all sizes have of a picture that is replaced', ['old', 'old'], [null, null]],
    ['drops the copy that only the first size has of it', ['old', null], [null, undefined]],
    ['leaves sizes with pictures of their own alone', ['old', 'blue'], [undefined, undefined]],
  ])('%s', (_, own, written) => {
    const variants = PRODUCT.variants.map((variant, at) => ({ ...variant, image: own[at] ?? null }))
    const product = { ...PRODUCT, image: 'old', variants }
    const details = { ...detailsDraftOf(product), image: 'new' }
    const write = productWithVariantsChanges(product, details, variants.map(variantDraftOf))
    expect(write.variants.map(({ image }) => image)).toEqual(written)
  })

  test('puts the default variant of a new product first', () => {
    // C is the last row but the default, so it moves to the front, and A and B follow in the order
    // they had.
    const rows = [{ ...first, is_default: false }, second, { ...second, sku: 'C', is_default: true }]
    const { variants } = newProductWithVariants(detailsDraftOf(PRODUCT), rows)
    expect(variants.map(({ sku, is_default }) => [sku, is_default])).toEqual([
      ['C', true],
      ['A', false],
      ['B', false],
    ])
  })
})
