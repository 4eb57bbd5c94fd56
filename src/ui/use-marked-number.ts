import { useRef } from 'react'
import type { InputProps } from '@/ui/input'

/** Less than a digit: a hand that clicks may move by so much. */
const SLIP_PX = 5

type Handlers = Pick<InputProps, 'onFocus' | 'onMouseDown' | 'onMouseUp' | 'onInput' | 'onPaste'>

/**
 * Marks a number that gets the focus. Whoever goes there means another one: a 3 typed beside "1" would be 13. Several cells that
 * are pasted from a spreadsheet stay apart: browsers put blanks between them, as between thousands.
 */
export function useMarkedNumber({
  onFocus,
  onMouseDown,
  onMouseUp,
  onInput,
  onPaste,
}: Handlers): Required<Handlers> {
  /** Neither clicked nor typed in since it got the focus. */
  const isUntouched = useRef(false)
  const pressedAt = useRef(0)
  return {
    onFocus(event) {
      onFocus?.(event)
      // Marked, it would look as if typing replaced it.
      if (event.target.readOnly) return
      event.target.select()
      isUntouched.current = true
    },
    onMouseDown(event) {
      onMouseDown?.(event)
      pressedAt.current = event.clientX
      const isPlain = event.button === 0 && !event.ctrlKey && !event.shiftKey
      if (!isPlain || event.detail > 1) return
      // A mark that is there when the mouse moves is dragged along: the number would end up in the next box.
      event.currentTarget.focus({ preventScroll: true })
      event.currentTarget.setSelectionRange(0, 0)
    },
    onMouseUp(event) {
      onMouseUp?.(event)
      const { selectionStart, selectionEnd } = event.currentTarget
      const isClick = selectionStart === selectionEnd || Math.abs(event.clientX - pressedAt.current) < SLIP_PX
      // The first click marks it, also where a dialog or Tab had. The next one places the cursor.
      if (isUntouched.current && isClick) {
        event.preventDefault()
        event.currentTarget.select()
      }
      isUntouched.current = false
    },
    onInput(event) {
      onInput?.(event)
      isUntouched.current = false
    },
    onPaste(event) {
      onPaste?.(event)
      const cells = event.clipboardData
        .getData('text')
        .trim()
        .split(/[\t\r\n]+/)
      if (cells.length < 2 || !/^(numeric|decimal)$/.test(event.currentTarget.inputMode)) return
      event.preventDefault()
      document.execCommand('insertText', false, cells.join('; '))
    },
  }
}
