import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { toast, withdrawToasts } from '@/ui/toast'

/** A refusal stays longer: the scanner's tone is the same, and most people look up only after the next article. */
const SHOWN_MS = { success: 3000, danger: 6000 }

/** On a phone, the toast with the refusal before covers the next one. */
const COVERED_MS = 8000

export interface Message {
  tone: 'success' | 'danger'
  title: string
  description?: string
}

function toToast({ tone, title, description }: Message): void {
  const isRefusal = tone === 'danger'
  toast({ title, description, variant: isRefusal ? 'destructive' : tone, isPassing: !isRefusal })
}

/**
 * The latest message; it is dismissed after its timeout, or replaced by the next. What comes once the page was left, as the
 * answer to a scan may, is a toast. So is a refusal that the next scan or the checkout takes away: nobody has read it yet,
 * and the customer would leave with goods that aren't in the cart.
 */
export function useMessage() {
  const [message, setMessage] = useState<Message | null>(null)
  const isOpen = useRef(false)
  const unreadRefusal = useRef<Message>(null)
  const coveredMs = useRef(0)
  const keepRefusal = useCallback((next?: Message) => {
    const refusal = unreadRefusal.current
    const isSaidAgain = refusal?.title === next?.title && refusal?.description === next?.description
    const isReplaced = refusal && !isSaidAgain
    if (isReplaced) toToast(refusal)
    coveredMs.current = isReplaced && next?.tone === 'danger' ? COVERED_MS : 0
    unreadRefusal.current = next?.tone === 'danger' ? next : null
  }, [])
  // Before what was scanned while the till was loading is answered for.
  useLayoutEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
      keepRefusal()
    }
  }, [keepRefusal])
  const showMessage = useCallback(
    (next: Message) => {
      if (!isOpen.current) return toToast(next)
      keepRefusal(next)
      setMessage(next)
    },
    [keepRefusal],
  )
  useEffect(() => {
    if (!message) return
    withdrawToasts()
    const timer = setTimeout(() => {
      unreadRefusal.current = null
      setMessage(null)
    }, coveredMs.current + SHOWN_MS[message.tone])
    return () => clearTimeout(timer)
  }, [message])
  return { message, showMessage, isOpen }
}
