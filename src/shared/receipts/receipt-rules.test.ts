/*
 * Checks the receipt's small text rules on fixed inputs: masked phone numbers, payment method
 * names, bars and dates.
 */
import { expect, test } from 'vitest'
import {
  formatReceiptTime,
  maskPhoneNumber,
  paymentMethodLabel,
  pseudoBarcodePattern,
} from '@/shared/receipts/receipt-rules'

test.each([
  ['+254 712 345 678', '2547***678'],
  ['12345', '12345'],
  ['unknown', 'unknown'],
])('the phone number %s shows as %s', (phone, shown) => {
  expect(maskPhoneNumber(phone)).toBe(shown)
})

test.each([
  ['mpesa_c2b', 'M-Pesa'],
  ['PayPal', 'PayPal'],
  ['acme__pay-later', 'Acme Pay Later'],
])('the payment method %s is called %s', (method, label) => {
  expect(paymentMethodLabel(method)).toBe(label)
})

// Here 8 gives a bar and one space, while 9 and 5 each give a bar and two.
test('the bars follow the characters', () => {
  // Their codes end in 8, 9 and 5.
  expect(pseudoBarcodePattern('01-')).toBe('| |  |  ')
})

// New York is five hours behind UTC in December, so 05:03 becomes 00:03 on the same day.
test.each([
  ['Kenya', '03/12/2025, 00:03:22'],
  ['United States of America', '12/03/2025, 00:03:22'],
  ['US', '12/03/2025, 00:03:22'],
  [undefined, '03/12/2025, 00:03:22'],
])('a receipt from %s has its date as people read it there', (country, shown) => {
  expect(formatReceiptTime('2025-12-03T05:03:22Z', { timeZone: 'America/New_York', country })).toBe(shown)
})
