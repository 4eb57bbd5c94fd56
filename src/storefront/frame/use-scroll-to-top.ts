import { useEffect } from 'react'
import { useLocation, useNavigationType } from 'react-router'

/** Following a link to another page starts at its top; going back keeps the browser's position. */
export function useScrollToTop(): void {
  const { pathname } = useLocation()
  const isLink = useNavigationType() === 'PUSH'
  // biome-ignore lint/correctness/useExhaustiveDependencies: only a new path is a new page.
  useEffect(() => {
    if (isLink) window.scrollTo(0, 0)
  }, [pathname])
}
