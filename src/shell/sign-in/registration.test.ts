/*
 * Pins down the rules of both registration forms, the progress figure and the clean-up of a typed
 * store code. The tables start from a valid `ACCOUNT` or `STORE`, change a field or two and
 * compare all the messages that result, so an unexpected extra error fails a case as well.
 */
import { describe, expect, test } from 'vitest'
import type * as z from 'zod'
import {
  type Account,
  accountSchema,
  BLANK_ACCOUNT,
  BLANK_STORE,
  registrationProgress,
  type StoreDetails,
  storeSchema,
  typedStoreCode,
} from './registration'

/**
 * Has to stay valid as a whole: the `{}` case expects no errors, and the other cases rely on their
 * change being the only cause.
 */
const ACCOUNT: Account = {
  name: 'Ada',
  email: 'ada@shop.co.ke',
  password: 'Sunny-day-42',
  confirmPassword: 'Sunny-day-42',
  terms: true,
}
const STORE: StoreDetails = {
  ...BLANK_STORE,
  store_name: 'My Shop',
  store_code: 'MYSHOP',
  business_country: 'Kenya',
  business_currency: 'KES',
}

/** What the form shows: the first error of each field. */
function errorsOf(schema: z.ZodType, values: object) {
  // `error` is undefined when parsing succeeds, which gives an empty list and so `{}`.
  const issues = schema.safeParse(values).error?.issues ?? []
  // `Object.fromEntries` lets a later entry win over an earlier one with the same key. Reversing
  // the issues therefore leaves the first message of each field.
  return Object.fromEntries(issues.toReversed().map(({ path, message }) => [path.join('.'), message]))
}

describe('the account', () => {
  // Knows one address as an own account; `isSignedIn` is left at its default, which is false for
  // every address.
  const schema = accountSchema((email) => email === 'owner@demo.test')

  test.each<[Partial<Account>, object]>([
    [{}, {}],
    [{ name: ' ' }, { name: 'Full name is required' }],
    [{ email: '' }, { email: 'Email is required' }],
    [{ email: 'ada@shop.k' }, { email: 'Enter a valid email address.' }],
    [
      { password: '', confirmPassword: '' },
      { password: 'Password is required', confirmPassword: 'Please confirm your password' },
    ],
    [
      { password: '1234567', confirmPassword: '1234567' },
      { password: 'Password must be at least 8 characters' },
    ],
    [{ confirmPassword: '' }, { confirmPassword: 'Passwords do not match' }],
    [{ terms: false }, { terms: 'You must agree to the terms to continue' }],
  ])('%j', (changes, errors) => {
    expect(errorsOf(schema, { ...ACCOUNT, ...changes })).toEqual(errors)
  })

  test('that is signed in only proves its password, whatever its address', () => {
    const account = { ...ACCOUNT, email: 'owner@demo.test', confirmPassword: '' }
    expect(errorsOf(schema, account)).toEqual({})
    // Only `email` is looked at here, because the blank `confirmPassword` is refused too once the
    // address is not an own account.
    expect(errorsOf(schema, { ...account, email: 'other@demo.test' })).toHaveProperty('email')
  })
})

test.each<[Partial<StoreDetails>, object]>([
  [{}, {}],
  [{ store_name: '' }, { store_name: 'Store name is required' }],
  [{ store_name: 'Mine' }, { store_name: 'A store with this name already exists' }],
  [{ store_code: '' }, { store_code: 'Store code is required' }],
  [
    { store_code: 'MYSH' },
    { store_code: 'Store code must be exactly 6 characters, letters and numbers only (e.g. KVL001).' },
  ],
  [{ store_code: 'MINE01' }, { store_code: 'A store with this code already exists' }],
  [{ business_country: '' }, { business_country: 'Please select your country' }],
  [{ business_currency: '' }, { business_currency: 'Please select your store currency' }],
])('the store with %j', (changes, errors) => {
  // The stubs return true for names and codes that are still free. `MINE01` fits the code pattern,
  // so its case reaches the duplicate check.
  const schema = storeSchema({
    validateStoreName: (name) => name !== 'Mine',
    validateStoreCode: (code) => code !== 'MINE01',
  })
  expect(errorsOf(schema, { ...STORE, ...changes })).toEqual(errors)
})

test('progress begins at 13 and leaves the last tenth to the mailed code', () => {
  // Only the preset `business_type` is filled: 1 of 8 is 12.5, rounded to 13.
  expect(registrationProgress(BLANK_ACCOUNT, BLANK_STORE)).toBe(13)
  expect(registrationProgress(ACCOUNT, STORE)).toBe(90)
})

test('a store code keeps six letters and digits of what was typed', () => {
  expect(typedStoreCode('ab-12 cd9')).toBe('AB12CD')
})
