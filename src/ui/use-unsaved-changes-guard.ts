import { useEffect } from 'react'

let guards = 0

/** Whether leaving the page would lose something, or break off what it is saving. */
export const isReloadGuarded = () => guards > 0

/** While there are unsaved changes the browser asks before it leaves or reloads the page. */
export function useUnsavedChangesGuard(isDirty: boolean): void {
  useEffect(() => {
    if (!isDirty) return
    const ask = (event: BeforeUnloadEvent) => {
      event.preventDefault()
      event.returnValue = ''
    }
    window.addEventListener('beforeunload', ask)
    guards += 1
    return () => {
      window.removeEventListener('beforeunload', ask)
      guards -= 1
    }
  }, [isDirty])
}
