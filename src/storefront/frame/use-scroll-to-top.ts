import { useEffect } from 'react'
import { useLocation, useNavigationType } from 'react-router'

/** The navigation state of a change made within a page, such as ticking a filter. */
export const KEEP_SCROLL = 'keep-scroll'

/** Following a link starts at the page's top, also when only its query differs; going back keeps the position. */
export function useScrollToTop(): void {
  const location = useLocation()
  const isLink = useNavigationType() === 'PUSH'
  useEffect(() => {
    if (isLink && location.state !== KEEP_SCROLL) window.scrollTo(0, 0)
  }, [isLink, location])
}
