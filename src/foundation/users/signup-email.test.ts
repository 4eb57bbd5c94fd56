/*
 * Checks which addresses a sign-up accepts and which of the three messages a refused one gets.
 */
import { expect, test } from 'vitest'
import { validateSignupEmail } from './signup-email.ts'

const DOMAIN = 'Please use a real email address — example/disposable domains are not allowed.'
const FORM = 'Enter a valid email address.'

// notexample.com passes because the refused suffixes start with a dot, so merely ending in
// example.com is no match.
test.each([
  [' Ada@Shop.Co ', undefined],
  ['ada@notexample.com', undefined],
  [undefined, 'Email is required.'],
  ['ada', FORM],
  ['ada@shop.c', FORM],
  ['ada@home@shop.co', FORM],
  ['ada b@shop.co', FORM],
  ['<ada@shop.co>', FORM],
  ['ADA@EXAMPLE.COM', DOMAIN],
  ['ada@mail.example.org', DOMAIN],
  ['ada@shop.test', DOMAIN],
  ['ada@mailinator.com', DOMAIN],
])('%j gives %j', (email, reason) => {
  const answer = validateSignupEmail(email)
  expect(answer.ok ? undefined : answer.reason).toBe(reason)
})
