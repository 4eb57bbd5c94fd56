import { useEffect } from 'react'

const QUESTION = 'Leave this page? Anything unsaved here will be lost.'

/** Unsaved forms on the page. */
let unsaved = 0
/** The page's place in the browser's history. */
let here: number | null = null

export const hasUnsavedChanges = () => unsaved > 0

/** Asks first where something is unsaved. Ways off a page that are no link call it themselves. */
export const mayLeave = () => !hasUnsavedChanges() || window.confirm(QUESTION)

/** The router numbers the entries of the browser's history. */
function indexOf(state: unknown): number | null {
  const index = typeof state === 'object' && state !== null ? Reflect.get(state, 'idx') : null
  return typeof index === 'number' ? index : null
}

function onHistory(event: PopStateEvent) {
  if (unsaved === 0) return
  const there = indexOf(event.state)
  const isReturn = there !== null && there === here
  if (!isReturn && mayLeave()) return
  event.stopImmediatePropagation()
  if (!isReturn) history.go(here === null || there === null ? 1 : here - there)
}

/** The page, and the section of it that is open. Where the router keeps its path in the hash, only that changes. */
function placeOf({ pathname, search, hash }: Location | HTMLAnchorElement): string {
  const [path = '', query = search] = hash.startsWith('#/') ? hash.split('?') : []
  return `${pathname}${path} ${new URLSearchParams(query).get('section')}`
}

function leadsAway(event: MouseEvent): boolean {
  const link = event.target instanceof Element ? event.target.closest('a') : null
  if (!link || event.button !== 0 || event.ctrlKey || event.metaKey || event.shiftKey || event.altKey) {
    return false
  }
  const opensHere = (!link.target || link.target === '_self') && !link.hasAttribute('download')
  return opensHere && link.origin === location.origin && placeOf(link) !== placeOf(location)
}

function onClick(event: MouseEvent) {
  if (leadsAway(event) && !mayLeave()) event.preventDefault()
}

/** Called before the router is rendered: the listener that was added first can keep an event from the others. */
export function startLeaveGuard(): void {
  window.addEventListener('popstate', onHistory)
  window.addEventListener('click', onClick, true)
}

/**
 * While there are unsaved changes, Back, Forward and links within the app ask first. The browser itself asks only when
 * it leaves or reloads the app: see `useUnsavedChangesGuard`.
 */
export function useLeaveGuard(isDirty: boolean): void {
  useEffect(() => {
    if (!isDirty) return
    here = indexOf(history.state)
    unsaved += 1
    return () => {
      unsaved -= 1
    }
  }, [isDirty])
}
