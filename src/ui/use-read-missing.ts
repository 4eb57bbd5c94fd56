import { useEffect, useEffectEvent } from 'react'

/** A query's `refetch`, which may be told not to begin anew what it is reading already. */
export type ReadAgain = (options?: { cancelRefetch?: boolean }) => unknown

/**
 * Reads a list again when a search in it begins to find nothing: it is searched as it was loaded, and a colleague may
 * have added the record since.
 */
export function useReadMissing(isMissing: boolean, readAgain: ReadAgain | undefined): void {
  const read = useEffectEvent(() => void readAgain?.({ cancelRefetch: false }))
  useEffect(() => {
    if (isMissing) read()
  }, [isMissing])
}
