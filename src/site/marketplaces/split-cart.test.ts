/*
 * Pins how splitCart rounds, since the sellers' payouts and the commission must account for every
 * cent.
 */
import { expect, test } from 'vitest'
import { splitCart } from './split-cart'

// At 1 basis point the lines owe 0.58, 0.84 and 1.26 cents; each is rounded down, so only the
// third pays a cent.
test.each([
  [500, [5510, 7980, 11970], 1340],
  [1250, [5075, 7350, 11025], 3350],
  [1, [5800, 8400, 12599], 1],
])('at %i basis points the sellers keep %j', (rate, payouts, commission) => {
  const split = splitCart(rate)
  expect([split.lines.map((line) => line.payout), split.commission]).toEqual([payouts, commission])
})
