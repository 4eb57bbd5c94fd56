import { useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { toast, withdrawToasts } from '@/ui/toast'

const SHOWN_MS = 3000

export interface Message {
  tone: 'success' | 'danger'
  title: string
  description?: string
}

/**
 * The latest message; it is dismissed after its timeout, or replaced by the next. What comes once the page was left, as the
 * answer to a scan may, is a toast.
 */
export function useMessage() {
  const [message, setMessage] = useState<Message | null>(null)
  const isOpen = useRef(false)
  // Before what was scanned while the till was loading is answered for.
  useLayoutEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  const showMessage = useCallback((next: Message) => {
    if (isOpen.current) return setMessage(next)
    const { tone, title, description } = next
    toast({ title, description, variant: tone === 'danger' ? 'destructive' : tone, isPassing: true })
  }, [])
  useEffect(() => {
    if (!message) return
    withdrawToasts()
    const timer = setTimeout(() => setMessage(null), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [message])
  const refuse = useCallback((title: string) => showMessage({ tone: 'danger', title }), [showMessage])
  return { message, showMessage, refuse, isOpen }
}
