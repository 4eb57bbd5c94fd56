/*
 * Checks what replacements count for when the returned goods were bought at a discount.
 */
import { expect, test } from 'vitest'
import { exchangeWorth } from './return-rules'

const cap = { product_id: 'cap', quantity: 1, price: 50 }
/** Bought at a tenth less. */
const returned = [
  { product_id: 'shirt', quantity: 1, price: 100, paid: 90 },
  { ...cap, paid: 45 },
]

// An even swap counts what was paid, so the shirt is worth 90 and both together 90 + 45 = 135. The
// dearer shirt counts its full 110, and two caps for one count 2 × 50 = 100.
test.each([
  ['another size and another product', [{ product_id: 'shirt', quantity: 1, price: 100 }], 90],
  ['a dearer size', [{ product_id: 'shirt', quantity: 1, price: 110 }], 110],
  ['two of one', [{ ...cap, quantity: 2 }], 100],
  ['all the same', [cap, { product_id: 'shirt', quantity: 1, price: 100 }], 135],
])('of discounted goods, %s', (_, replacements, worth) => {
  // Never among the returned goods, so it adds its full 45 whatever the other products do.
  const mug = { product_id: 'mug', quantity: 1, price: 45 }
  expect(exchangeWorth(returned, [...replacements, mug])).toBe(worth + 45)
})
