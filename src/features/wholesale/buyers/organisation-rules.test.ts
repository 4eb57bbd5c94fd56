/*
 * Pins down how a typed spend limit becomes cents and what the message about removing a branch
 * says.
 */
import { expect, test } from 'vitest'
import { removalMessage, spendLimit } from './organisation-rules'

// Null and undefined differ here: a blank text parses to null, which is no limit, while refused
// text has no data at all.
test.each([
  ['10,000', 1_000_000],
  ['12,50', 1250],
  [' ', null],
  ['ten', undefined],
  ['-5', undefined],
])('a spending limit typed as "%s" is %s in cents', (text, cents) => {
  expect(spendLimit.safeParse(text).data).toBe(cents)
})

test('removing a branch says who loses its spend limit', () => {
  const message = (limit: number | null, people: number, ...below: string[]) =>
    removalMessage({ parent_id: null, spend_limit_cents: limit }, people, below)
  expect(message(50_000, 0, 'North', 'South')).toMatch(
    /^North, South move to the top level\. The spend limits .* no longer hold for them\.$/,
  )
  expect(message(50_000, 1)).toMatch(/^1 person is .* no longer hold for them\.$/)
  // With neither a limit nor a parent there is nothing to lose, so the sentence about limits has
  // to be absent.
  expect(message(null, 2, 'North')).not.toMatch('limit')
  expect(message(50_000, 0)).toBe('This branch has nobody in it.')
})
