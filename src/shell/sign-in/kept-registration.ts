import type { Account, StoreDetails } from './registration'

const STORAGE_KEY = 'owner_registration'

interface KeptRegistration {
  account?: Pick<Account, 'name' | 'email'>
  store?: StoreDetails
}

/** What a new owner has filled in, but for the password: a phone may drop the page while they look for the mailed code. */
export function recallRegistration(): KeptRegistration {
  try {
    return JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '{}')
  } catch {
    return {}
  }
}

export function keepRegistration(changes: KeptRegistration): void {
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify({ ...recallRegistration(), ...changes }))
  } catch {}
}

export function forgetRegistration(): void {
  try {
    sessionStorage.removeItem(STORAGE_KEY)
  } catch {}
}
