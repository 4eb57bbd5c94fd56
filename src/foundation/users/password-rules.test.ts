/*
 * Checks strength, validity and number of errors, and that a backslash counts as a special
 * character while a space, backtick or tilde does not.
 */
import { expect, test } from 'vitest'
import { validatePassword } from './password-rules.ts'

test.each([
  ['abc', 'weak', 3],
  ['Abcdefg1', 'medium', 0],
  ['Abcdefghijklm1', 'medium', 0],
  ['Abcdefghij1!', 'strong', 0],
  ['Abcdefghijk1 `~', 'medium', 0],
  ['Abcdefghijk1\\', 'strong', 0],
])('the password %s is %s', (password, strength, faults) => {
  expect(validatePassword(password)).toMatchObject({ strength, valid: faults === 0 })
  expect(validatePassword(password).errors).toHaveLength(faults)
})
