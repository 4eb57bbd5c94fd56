/*
 * Checks `matchesPhone` with rows of stored number, typed search and expected answer. They cover
 * country codes, lost leading zeros and punctuation, and searches that must fail: too few digits,
 * letters, no stored number, or digits found only mid-number.
 */
import { expect, test } from 'vitest'
import { matchesPhone } from './matches-phone.ts'

test.each([
  ['712345678', '0712 345 678', true],
  ['712345678', '+254712345678', true],
  ['+254 712 345-678', '0712345678', true],
  ['0712345678', '254712345678', true],
  ['0712345678', '0712', true],
  ['0712345678', '0712345679', false],
  ['0712345678', '07', false],
  ['0771234567', '0712345', false],
  ['+254 771 234 567', '0712 345', false],
  ['+254 712 345 678', '0712 345', true],
  ['(04131) 3511019', '04131/3511019', true],
  ['+44 (0)7700 900123', '07700', true],
  ['0712345678', 'Ann 0712345678', false],
  [null, '0712345678', false],
])('%s is found by %s: %s', (phone, search, found) => {
  expect(matchesPhone(phone, search)).toBe(found)
})
