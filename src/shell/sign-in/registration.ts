/*
 * Holds the rules and starting values of the two registration forms, for the account and for the
 * store, along with the progress figure. The schemas are built by functions, because whether an
 * address, a store name or a store code is acceptable depends on tests that the caller passes in.
 * The value types are derived from the schemas, so a changed field shows up as a type error in the
 * blank values.
 */
import * as z from 'zod'
import { validateSignupEmail } from '@/foundation/users/signup-email'
import { requiredText } from '@/shared/forms/schemas'

type AddressTest = (email: string) => boolean

/** An account that `isOwnAccount` knows only has to prove its password, and one that is signed in not even that. */
export const accountSchema = (isOwnAccount: AddressTest, isSignedIn: AddressTest = () => false) =>
  z
    .object({
      name: requiredText('Full name is required'),
      email: requiredText('Email is required'),
      password: z.string(),
      confirmPassword: z.string(),
      terms: z.boolean().refine(Boolean, 'You must agree to the terms to continue'),
    })
    .superRefine(({ email, password, confirmPassword }, context) => {
      // The checks on the single fields, such as the name and the terms, still apply; only those
      // in this callback are skipped.
      if (isSignedIn(email)) return
      const refuse = (field: string, message: string) =>
        context.addIssue({ code: 'custom', path: [field], message })
      if (!password) refuse('password', 'Password is required')
      else if (password.length < 8) refuse('password', 'Password must be at least 8 characters')
      // Stands after the password checks and before the rest: an existing account must give a
      // password of at least 8 characters, but needs neither a new address nor a repeat.
      if (isOwnAccount(email)) return
      const address = validateSignupEmail(email)
      if (!address.ok) refuse('email', address.reason)
      // The comparison goes first, so a filled password with an empty repeat reads as a mismatch.
      // The message below is left for when both are empty.
      if (password !== confirmPassword) refuse('confirmPassword', 'Passwords do not match')
      else if (!confirmPassword) refuse('confirmPassword', 'Please confirm your password')
    })

/**
 * Has no `g` flag, so `test` keeps no position between calls and the one pattern can be shared.
 */
const STORE_CODE = /^[A-Z0-9]{6}$/

export const isStoreCode = (code: string) => STORE_CODE.test(code)

/**
 * Both return true when the value may be used, since they are passed straight to `refine`.
 */
export interface OwnStores {
  validateStoreName: (name: string) => boolean
  validateStoreCode: (code: string) => boolean
}

export const storeSchema = (own: OwnStores) =>
  z.object({
    store_name: requiredText('Store name is required').refine(
      own.validateStoreName,
      'A store with this name already exists',
    ),
    store_code: requiredText('Store code is required')
      .regex(STORE_CODE, 'Store code must be exactly 6 characters, letters and numbers only (e.g. KVL001).')
      .refine(own.validateStoreCode, 'A store with this code already exists'),
    business_type: z.string(),
    sells_wholesale: z.boolean(),
    vendor_type: z.string(),
    business_country: requiredText('Please select your country'),
    business_currency: requiredText('Please select your store currency'),
    business_address: z.string().trim(),
    business_phone: z.string().trim(),
    business_description: z.string().trim(),
  })

export type Account = z.output<ReturnType<typeof accountSchema>>
export type StoreDetails = z.output<ReturnType<typeof storeSchema>>

export const BLANK_ACCOUNT: Account = { name: '', email: '', password: '', confirmPassword: '', terms: false }

export const BLANK_STORE: StoreDetails = {
  store_name: '',
  store_code: '',
  business_type: 'retail',
  sells_wholesale: false,
  vendor_type: 'wholesaler',
  business_country: '',
  business_currency: '',
  business_address: '',
  business_phone: '',
  business_description: '',
}

/** How far both forms are filled, in percent. The last tenth is the mailed code. */
export function registrationProgress(account: Account, store: StoreDetails): number {
  const texts = [
    account.name,
    account.email,
    account.password,
    account.confirmPassword,
    store.store_name,
    store.store_code,
    store.business_type,
  ]
  // Text of spaces alone counts as empty. The preset business type counts as filled, so a blank
  // form already has 1 of 8.
  const filledCount = texts.filter((text) => text.trim()).length + (account.terms ? 1 : 0)
  // Seven of 8 give 88; all 8 would give 100 and are held at 90.
  return Math.min(90, Math.round((filledCount / (texts.length + 1)) * 100))
}

/**
 * Upper-casing must come before the filter, which would otherwise drop small letters. Cutting
 * comes last, so that dashes and spaces don't use up any of the six places.
 */
export const typedStoreCode = (text: string) =>
  text
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 6)
