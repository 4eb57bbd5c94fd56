/*
 * Checks which numbers get the country's code, and that one without a valid reading only loses its
 * spaces and punctuation.
 */
import { expect, test } from 'vitest'
import { internationalNumber } from './phone-number.ts'

test.each([
  ['0712 345 678', 'KE', '+254712345678'],
  ['(415) 555-2671', 'US', '+14155552671'],
  ['+44 7911 123456', 'KE', '+447911123456'],
  ['44 7911 123456', 'KE', '447911123456'],
  ['0712-345678', null, '0712345678'],
] as const)('%s in %s is sent to %s', (typed, country, sent) => {
  expect(internationalNumber(typed, country)).toBe(sent)
})
