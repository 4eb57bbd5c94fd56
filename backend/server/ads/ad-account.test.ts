/*
 * Pins down what `pageKeysIn` takes from links of any shape: whole ids first, then 8-digit name
 * endings, in lower case.
 */
import { expect, test } from 'vitest'
import { pageKeysIn } from './ad-account.ts'

const id = '0f8fad5b-d9cb-469f-a165-70867728950e'

test.each([
  ['https://shop.example/product/green-tea-0f8fad5b?from=ad', ['0f8fad5b']],
  [{ link: `https://shop.example/p/${id}`, more: ['/product/TEA-ABCDEF01/'] }, [id, 'abcdef01']],
  ['/product/abcdef01 /product/tea-abcdef01-large /tea-abcdef01', []],
  [null, []],
])('the product pages in %j', (links, keys) => {
  expect(pageKeysIn(links)).toEqual(keys)
})

test('a long text that nearly names pages is read once', () => {
  // At 1.8 million characters, a pattern that started over at each hyphen would take far too long.
  expect(pageKeysIn(`/product/${'-abcdef01'.repeat(200_000)}-x`)).toEqual([])
})
