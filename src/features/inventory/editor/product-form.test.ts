/*
 * Tests the product form from opening to payload: the schema's messages, the profit preview and
 * what is submitted. Helpers run the real functions in the order the editor would, loading a form,
 * changing some fields, then validating or submitting it. Both the stored values and the changed
 * ones are passed along, as several rules and all change lines depend on the difference between
 * them. Unit counts are plain numbers here, so no queries or rendering are involved.
 */
import { expect, test } from 'vitest'
import type { InventoryItem } from '@/services/products/product-records'
import { keptShare } from '@/services/settings/tax-settings-service'
import { openedImage } from './media/image-address'
import {
  loadProductForm,
  type ProductInput,
  productSchema,
  productSubmission,
  profitPreviewOf,
} from './product-form'

/**
 * A new product's defaults with just enough filled in to validate. The threshold and the barcode
 * stay blank, so a case that sets either one is a change from the stored values and gets checked.
 */
const good: ProductInput = {
  ...loadProductForm(null),
  name: 'Mug',
  sku: 'M-1',
  category: 'c1',
  price: '12.50',
  cost_price: '8',
  stock: 5,
}
/**
 * Flattens the issues to one message per field path. A second issue on the same path would replace
 * the first, and valid input gives an empty object.
 */
const errorsOf = (input: ProductInput, stored: ProductInput, units = 0) => {
  const { error } = productSchema({ stored: () => stored, countUnits: () => units }).safeParse(input)
  return Object.fromEntries(error?.issues.map(({ path, message }) => [path.join('.'), message]) ?? [])
}

// Each case holds the changes to `good` and the complete set of errors expected, so an additional
// message on another field fails the case too.
test.each<[string, Partial<ProductInput>, Record<string, string>]>([
  ['all is well, no stock included', { stock: 0, name: ' ' }, {}],
  [
    'a price below the cost',
    { price: '10', cost_price: '12' },
    {
      price:
        'Warning: Selling price is below cost price (negative margin). To sell at a loss, use Bulk Edit.',
    },
  ],
  ['no price to speak of', { price: '0' }, { price: 'Price must be greater than 0' }],
  [
    'a cost in thousandths',
    { price: '20', cost_price: '1.375' },
    { cost_price: 'Cost price can have at most 2 decimals' },
  ],
  ['a price and a cost per gram', { price: '0.014', cost_price: '0.004' }, {}],
  ['words for a cost', { cost_price: 'ten' }, { cost_price: 'Cost price must be a number' }],
  [
    'no cost',
    { cost_price: '0' },
    {
      cost_price:
        'Cost price must be greater than 0 — it drives cost of goods sold, margin and inventory valuation',
    },
  ],
  ['a threshold above the stock', { threshold: 8 }, { threshold: 'Threshold cannot exceed stock (5 items)' }],
  [
    'a threshold above the units',
    { threshold: 4, tracking_mode: 'barcode', stock: null },
    { threshold: 'Threshold cannot exceed stock (3 items)' },
  ],
  [
    'a barcode for the stock',
    { stock: 96385074 },
    { stock: 'The stock looks like a barcode. Enter how many there are.' },
  ],
  ['a short barcode', { barcode: 'AB123' }, { barcode: 'Barcode must be between 6-14 characters' }],
  [
    'a barcode with a hyphen',
    { barcode: '123-456' },
    { barcode: 'Barcode must contain only letters and numbers' },
  ],
  [
    'half an address',
    { image: openedImage('mug.png') },
    { image: 'Enter the whole address of the picture, beginning with https://' },
  ],
])('%s', (_, changes, errors) => {
  // The unit count of 3 matters only in barcode mode: there a threshold of 4 is too high, while in
  // quantity mode the limit is the typed stock of 5.
  expect(errorsOf({ ...good, ...changes }, good, 3)).toEqual(errors)
})

