import { type FocusEvent, useEffect, useState } from 'react'
import { useLocation } from 'react-router'

/** A phone's main menu: open until the page changes, Escape is pressed or the focus moves on into the page. */
export function useDrawer() {
  const { pathname } = useLocation()
  const [open, setOpen] = useState(false)
  const [shownPath, setShownPath] = useState(pathname)
  if (shownPath !== pathname) {
    setShownPath(pathname)
    setOpen(false)
  }

  useEffect(() => {
    if (!open) return
    const opener = document.activeElement
    const { overflow } = document.body.style
    document.body.style.overflow = 'hidden'
    const onKeyDown = (event: KeyboardEvent) => {
      // A dialog over the drawer closes first.
      if (event.key !== 'Escape' || event.defaultPrevented) return
      if (opener instanceof HTMLElement) opener.focus()
      setOpen(false)
    }
    document.addEventListener('keydown', onKeyDown)
    // A wide window has no button for the menu, and the page could no longer be scrolled.
    const wide = matchMedia('(min-width: 1024px)')
    const close = () => setOpen(false)
    wide.addEventListener('change', close)
    return () => {
      wide.removeEventListener('change', close)
      document.body.style.overflow = overflow
      document.removeEventListener('keydown', onKeyDown)
    }
  }, [open])

  const onBlur = ({ currentTarget, relatedTarget }: FocusEvent) => {
    if (relatedTarget?.closest('#root') && !currentTarget.contains(relatedTarget)) setOpen(false)
  }
  return { open, setOpen, onBlur }
}
