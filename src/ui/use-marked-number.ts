import { useRef } from 'react'
import type { InputProps } from '@/ui/input'

type Handlers = Pick<InputProps, 'onFocus' | 'onMouseUp' | 'onInput'>

/** Marks a number that gets the focus. Whoever goes there means another one: a 3 typed beside "1" would be 13. */
export function useMarkedNumber({ onFocus, onMouseUp, onInput }: Handlers): Required<Handlers> {
  /** Neither clicked nor typed in since it got the focus. */
  const isUntouched = useRef(false)
  return {
    onFocus(event) {
      onFocus?.(event)
      event.target.select()
      isUntouched.current = true
    },
    onMouseUp(event) {
      onMouseUp?.(event)
      // The first click leaves the mark, also where a dialog or Tab had set it. The next one places the cursor.
      if (isUntouched.current) event.preventDefault()
      isUntouched.current = false
    },
    onInput(event) {
      onInput?.(event)
      isUntouched.current = false
    },
  }
}
