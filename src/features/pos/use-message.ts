import { useCallback, useEffect, useState } from 'react'
import { withdrawToasts } from '@/ui/toast'

const SHOWN_MS = 3000

export interface Message {
  tone: 'success' | 'danger'
  title: string
  description?: string
}

/** The latest message; it is dismissed after its timeout, or replaced by the next. */
export function useMessage() {
  const [message, showMessage] = useState<Message | null>(null)
  useEffect(() => {
    if (!message) return
    withdrawToasts()
    const timer = setTimeout(() => showMessage(null), SHOWN_MS)
    return () => clearTimeout(timer)
  }, [message])
  const refuse = useCallback((title: string) => showMessage({ tone: 'danger', title }), [])
  return { message, showMessage, refuse }
}
