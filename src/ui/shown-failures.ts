import { useEffect, useSyncExternalStore } from 'react'

let shownCount = 0
const listeners = new Set<() => void>()

function change(by: number) {
  shownCount += by
  for (const listener of listeners) listener()
}

const subscribe = (listener: () => void) => {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

/** For what takes the place of a page's content while that could not be loaded. */
export function useShowsFailure(): void {
  useEffect(() => {
    change(1)
    return () => change(-1)
  }, [])
}

/** Whether the page says already that its content could not be loaded. What surrounds the content then needn't. */
export const useIsFailureShown = () => useSyncExternalStore(subscribe, () => shownCount > 0)
