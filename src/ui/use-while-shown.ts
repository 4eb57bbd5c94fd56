import { useEffect, useRef } from 'react'

/**
 * For what a dialog does after its work, such as closing itself: it may have been closed during that, and another one, which was
 * opened since, would close instead.
 */
export function useWhileShown<Input extends unknown[]>(act: ((...input: Input) => unknown) | undefined) {
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  return (...input: Input) => (isShown.current ? act?.(...input) : undefined)
}
