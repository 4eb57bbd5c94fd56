/*
 * Checks how a card's fields and the day decide the kind of email, its wording and the facts it
 * lists. The cases spread a few changed fields over one full, undated card. The day is fixed and
 * `String` stands in for the price formatter, so no result depends on the clock or a currency.
 */
import { expect, test } from 'vitest'
import { giftCardEmailType, giftCardFacts, giftCardMessage, type MailedCard } from './gift-card-message.ts'

const TODAY = '2026-03-31'
const CARD: MailedCard = {
  code: 'A1',
  value: 100,
  balance: 100,
  status: 'active',
  expiry_date: null,
  issued_date: '2026-03-31',
  last_used: null,
  minimum_purchase_amount: null,
  maximum_usage_percentage: null,
  max_redemptions: null,
  redemption_count: 0,
  usage_restrictions: null,
}

// The dates sit on the edges of the rules: March 2 is 29 days back and March 1 is 30, where a
// reminder begins. A balance of 10 with 5 days left meets two rules, and the expiry wins.
test.each<[Partial<MailedCard>, string]>([
  [{}, 'new_gift_card'],
  [{ issued_date: '2026-03-02' }, 'new_gift_card'],
  [{ issued_date: '2026-03-01' }, 'reminder'],
  [{ balance: 10, expiry_date: '2026-04-20' }, 'almost_depleted'],
  [{ balance: 10, expiry_date: '2026-04-05' }, 'expiring_soon'],
  [{ balance: 20, last_used: '2026-03-31' }, 'partially_used'],
  [{ balance: 50 }, 'new_gift_card'],
  [{ expiry_date: '2026-03-31' }, 'expiring_soon'],
  [{ expiry_date: '2026-03-30' }, 'expired'],
  [{ status: 'expired', expiry_date: '2027-01-01' }, 'expired'],
])('%j is mailed as %s', (fields, type) => {
  expect(giftCardEmailType({ ...CARD, ...fields }, TODAY)).toBe(type)
})

test.each([
  ['2026-03-31', 'Expires Today!', 'March 31, 2026'],
  ['2026-04-01', 'Expires in 1 Day!', 'April 1, 2026'],
  ['2026-04-02', 'Expires in 2 Days!', 'April 2, 2026'],
])('a reminder of a card that is valid until %s says "%s"', (expiry_date, ending, day) => {
  const message = giftCardMessage('expiring_soon', { ...CARD, expiry_date }, 'Corner', String, TODAY)
  expect(message.subject.endsWith(ending)).toBe(true)
  expect(message.greeting.join('')).toContain(`expires on ${day}. You still have 100`)
})

// Limits that bind nothing, such as a minimum of 0 or a share of 100 percent, must add no entry.
// The 50 under `Most per Purchase` is half of the value of 100, not of the 50 that is left.
test.each<[Partial<MailedCard>, object]>([
  [{}, {}],
  [{ minimum_purchase_amount: 0, maximum_usage_percentage: 100, usage_restrictions: {} }, {}],
  [
    { maximum_usage_percentage: 50, max_redemptions: 2, redemption_count: 1, balance: 50 },
    { 'Most per Purchase': '50', 'Uses Left': '1', 'Current Balance': '50' },
  ],
  [
    {
      minimum_purchase_amount: 20,
      usage_restrictions: {
        minimum_items: 3,
        time_restrictions: {
          allowed_hours: { start: '09:00', end: '18:00' },
          allowed_days: ['friday', 'monday'],
        },
      },
    },
    {
      'Minimum Purchase': '20',
      'Minimum Items': '3',
      'Valid On': 'Mon, Fri',
      'Valid Hours': '09:00 to 18:00',
    },
  ],
])('the email of a card with %j names those conditions', (fields, conditions) => {
  expect(giftCardFacts({ ...CARD, ...fields }, [], String)).toEqual({
    'Gift Card Value': '100',
    'Current Balance': '100',
    Expires: 'No expiry',
    ...conditions,
  })
})
