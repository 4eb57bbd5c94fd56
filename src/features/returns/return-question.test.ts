/*
 * Checks when staff are told to keep a refund for a gift card, how much of it, and when they must
 * also mark it as sent.
 */
import { expect, test } from 'vitest'
import { unnamedCreditAdvice } from './return-question'

// `/^$/` expects no advice at all, since the test turns null into an empty string.
test.each([
  ['cash', { cash_refund: 500 }, /keep the 500, .* paid for\.$/],
  ['M-Pesa, whose refund stays listed', {}, /keep the 500, .* mark the refund as sent/],
  ['cash and a gift card', { cash_refund: 120, gift_card_refund: 380 }, /keep the 120, .* paid for\.$/],
  // A second card would be owed beside the one that gets the money back.
  ['a gift card alone', { gift_card_refund: 500 }, /^$/],
  ['the platform, which refunds it', { is_online: true, by_platform: true }, /^$/],
])('store credit for a customer without a name who paid by %s', (_, payout, advice) => {
  // Each case overrides only what matters to it. With `{}` the whole 500 is kept and none of it is
  // cash, so it counts as listed.
  const none = {
    cash_refund: 0,
    gift_card_refund: 0,
    was_refunded: false,
    by_platform: false,
    is_online: false,
  }
  // `String` stands in as the formatter, so amounts appear as bare numbers such as "500".
  expect(unnamedCreditAdvice({ ...none, amount: 500, ...payout }, String) ?? '').toMatch(advice)
})
