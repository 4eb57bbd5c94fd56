import { expect, test } from 'vitest'
import { maskPhoneNumber, paymentMethodLabel, pseudoBarcodePattern } from '@/shared/receipts/receipt-rules'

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

test('the bars follow the characters', () => {
  // Their codes end in 8, 9 and 5.
  expect(pseudoBarcodePattern('01-')).toBe('| |  |  ')
})
