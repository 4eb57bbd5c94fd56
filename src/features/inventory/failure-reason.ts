import { explainBackendError } from '@/foundation/backend-errors'

/** A request that got no answer comes with the browser's own words, which tell a merchant nothing. */
export function reasonOf(error: unknown): string {
  const { description } = explainBackendError(error)
  return description.startsWith('TypeError') ? 'Check your connection and try again.' : description
}
