import { useState } from 'react'
import { getEdgeErrorMessage } from '@/foundation/backend/edge-functions'

/** The one error line that a card's writes share. Spread `reportsAs(fallback)` into a mutation's options. */
export function useCardError() {
  const [error, setError] = useState<string | null>(null)
  const clear = () => setError(null)
  const reportsAs = (fallback: string) => ({
    errorToast: false as const,
    onError: (failure: Error) => setError(getEdgeErrorMessage(failure, fallback)),
  })
  return { error, clear, reportsAs }
}