// Some limits apply only to a value that changed. A stored threshold of 5 may stay while the stock
// falls from 2 to 1, but typing 4 is a new threshold and is held against the stock of 2.
test('goods that have run low, or carry an odd code, can be repriced and counted as they are', () => {
  const low = { ...good, stock: 2, threshold: 5, barcode: 'AB-1' }
  expect(errorsOf({ ...low, price: '14', stock: 1 }, low)).toEqual({})
  expect(errorsOf({ ...low, threshold: 4 }, low)).toHaveProperty('threshold')
})

test('an untouched new product names all that is missing', () => {
  const empty = loadProductForm(null)
  expect(Object.keys(errorsOf(empty, empty)).sort()).toEqual([
    'category',
    'cost_price',
    'name',
    'price',
    'sku',
    'stock',
  ])
})

test('the profit shows once both amounts are there', () => {
  expect(profitPreviewOf('12', '')).toBeNull()
  expect(profitPreviewOf('12', '8')).toEqual({
    profit: 4,
    margin: (4 / 12) * 100,
    markup: 50,
  })
})

// At 16% tax included, 1,160 holds 1,000 without tax, and less the cost of 600 that leaves 400. If
// tax is not included or not calculated, the whole price counts: 1,160 - 600 = 560.
test.each([
  [{ prices_include_tax: true }, 400],
  [{ prices_include_tax: true, auto_calculate_tax: false }, 560],
  [{ prices_include_tax: false }, 560],
])('with taxes as %o a price of 1,160 earns %s', (settings, profit) => {
  const kept = keptShare({ default_tax_rate: 16, auto_calculate_tax: true, ...settings })
  expect(profitPreviewOf('1160', '600', kept)?.profit).toBeCloseTo(profit)
})

/**
 * Has a price finer than two decimals, a tag with a comma in it and a GTIN found only among the
 * attributes. Each of them would be altered or lost by a careless trip through the form's text
 * fields.
 */
const stored = {
  name: 'Mug',
  sku: 'M-1',
  category_id: 'c1',
  price: 12.345,
  cost_price: 8,
  stock: 0,
  threshold: 0,
  barcode: null,
  tags: ['tea, coffee', 'gift'],
  variant_attributes: { gtin: '4006381333931' },
} as unknown as InventoryItem
const formatPrice = (amount: number | null) => `$${amount}`
const submit = (product: InventoryItem | null, changes: Partial<ProductInput>) => {
  const opened = loadProductForm(product)
  const input = { ...opened, scannedBarcodes: ['U1', 'U2'], ...changes }
  return productSubmission({ input, stored: opened, product, unitCount: 2, formatPrice })
}

// `_loaded` went through the same conversion as the new values, so fields nobody touched must
// compare equal, and the tag "tea, coffee" must not be split in two.
test('an edited product differs from the opened one in what was typed alone', () => {
  const { _loaded, _changes, ...values } = submit(stored, { name: 'Cup', price: '13' })
  expect(_changes).toEqual(['Product name updated to "Cup"', 'Price updated to $13'])
  expect(values).toEqual({ ..._loaded, name: 'Cup', price: 13 })
  expect(values).toMatchObject({ tags: ['tea, coffee', 'gift'], gtin: '4006381333931', stock: 0 })
  expect(submit(stored, { barcode: '12345678' })._changes).toEqual(['Barcode added: 12345678'])
})

test('a new product brings its units only where they have codes of their own', () => {
  expect(submit(null, { name: 'Mug', barcode: '12345678', tags: ' a ,,b, ' })).toMatchObject({
    _changes: ['Product "Mug" created successfully', 'Barcode 12345678 added'],
    tags: ['a', 'b'],
  })
  expect(submit(null, { tracking_mode: 'barcode', barcode: '12345678' })._changes).toHaveLength(1)
  // Switching a counted product to barcodes replaces its count of 50 with the 2 units known, and
  // the change line says so.
  expect(submit({ ...stored, stock: 50 }, { tracking_mode: 'barcode' })._changes).toEqual([
    'Stock updated from 50 to 2',
  ])
  expect(submit(null, {})).not.toHaveProperty('_scannedBarcodes')
  expect(submit(null, { tracking_mode: 'barcode' })._scannedBarcodes).toEqual(['U1', 'U2'])
})
