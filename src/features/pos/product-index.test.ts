import { expect, test } from 'vitest'
import type { TillProduct } from '@/services/products/till-products'
import { indexOf } from './product-index'

const EAN = '4006381333948'
const row = (variant_id: string, barcode: string | null, gtin: string | null) =>
  ({ variant_id, barcode, gtin }) as TillProduct
const red = row('red with a label', 'L-1', EAN)
const rose = row('rose', null, EAN)
const gold = row('gold', EAN, null)

test.each([
  ['the maker’s code of all', [red, rose], [red, rose]],
  ['the barcode of one, and all that others have', [red, rose, gold], [gold, rose]],
  ['both codes of one', [row('both', EAN, EAN)], [row('both', EAN, EAN)]],
])('a scanned code is %s', (_, products, found) => {
  expect(indexOf(products).byCode.get(EAN)).toEqual(found)
})
