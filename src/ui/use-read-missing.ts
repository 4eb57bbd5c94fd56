import { useEffect, useEffectEvent, useRef } from 'react'

/** A query's `refetch`, which may be told not to begin anew what it is reading already. */
export type ReadAgain = (options?: { cancelRefetch?: boolean }) => unknown

/** A large catalogue is megabytes, and people who type quickly often find nothing on their way. */
const READ_AGAIN_AFTER_MS = 30_000

/**
 * Reads a list again when a search in it begins to find nothing: it is searched as it was loaded, and a colleague may
 * have added the record since. If that was done just now, it waits a while, and reads only if the search still finds nothing.
 */
export function useReadMissing(isMissing: boolean, readAgain: ReadAgain | undefined): void {
  const lastRead = useRef(Number.NEGATIVE_INFINITY)
  const read = useEffectEvent(() => {
    lastRead.current = performance.now()
    void readAgain?.({ cancelRefetch: false })
  })
  useEffect(() => {
    if (!isMissing) return
    const waited = performance.now() - lastRead.current
    if (waited >= READ_AGAIN_AFTER_MS) return read()
    const timer = setTimeout(() => read(), READ_AGAIN_AFTER_MS - waited)
    return () => clearTimeout(timer)
  }, [isMissing])
}
