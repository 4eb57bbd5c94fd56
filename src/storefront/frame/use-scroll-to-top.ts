import { type RefObject, useEffect, useRef } from 'react'
import { useLocation, useNavigationType } from 'react-router'

/** The navigation state of a change made within a page, such as ticking a filter. */
export const KEEP_SCROLL = 'keep-scroll'

/**
 * Following a link starts at the page's top, also when only its query differs; going back keeps the position. On another
 * page the keyboard starts there too, or it would go on from where the link was.
 */
export function useScrollToTop(page: RefObject<HTMLElement | null>): void {
  const location = useLocation()
  const isLink = useNavigationType() === 'PUSH'
  const shownPath = useRef('')
  useEffect(() => {
    if (isLink && location.state !== KEEP_SCROLL) window.scrollTo(0, 0)
    if (isLink && location.pathname !== shownPath.current) page.current?.focus({ preventScroll: true })
    shownPath.current = location.pathname
  }, [isLink, location, page])
}
