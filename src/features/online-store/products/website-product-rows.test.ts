/*
 * Checks the rules that decide what gets written: which rows can be featured, which sizes go
 * offline along with others, and which price fields a form sends. The price cases run the whole
 * path from database item to row, form values, parsed details and changes.
 */
import { expect, test } from 'vitest'
import { changedDetails, toDetailsFormValues, websiteDetailsSchema } from './website-details'
import { planFeaturing, sizesBeside, toWebsiteProductRow } from './website-product-rows'

const row = (id: string, websiteEnabled = true, featured = false) => ({
  id,
  productId: id,
  websiteEnabled,
  featured,
})

// Two of four places are free. Of the four rows not yet featured, three are online, and the first
// two of those are taken, which leaves two skipped.
test('featuring fills the remaining places with online rows, in the order of selection', () => {
  const selected = [row('offline', false), row('c'), row('featured', true, true), row('a'), row('b')]
  expect(planFeaturing(selected, 2)).toEqual({ rows: [row('c'), row('a')], skipped: 2 })
  expect(planFeaturing(selected, 4)).toMatchObject({ refusal: { title: 'Feature Limit Reached' } })
  expect(planFeaturing([row('offline', false)], 0)).toMatchObject({ refusal: { title: 'Action Skipped' } })
})

test('a size that isn’t selected goes offline with those of its product that are', () => {
  const sizes = ['s', 'm', 'l'].map((id) => ({ ...row(id), productId: 'shirt' }))
  expect(sizesBeside(sizes.slice(0, 1), [...sizes, row('cap')])).toBe(2)
  expect(sizesBeside([...sizes, row('cap')], [...sizes, row('cap')])).toBe(0)
})

// An untouched price writes nothing, and typing the base price of 650 writes 0. Every real change
// also clears the sale price.
test.each([
  [500, '500.00', '500', {}],
  [500, '500.00', '550', { online_price: 550, online_sale_price: null }],
  [500, '500.00', '650', { online_price: 0, online_sale_price: null }],
  // It would count once the price is higher.
  [700, '650.00', '800', { online_price: 800, online_sale_price: null }],
])(
  'with a sale price of %d, a mug of 650 shows %s, and %s typed in its place writes %j',
  (sale, shown, typed, expected) => {
    // Only the fields that matter to the price and name are given, hence the cast below.
    const item = {
      name: 'Mug',
      variant_name: 'Default',
      price: 650,
      online_price: null,
      online_sale_price: sale,
    }
    const product = toWebsiteProductRow(item as Parameters<typeof toWebsiteProductRow>[0])
    const shownValues = toDetailsFormValues(product)
    expect(shownValues.online_price).toBe(shown)
    const details = websiteDetailsSchema.parse({ ...shownValues, online_price: typed })
    expect(changedDetails(product, details)).toEqual(expected)
  },
)
