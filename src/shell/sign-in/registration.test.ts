import { describe, expect, test } from 'vitest'
import {
  checkDetails,
  checkStore,
  EMPTY_REGISTRATION,
  type Registration,
  registrationProgress,
  typedStoreCode,
} from './registration'

const FILLED: Registration = {
  ...EMPTY_REGISTRATION,
  name: 'Ada',
  email: 'ada@shop.co.ke',
  password: 'Sunny-day-42',
  confirmPassword: 'Sunny-day-42',
  terms: true,
  store_name: 'My Shop',
  store_code: 'MYSHOP',
  business_country: 'Kenya',
}

describe('the first step', () => {
  test.each<[Partial<Registration>, object]>([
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
    expect(checkDetails({ ...FILLED, ...changes }, false)).toEqual(errors)
  })

  test('asks an existing account for its password alone, whatever its address', () => {
    const form = { ...FILLED, email: 'owner@demo.test', confirmPassword: '' }
    expect(checkDetails(form, true)).toEqual({})
    expect(checkDetails(form, false)).toHaveProperty('email')
  })
})

test.each<[Partial<Registration>, object]>([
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
])('the second step with %j', (changes, errors) => {
  const own = {
    validateStoreName: (name: string) => name !== 'Mine',
    validateStoreCode: (code: string) => code !== 'MINE01',
  }
  expect(checkStore({ ...FILLED, ...changes }, own)).toEqual(errors)
})

test('progress begins at 13 and leaves the last tenth to the mailed code', () => {
  expect(registrationProgress(EMPTY_REGISTRATION)).toBe(13)
  expect(registrationProgress(FILLED)).toBe(90)
})

test('a store code keeps six letters and digits of what was typed', () => {
  expect(typedStoreCode('ab-12 cd9')).toBe('AB12CD')
})
