/*
 * Checks the order of sizes within one product: by amount across units, by clothing size, by size
 * in words, and by first appearance for options that are no sizes.
 */
import { expect, test } from 'vitest'
import { inSizeOrder } from './size-order'

test.each([
  [
    ['1 kg', '250 g', '500 g'],
    ['250 g', '500 g', '1 kg'],
  ],
  [
    ['1,5 l', '75 cl', '330ml', '1 l'],
    ['330ml', '75 cl', '1 l', '1,5 l'],
  ],
  [
    ['L', 'M', '2XL', 'S', 'XL', 'XS'],
    ['XS', 'S', 'M', 'L', 'XL', '2XL'],
  ],
  [
    ['Large', 'Medium', 'Small'],
    ['Small', 'Medium', 'Large'],
  ],
  [
    ['Red / L', 'Blue / S', 'Red / S', 'Blue / M'],
    ['Red / S', 'Red / L', 'Blue / S', 'Blue / M'],
  ],
  [
    ['Single', 'Double', 'King', '2 m'],
    ['2 m', 'Single', 'Double', 'King'],
  ],
])('%j becomes %j', (given, ordered) => {
  const rows = given.map((variant_name) => ({ product_id: 'a', variant_name }))
  // "1 g" is smaller than the other weights, yet must stay last because it belongs to another
  // product.
  const others = [{ product_id: 'b', variant_name: '1 g' }]
  expect(inSizeOrder([...rows, ...others]).map(({ variant_name }) => variant_name)).toEqual([
    ...ordered,
    '1 g',
  ])
})
