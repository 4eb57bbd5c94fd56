/*
 * Checks that a variant joins the product's name unless it is null, "Default" or already there as
 * a whole word.
 */
import { expect, test } from 'vitest'
import { itemNameOf } from './item-name'

test.each([
  ['Tee', 'Large / Blue', 'Tee – Large / Blue'],
  ['Tee – Large', 'Large', 'Tee – Large'],
  ['Shirt', 'S', 'Shirt – S'],
  ['Mug', 'Default', 'Mug'],
  ['Mug', null, 'Mug'],
])('%s in the variant %s is shown as %s', (product, variant, shown) => {
  expect(itemNameOf(product, variant)).toBe(shown)
})
