import { useEffect } from 'react'

let mustReload = false

/** While there are unsaved changes the browser asks before it leaves or reloads the page. */
export function useUnsavedChangesGuard(isDirty: boolean): void {
  useEffect(() => {
    if (!isDirty) return
    const ask = (event: BeforeUnloadEvent) => {
      if (mustReload) return
      event.preventDefault()
      event.returnValue = ''
    }
    window.addEventListener('beforeunload', ask)
    return () => window.removeEventListener('beforeunload', ask)
  }, [isDirty])
}

/** For a page that may not go on, whatever was typed there. */
export function reloadWithoutAsking(): void {
  mustReload = true
  window.location.reload()
}
