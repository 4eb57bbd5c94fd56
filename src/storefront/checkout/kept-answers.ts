import type { CheckoutAnswers } from './checkout-rules'

const STORAGE_KEY = 'marketplace_checkout_answers'

/** What the shopper had answered: a phone that shows the payment prompt may drop the page, and signing in leaves it. */
export function recallAnswers(): Partial<CheckoutAnswers> {
  try {
    return JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '{}')
  } catch {
    return {}
  }
}

export function keepAnswers(changes: Partial<CheckoutAnswers>): void {
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify({ ...recallAnswers(), ...changes }))
  } catch {}
}

export function forgetAnswers(): void {
  try {
    sessionStorage.removeItem(STORAGE_KEY)
  } catch {}
}
