import { expect, test } from 'vitest'
import { spendLimit } from './organisation-rules'

test.each([
  ['10,000', 1_000_000],
  ['12,50', 1250],
  [' ', null],
  ['ten', undefined],
  ['-5', undefined],
])('a spending limit typed as "%s" is %s in cents', (text, cents) => {
  expect(spendLimit.safeParse(text).data).toBe(cents)
})
