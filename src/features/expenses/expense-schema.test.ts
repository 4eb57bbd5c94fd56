/*
 * Checks the date rule of `expenseSchema` against a fixed today, 2027-01-02. The other fields stay
 * the same in all cases, so only status and dates decide the outcome.
 */
import { expect, test } from 'vitest'
import { expenseSchema } from './expense-schema'

// The fourth case is dated ahead and still passes, because its date equals the stored one; the
// fifth has a stored date that differs.
test.each([
  ['paid', '2027-12-31', undefined, false],
  ['paid', '2027-01-02', undefined, true],
  ['pending', '2027-12-31', undefined, true],
  ['paid', '2027-01-20', '2027-01-20', true],
  ['paid', '2027-12-31', '2026-12-31', false],
])('on January 2, %s and dated %s (before: %s) is accepted: %s', (status, date, storedDate, isAccepted) => {
  const { success, error } = expenseSchema('2027-01-02', storedDate).safeParse({
    status,
    date,
    category_id: 'insurance',
    description: 'Insurance',
    amount: '444',
    payment_method: 'Cash',
    receipt: '',
    notes: '',
  })
  expect(success).toBe(isAccepted)
  // Makes sure that the refusal comes from the date and not from some other field.
  if (!isAccepted) expect(error?.issues[0]?.path).toEqual(['date'])
})
