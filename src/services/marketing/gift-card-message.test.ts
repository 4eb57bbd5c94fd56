import { expect, test } from 'vitest'
import { giftCardEmailType, giftCardMessage, type MailedCard } from './gift-card-message.ts'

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
}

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
