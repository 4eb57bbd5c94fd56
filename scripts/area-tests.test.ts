/*
 * Pins how an area's name picks test files: by whole words of the path, with `-`, `_`, `.` and `/`
 * all alike, and with an error for an area that matches none.
 */
import { expect, test } from 'vitest'
import { belongsTo, findAreaTests } from './area-tests.ts'

test.each([
  ['pos', 'tests/pos/till.spec.ts', true],
  ['pos', 'backend/functions/paypal-pos.test.ts', true],
  ['pos', 'src/services/accounting/posting-queue.test.ts', false],
  ['gift-cards', 'backend/schema/gift_cards.test.ts', true],
  ['src/features/pos/', 'src/features/pos/cart-rules.test.ts', true],
  ['src/features/pos', 'tests/pos/till.spec.ts', false],
])('%s selects %s: %s', (area, path, selected) => {
  expect(belongsTo(area, path)).toBe(selected)
})

test('a misspelt area fails instead of passing with no tests', () => {
  expect(findAreaTests(['taxonomy'])).toContain('tests/taxonomy/taxonomy.spec.ts')
  // The good area does not hide the bad one: the call throws although `taxonomy` has tests.
  expect(() => findAreaTests(['taxonomy', 'taxonmy'])).toThrow('"taxonmy"')
})
