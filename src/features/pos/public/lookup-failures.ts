import { normalizeBackendError } from '@/foundation/backend/backend-errors'

export const SLOW_LOOKUP = 'Request is taking longer than expected. Please try again.'

/** What a visitor can do about a lookup that failed. */
export function explainLookupFailure(failure: unknown): string {
  const { code, message } = normalizeBackendError(failure)
  // A text that is no id at all belongs to no sale either.
  if (code === 'PGRST116' || code === '22P02') {
    return 'Transaction not found. Please check the transaction ID and try again.'
  }
  if (/JWT|auth/.test(message)) return 'Unable to access transaction. The link may be expired or invalid.'
  if (/network|fetch|load failed/i.test(message))
    return 'Network error. Please check your connection and try again.'
  return 'Failed to load transaction data. Please try again later.'
}
