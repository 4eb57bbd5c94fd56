import { useEffect, useState } from 'react'
import { toastError } from '@/ui/toast'

interface CopyOptions {
  /** The toast shown when the browser denies access to the clipboard. */
  failure?: [title: string, advice: string]
  /** How long `isCopied` stays true; null keeps it so. */
  resetAfterMs?: number | null
}

/** Copies a text to the clipboard, and tracks whether that has just happened. */
export function useCopy(text: string, { failure, resetAfterMs = 2000 }: CopyOptions) {
  const [copiedText, setCopiedText] = useState<string | null>(null)
  useEffect(() => {
    if (copiedText === null || resetAfterMs === null) return
    const timer = setTimeout(() => setCopiedText(null), resetAfterMs)
    return () => clearTimeout(timer)
  }, [copiedText, resetAfterMs])

  async function copy() {
    try {
      await navigator.clipboard.writeText(text)
      setCopiedText(text)
    } catch {
      if (failure) toastError(...failure)
    }
  }
  return { copy, isCopied: copiedText === text }
}
