import { newId } from '@/foundation/runtime/new-id'

const STORAGE_KEY = 'marketplace_checkout_key'

let rememberedKey: string | undefined

/** The idempotency key of the purchase under way. It outlives a reload, so paying again never orders again. */
export function checkoutKey(): string {
  try {
    rememberedKey = localStorage.getItem(STORAGE_KEY) ?? newId()
    localStorage.setItem(STORAGE_KEY, rememberedKey)
  } catch {
    rememberedKey ??= newId()
  }
  return rememberedKey
}

/** The key of an earlier attempt to pay, if there was one. */
export function pendingCheckoutKey(): string | undefined {
  try {
    return localStorage.getItem(STORAGE_KEY) ?? undefined
  } catch {
    return rememberedKey
  }
}

export function forgetCheckoutKey(): void {
  rememberedKey = undefined
  try {
    localStorage.removeItem(STORAGE_KEY)
  } catch {}
}
