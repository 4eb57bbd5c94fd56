import { useEffect, useEffectEvent } from 'react'

/**
 * Reads a list again when a search in it begins to find nothing: it is searched as it was loaded, and a colleague may
 * have added the record since.
 */
export function useReadMissing(isMissing: boolean, readAgain: (() => unknown) | undefined): void {
  const read = useEffectEvent(() => void readAgain?.())
  useEffect(() => {
    if (isMissing) read()
  }, [isMissing])
}
