import { validateSignupEmail } from '@/foundation/users/signup-email'

export interface Registration {
  name: string
  email: string
  password: string
  confirmPassword: string
  terms: boolean
  store_name: string
  store_code: string
  business_type: string
  sells_wholesale: boolean
  vendor_type: string
  business_address: string
  business_phone: string
  business_description: string
  business_country: string
  business_currency: string
}

export type RegistrationErrors = Partial<Record<keyof Registration, string>>

export const EMPTY_REGISTRATION: Registration = {
  name: '',
  email: '',
  password: '',
  confirmPassword: '',
  terms: false,
  store_name: '',
  store_code: '',
  business_type: 'retail',
  sells_wholesale: false,
  vendor_type: 'wholesaler',
  business_address: '',
  business_phone: '',
  business_description: '',
  business_country: '',
  business_currency: '',
}

/** The digits of the mailed code. */
export const CODE_LENGTH = 6

const COUNTED = [
  'name',
  'email',
  'password',
  'confirmPassword',
  'store_name',
  'store_code',
  'business_type',
] as const

/** How far the form is filled, in percent. The last tenth is the mailed code. */
export function registrationProgress(form: Registration): number {
  const filled = COUNTED.filter((field) => form[field].trim()).length + (form.terms ? 1 : 0)
  return Math.min(90, Math.round((filled / (COUNTED.length + 1)) * 100))
}

export const typedStoreCode = (text: string) =>
  text
    .toUpperCase()
    .replace(/[^A-Z0-9]/g, '')
    .slice(0, 6)

export const isStoreCode = (code: string) => /^[A-Z0-9]{6}$/.test(code)

function passwordErrors({ password, confirmPassword }: Registration, existing: boolean): RegistrationErrors {
  const errors: RegistrationErrors = {}
  if (!password) errors.password = 'Password is required'
  else if (password.length < 8) errors.password = 'Password must be at least 8 characters'
  if (existing) return errors
  if (password !== confirmPassword) errors.confirmPassword = 'Passwords do not match'
  else if (!confirmPassword) errors.confirmPassword = 'Please confirm your password'
  return errors
}

/** What is wrong with the first step; `existing` accounts only prove their password. */
export function checkDetails(form: Registration, existing: boolean): RegistrationErrors {
  const errors = passwordErrors(form, existing)
  const address = validateSignupEmail(form.email)
  if (!form.name.trim()) errors.name = 'Full name is required'
  if (!form.email) errors.email = 'Email is required'
  else if (!address.ok && !existing) errors.email = address.reason
  if (!form.terms) errors.terms = 'You must agree to the terms to continue'
  return errors
}

export interface OwnStores {
  validateStoreName: (name: string) => boolean
  validateStoreCode: (code: string) => boolean
}

/** What is wrong with the second step, as far as this browser knows. */
export function checkStore(form: Registration, own: OwnStores): RegistrationErrors {
  const errors: RegistrationErrors = {}
  const name = form.store_name.trim()
  if (!name) errors.store_name = 'Store name is required'
  else if (!own.validateStoreName(name)) errors.store_name = 'A store with this name already exists'
  if (!form.store_code) errors.store_code = 'Store code is required'
  else if (!isStoreCode(form.store_code)) {
    errors.store_code = 'Store code must be exactly 6 characters, letters and numbers only (e.g. KVL001).'
  } else if (!own.validateStoreCode(form.store_code)) {
    errors.store_code = 'A store with this code already exists'
  }
  if (!form.business_country) errors.business_country = 'Please select your country'
  return errors
}
