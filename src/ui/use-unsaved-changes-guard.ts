import { useEffect, useSyncExternalStore } from 'react'

let guards = 0
const watchers = new Set<() => void>()

function countGuards(change: 1 | -1): void {
  guards += change
  for (const watch of watchers) watch()
}

function watchGuards(watch: () => void) {
  watchers.add(watch)
  return () => void watchers.delete(watch)
}

/** Whether leaving the page would lose something, or break off what it is saving. */
export const isReloadGuarded = () => guards > 0

export const useIsReloadGuarded = () => useSyncExternalStore(watchGuards, isReloadGuarded)

/** While there are unsaved changes the browser asks before it leaves or reloads the page. */
export function useUnsavedChangesGuard(isDirty: boolean): void {
  useEffect(() => {
    if (!isDirty) return
    const ask = (event: BeforeUnloadEvent) => {
      event.preventDefault()
      event.returnValue = ''
    }
    window.addEventListener('beforeunload', ask)
    countGuards(1)
    return () => {
      window.removeEventListener('beforeunload', ask)
      countGuards(-1)
    }
  }, [isDirty])
}
