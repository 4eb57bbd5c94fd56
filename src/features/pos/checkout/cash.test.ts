/*
 * Checks which round sums are suggested; 500 itself is left out, being no more than the total.
 */
import { expect, test } from 'vitest'
import { likelyCash } from './cash'

test.each([
  [0, []],
  [3.4, [4, 5, 10]],
  [500, [600, 1000]],
  [4030, [4100, 4200, 4500, 5000]],
])('for %d a customer is likely to hand over %j', (total, sums) => {
  expect(likelyCash(total)).toEqual(sums)
})
