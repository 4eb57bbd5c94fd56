import { useState } from 'react'

/**
 * The stored record as the form last showed it without edits. A background refetch may bring a colleague's change, of
 * which whoever is typing knows nothing.
 */
export function useSeen<Stored>(stored: Stored, isDirty: boolean): Stored {
  const [seen, setSeen] = useState(stored)
  if (!isDirty && stored !== seen) setSeen(stored)
  return isDirty ? seen : stored
}
