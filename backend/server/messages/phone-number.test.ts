import { expect, test } from 'vitest'
import { internationalNumber } from './phone-number.ts'

test.each([
  ['0712 345 678', 'Kenya', '+254712345678'],
  ['(415) 555-2671', 'US', '+14155552671'],
  ['+44 7911 123456', 'Kenya', '+447911123456'],
  ['0712-345678', null, '0712345678'],
])('%s in %s is sent to %s', (typed, country, sent) => {
  expect(internationalNumber(typed, country)).toBe(sent)
})
