import { readLocal, removeLocal, writeLocal } from '@/foundation/runtime/local-storage'

/** A cookie without a date goes when the browser is closed, but what is in local storage stays. */
const COOKIE = 'merovant_open'

const isBrowserOpen = () => document.cookie.includes(`${COOKIE}=`)

/** Unless it is kept, the session that has just begun ends with the browser. */
export function keepSession(isKept: boolean): void {
  removeLocal('is_brief')
  if (isKept) return
  // biome-ignore lint/suspicious/noDocumentCookie: not every browser has the cookie store.
  document.cookie = `${COOKIE}=1; path=/; samesite=lax`
  // Where cookies are blocked, every page load would end it.
  if (isBrowserOpen()) writeLocal('is_brief', 'true')
}

/** Forgets a session that has ended with the browser. Call it before the session is read. */
export function endBriefSession(): void {
  if (!readLocal('is_brief') || isBrowserOpen()) return
  removeLocal('backend_session', 'session', 'user', 'current_store', 'current_store_data', 'all_stores_data')
  removeLocal('is_brief')
}
