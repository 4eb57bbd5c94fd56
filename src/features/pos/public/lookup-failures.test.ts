/*
 * Checks which message a visitor gets for each kind of failed lookup.
 */
import { expect, test } from 'vitest'
import { explainLookupFailure } from './lookup-failures'

// The first failure also says "auth", so it passes only while the code is judged before the
// message.
test.each([
  [{ code: 'PGRST116', message: 'auth' }, /^Transaction not found/],
  [{ code: '22P02', message: 'invalid input syntax for type uuid: "x"' }, /^Transaction not found/],
  [{ code: 'PGRST301', message: 'JWT expired' }, /^Unable to access transaction/],
  [new TypeError('Failed to fetch'), /^Network error/],
  [new TypeError('Load failed'), /^Network error/],
  [new Error('statement timeout'), /^Failed to load transaction data/],
])('%o', (failure, told) => {
  expect(explainLookupFailure(failure)).toMatch(told)
})
