import { useRef } from 'react'
import { newId } from './new-id'

/**
 * Idempotency keys for a form that stays open after a save: the same content keeps its key until `renew`, so that trying
 * again after a lost response writes once.
 */
export function useRetryKey() {
  const attempt = useRef<{ key: string; content: string }>(null)
  return {
    keyFor(content: string): string {
      if (attempt.current?.content !== content) attempt.current = { key: newId(), content }
      return attempt.current.key
    },
    /** Once saved, the same content is a new record. */
    renew(): void {
      attempt.current = null
    },
  }
}
