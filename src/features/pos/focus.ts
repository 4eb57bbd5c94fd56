import { type RefObject, useEffect } from 'react'
import { findTopmostOpenDialog } from '@/devices/open-dialogs'

/** On a touch screen the focus would call up a keyboard that covers half of the till. */
export const isTouch = () => matchMedia('(pointer: coarse)').matches

export function focusOn(control: HTMLElement | null): void {
  if (!isTouch()) control?.focus()
}

/** A page may arrive after someone has opened a menu of the frame, which taking the focus would close. */
export function focusOnArrival(control: HTMLElement | null): void {
  if (!document.querySelector('[aria-haspopup][aria-expanded="true"]')) focusOn(control)
}

/**
 * Gives the search the focus again after a click elsewhere. A scanner's keys are told from typing only where they are
 * letters, digits and hyphens: codes with other signs are read from the search.
 */
export function useFocusAfterClicks(search: RefObject<HTMLInputElement | null>): void {
  useEffect(() => {
    function onClick({ detail: clicks }: MouseEvent) {
      // Of somebody who works by keyboard, the focus stays where it is.
      if (clicks === 0 || document.activeElement?.matches('input, select, textarea')) return
      if (!findTopmostOpenDialog() && getSelection()?.isCollapsed !== false) focusOnArrival(search.current)
    }
    document.addEventListener('click', onClick)
    return () => document.removeEventListener('click', onClick)
  }, [search])
}
