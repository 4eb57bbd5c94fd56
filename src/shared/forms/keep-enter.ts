import type { KeyboardEvent } from 'react'

/** For fields whose Enter is not the end of the form around them. */
export function keepEnter(event: KeyboardEvent): void {
  if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.preventDefault()
}

/** Whoever holds Enter a little too long on the button that opens a form would send it unread. */
export function keepHeldEnter(event: KeyboardEvent): void {
  if (event.repeat) keepEnter(event)
}
