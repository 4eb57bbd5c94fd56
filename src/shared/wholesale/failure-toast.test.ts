/*
 * Checks that `refusalText` rewords the stock marker, drops a credit marker and capitalises what
 * follows, and leaves other messages as they are.
 */
import { expect, test } from 'vitest'
import { refusalText } from './failure-toast.ts'

test.each([
  ['insufficient_stock: 4 left of CUP-12', 'Not enough stock: 4 left of CUP-12'],
  ['credit_limit_exceeded: $ 12 would be owed.', '$ 12 would be owed.'],
  ['credit_approval_required: you may not.', 'You may not.'],
  ['cup has no wholesale price.', 'cup has no wholesale price.'],
])('%s', (message, text) => {
  expect(refusalText(message)).toBe(text)
})
