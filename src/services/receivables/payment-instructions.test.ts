/*
 * Checks blanks, optional lines, the QR sentence, trimming and an unknown method in the composed
 * texts.
 */
import { expect, test } from 'vitest'
import { buildPaymentInstructions } from './payment-instructions'

test.each([
  [
    'bank_transfer',
    { account_name: 'Ada' },
    'Account Number: _____\nAccount Name: Ada\n\n\nAmount: {AMOUNT}',
  ],
  ['card', { payment_url: 'https://p.test' }, 'https://p.test\n\n\nWe accept'],
  ['card', { show_qr: true }, '_____\n\nScan the QR code below to pay quickly.\n\nWe accept'],
  ['crypto', {}, 'exchange rate for crypto\n'],
  ['custom', { custom_instructions: ' Ask for Ada ' }, /^Ask for Ada$/],
  ['barter', {}, /^$/],
])('%s with %o', (type, values, text) => {
  // toMatch looks for a string anywhere in the text; the anchored patterns check the whole of it.
  expect(buildPaymentInstructions(type, values)).toMatch(text)
})
