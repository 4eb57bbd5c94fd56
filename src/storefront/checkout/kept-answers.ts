import type { CheckoutAnswers } from './checkout-rules'

const STORAGE_KEY = 'marketplace_checkout_answers'

/**
 * What the shopper had answered: a phone that shows the payment prompt may drop the page, and signing in leaves it. What
 * somebody signed in has typed is not for whoever shops in this tab after them.
 */
export function recallAnswers(userId: string | null): Partial<CheckoutAnswers> {
  try {
    const { keptFor, ...answers } = JSON.parse(sessionStorage.getItem(STORAGE_KEY) ?? '{}')
    return !keptFor || keptFor === userId ? answers : {}
  } catch {
    return {}
  }
}

export function keepAnswers(userId: string | null, changes: Partial<CheckoutAnswers>): void {
  const answers = { ...recallAnswers(userId), ...changes, keptFor: userId }
  try {
    sessionStorage.setItem(STORAGE_KEY, JSON.stringify(answers))
  } catch {}
}

export function forgetAnswers(): void {
  try {
    sessionStorage.removeItem(STORAGE_KEY)
  } catch {}
}
