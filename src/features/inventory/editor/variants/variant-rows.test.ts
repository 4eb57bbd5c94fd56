/*
 * Checks the rules for variant rows as plain functions, without a form or a rendered editor. Most
 * validation cases start from one valid row and change only what the case is about, so each
 * expected error comes from that change. The other tests cover the move of the default, the margin
 * and what is submitted.
 */
import { expect, test } from 'vitest'
import {
  blankVariant,
  type RowErrors,
  type VariantRow,
  validateProductVariants,
  variantMargin,
  variantsSubmission,
  withoutRow,
} from './variant-rows'

/**
 * Valid as it stands: the price of 10 is above the cost of 5, and there are 5 in stock. Each call
 * draws a new key from blankVariant.
 */
const row = (changes: Partial<VariantRow> = {}): VariantRow => ({
  ...blankVariant(false),
  sku: 'A',
  name: 'Red',
  price: 10,
  cost_price: 5,
  stock: 5,
  ...changes,
})
/**
 * Rows tracked by barcode count as 2 units whatever their stock says, which tells the two sources
 * apart.
 */
const check = (rows: VariantRow[], stored: VariantRow[] = []) =>
  validateProductVariants(
    { name: ' ', category: 'c', image: '' },
    rows,
    (one) => (one.tracking_mode === 'barcode' ? 2 : (one.stock ?? 0)),
    { details: { image: '' }, rows: stored },
  )

// A price of 0 breaks two rules, and the message about the cost of 5 replaces the one about zero.
test.each<[string, Partial<VariantRow>, RowErrors]>([
  ['all is well', { threshold: 5 }, {}],
  ['blanks', { sku: ' ', name: ' ' }, { sku: 'SKU is required', name: 'Variant name is required' }],
  [
    'nothing typed',
    { price: null, cost_price: null },
    {
      price: 'Selling price must be greater than 0',
      cost_price: 'Cost price is required for accounting',
    },
  ],
  ['a price below the cost', { price: 0 }, { price: 'Selling price cannot be less than cost price' }],
  [
    'no cost',
    { cost_price: 0 },
    { cost_price: 'Cost price must be greater than 0 — it drives cost of goods sold and margin' },
  ],
  ['a threshold above the stock', { threshold: 6 }, { threshold: 'Threshold cannot exceed stock (5 items)' }],
  [
    'a threshold above the units',
    { tracking_mode: 'barcode', threshold: 3 },
    { threshold: 'Threshold cannot exceed stock (2 items)' },
  ],
  [
    'half an address',
    { image: 'red.png' },
    { image: 'Enter the whole address of the picture, beginning with https://' },
  ],
])('%s', (_, changes, errors) => {
  const one = row(changes)
  // A row without errors has no entry in the map, hence the empty object.
  expect(check([one]).rows.get(one.key) ?? {}).toEqual(errors)
})

test('a variant that has run low does not hold up the save', () => {
  // The copy below keeps this row's key, by which validation finds the stored values.
  const low = row({ stock: 1, threshold: 5 })
  expect(check([{ ...low, price: 11 }], [low]).rows.size).toBe(0)
})

test('SKUs are compared without blanks and capitals, empty ones not at all', () => {
  const { rows } = check([row({ sku: 'ab-1' }), row({ sku: ' AB-1 ' }), row({ sku: '' }), row({ sku: '' })])
  expect([...rows.values()].map(({ sku }) => sku)).toEqual([
    'SKU must be unique across all variants',
    'SKU must be unique across all variants',
    'SKU is required',
    'SKU is required',
  ])
})

test('when the default row goes the first one left takes its place', () => {
  const rows = [row({ is_default: true }), row(), row()]
  const left = withoutRow(rows, rows[0]?.key ?? '')
  expect(left.map(({ is_default }) => is_default)).toEqual([true, false])
})

// For example, (8 - 10) / 10 is -20 %; a cost of 0 can't be divided by.
test.each([
  [15, 10, 50],
  [8, 10, -20],
  [10, 0, undefined],
  [null, 5, undefined],
])('a price of %s at a cost of %s has a margin of %s', (price, cost, percent) => {
  expect(variantMargin(price, cost)?.percent).toBe(percent)
})

test('tags are parted at commas, but stored ones stay as they are', () => {
  const details = {
    name: 'Shirt',
    category: 'c',
    subcategory: '',
    image: '',
    hasUploadedImage: false,
    brand: '',
    is_online_enabled: true,
    google_product_category: '',
    meta_product_category: '',
    tags: 'summer, , sale,',
  }
  // One unnamed row still counts as a variant, because a blank one comes with a condition
  // attribute.
  const submitted = variantsSubmission(null, details, [blankVariant(true)]).details
  expect(submitted).toMatchObject({ tags: ['summer', 'sale'], has_variants: true })
  expect(submitted).not.toHaveProperty('description')
})
