/*
 * Checks the rules of the variants form through its schema, its markup calculation and its
 * submission. Most cases start from a valid row, change a few values and compare the complete set
 * of messages, so an unexpected extra message fails as well. A stored row is matched by its key,
 * which is why tests about saved variants spread an existing row, while a second call of `row`
 * makes a new one.
 */
import { expect, test } from 'vitest'
import { openedImage } from '../media/image-address'
import {
  blankVariant,
  openedVariants,
  type VariantRow,
  variantMarkup,
  variantsSchema,
  variantsSubmission,
} from './variants-form'

/**
 * A row that passes each check: the price is above the cost, and there are 5 in stock. Every call
 * gets a fresh key from `blankVariant`.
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
/** The messages of each row, by field. */
const errorsOf = (variants: VariantRow[], stored: VariantRow[] = []) => {
  // The stored rows are what the schema compares with; without the second argument each row counts
  // as new.
  const schema = variantsSchema({
    stored: () => ({ image: openedImage(null), variants: stored }),
    // Rows tracked by barcode have 2 units here whatever their stock says, which shows that the
    // threshold is held against the counted units.
    countStock: (one) => (one.tracking_mode === 'barcode' ? 2 : (one.stock ?? 0)),
  })
  // Messages about the product itself have no row number as the second part of their path, so the
  // filter below drops them. The one blank option adds none.
  const { error } = schema.safeParse({ ...openedVariants(null), name: ' ', category: 'c', variants })
  return variants.map((_, at) =>
    Object.fromEntries(
      error?.issues
        .filter(({ path }) => path[1] === `${at}`)
        .map(({ path, message }) => [path[2], message]) ?? [],
    ),
  )
}

// Every case gives the changes to the valid row and all messages expected from them. A threshold
// of 5 equals the stock and passes, 6 does not. The price of 0 breaks two rules, and the message
// about the cost of 5 replaces the one about being greater than 0.
test.each<[string, Partial<VariantRow>, Record<string, string>]>([
  ['all is well', { threshold: 5 }, {}],
  ['blanks', { sku: ' ', name: ' ' }, { sku: 'SKU is required', name: 'Variant name is required' }],
  [
    'nothing typed',
    { price: null, cost_price: null },
    {
      price: 'Enter the selling price, such as 1250 or 12.50',
      cost_price: 'Cost price is required for accounting',
    },
  ],
  [
    'a price below the cost',
    { price: 0 },
    { price: 'Selling price cannot be less than cost price. To sell at a loss, use Bulk Edit.' },
  ],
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
    'a barcode for the stock',
    { stock: 96385074 },
    { stock: 'The stock looks like a barcode. Enter how many there are.' },
  ],
  [
    'a unit’s code that nobody has added',
    { tracking_mode: 'barcode', typedCode: 'IMEI1' },
    { typedCode: 'Press “Add” to receive this unit, or empty the box' },
  ],
  [
    'two barcodes scanned into one field',
    { barcode: '40123455012345678900' },
    { barcode: 'Barcode can have at most 14 characters, and no spaces' },
  ],
  ['one left from before the pieces were counted', { typedCode: '12' }, {}],
  [
    'half an address',
    { image: openedImage('red.png') },
    { image: 'Enter the whole address of the picture, beginning with https://' },
  ],
])('%s', (_, changes, errors) => {
  expect(errorsOf([row(changes)])).toEqual([errors])
})

// The threshold of 5 was already above the stock of 1 when it was stored. Since it has not been
// changed, selling down to 0 must not produce a message.
test('a variant that has run low does not hold up the save', () => {
  const low = row({ stock: 1, threshold: 5 })
  expect(errorsOf([{ ...low, price: 11, stock: 0 }], [low])).toEqual([{}])
})

test('an emptied stock is no count of 0, but a new variant needs none', () => {
  const shelved = row()
  // Keeps the key of `shelved`, so the schema finds the stored stock of 5 behind the empty field.
  // `fresh` has another key and no stored stock to lose.
  const emptied = { ...shelved, stock: null }
  const fresh = row({ sku: 'B', stock: null })
  const missing = { stock: 'The stock is missing. Enter 0 if there is none.' }
  expect(errorsOf([emptied, fresh], [shelved])).toEqual([missing, {}])
})

test('SKUs are compared without blanks and capitals, empty ones not at all', () => {
  // The first two become the same key, ab-1. The two empty ones also share a key, but the check
  // for a missing SKU comes first and wins.
  const errors = errorsOf([row({ sku: 'ab-1' }), row({ sku: ' AB-1 ' }), row({ sku: '' }), row({ sku: '' })])
  expect(errors.map(({ sku }) => sku)).toEqual([
    'SKU must be unique across all variants',
    'SKU must be unique across all variants',
    'SKU is required',
    'SKU is required',
  ])
})

// From 10 to 15 is 5 more, or 50 percent of the cost; from 10 to 8 is -20 percent. A cost of 0 or
// a missing price gives null, which the optional access below turns into undefined.
test.each([
  [15, 10, 50],
  [8, 10, -20],
  [10, 0, undefined],
  [null, 5, undefined],
])('a price of %s at a cost of %s has a markup of %s', (price, cost, percent) => {
  expect(variantMarkup(price, cost)?.percent).toBe(percent)
})

// The blank product has a single unnamed variant, yet `has_variants` is true because that row
// carries a condition among its attributes.
test('tags are parted at commas, but stored ones stay as they are', () => {
  const input = { ...openedVariants(null), tags: 'summer, , sale,' }
  const submitted = variantsSubmission(null, input, '').details
  expect(submitted).toMatchObject({ tags: ['summer', 'sale'], has_variants: true })
  expect(submitted).not.toHaveProperty('description')
})

test('values of an option have to be generated or emptied before the product is saved', () => {
  const schema = variantsSchema({
    stored: () => ({ image: openedImage(null), variants: [] }),
    countStock: () => 5,
  })
  // Size matches what was generated and Cut holds only a blank, so neither is reported. Color has
  // gained Blue since, and the last option has values but no name. The array match also requires
  // that there are exactly two issues.
  const options = [
    { name: 'Size', values: 'S, M', generated: 'S, M' },
    { name: 'Color', values: 'Red, Blue', generated: 'Red' },
    { name: 'Cut', values: ' ' },
    { name: '', values: 'Linen' },
  ]
  const values = { ...openedVariants(null), name: 'Dress', category: 'c', options, variants: [row()] }
  expect(schema.safeParse(values).error?.issues).toMatchObject([
    { path: ['options', '1', 'values'], message: expect.stringMatching(/^Press/) },
    { path: ['options', '3', 'values'], message: expect.stringMatching(/^Name the option/) },
  ])
})
