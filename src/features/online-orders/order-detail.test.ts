/*
 * Pins the deduction lines that an order's notes and its discount breakdown yield, comparing label
 * and amount as one string, so wording, amounts and order all count.
 */
import { expect, test } from 'vitest'
import { deductionsOf } from './order-amounts'

// In the last case 2 + 1 merge into "Promotion 3", which with the 9.5 of the gift card makes up
// the 12.5.
test.each([
  ['[STORE_CREDIT_APPLIED 12.50]', {}, ['Store credit applied 12.5']],
  [
    '[STORE_CREDIT_APPLIED 12.50] [PROMOTION  Spring ]',
    {},
    ['Discount — Spring 12.5', 'Store credit applied 12.5'],
  ],
  ['[GIFT_CARD_REDEEMED abc]', { promotion_discount: 0 }, ['Discount 12.5']],
  [
    '',
    { campaign_discount: 2, automation_discount: 1, gift_card_discount: 9.5, gift_card_code: 'G' },
    ['Promotion 3', 'Gift card — G 9.5'],
  ],
])('the deductions of %j with %j', (notes, discount_breakdown, lines) => {
  const deductions = deductionsOf({ notes, discount_amount: 12.5, attribution: { discount_breakdown } })
  expect(deductions.map(({ label, amount }) => `${label} ${amount}`)).toEqual(lines)
})
