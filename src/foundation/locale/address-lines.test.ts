/*
 * Checks which fields of differently stored addresses become lines, and in what order.
 */
import { expect, test } from 'vitest'
import { formatAddressLines } from './address-lines'

// A blank city falls through to town; the number 100 is dropped, since only strings count.
test.each([
  ['1 High Street', []],
  [{ city: ' ', town: 'Thika', zip: 100, country_code: 'KE' }, ['Thika', 'KE']],
  // As the storefront's checkout stores it.
  [
    { fullName: 'Amina', email: 'a@shop.test', address: 'Moi Ave 1', city: 'Nairobi', postalCode: '00100' },
    ['Amina', 'Moi Ave 1', 'Nairobi, 00100'],
  ],
])('the lines of the address %j', (address, lines) => {
  expect(formatAddressLines(address)).toEqual(lines)
})
