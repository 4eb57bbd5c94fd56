/*
 * Checks that a list survives being written to a URL and read back, and that unusable values fall
 * back to defaults.
 */
import { expect, test } from 'vitest'
import { readListAddress, writeListAddress } from './list-address'

test('a list is found again from its URL, and a plain one has none', () => {
  const list = {
    search: 'tea',
    categories: ['Kitchen & Dining', 'Beverages'],
    brands: ['Chai Ridge'],
    minPrice: '200',
    maxPrice: '1500.5',
    inStockOnly: false,
    sort: 'price_asc',
    page: 3,
    nearby: true,
    deliveryOnly: true,
  }
  // Going through text also tests the encoding of `&`.
  expect(readListAddress(new URLSearchParams(writeListAddress(list).toString()))).toEqual(list)
  const plain = readListAddress(new URLSearchParams('min=cheap&max=-1&page=0'))
  expect(writeListAddress(plain).toString()).toBe('')
})
