import { useCallback, useRef, useState } from 'react'

/** A draft whose newest state can be read at once, also by work that began before the last change. */
export function useDraft<Draft>(initial: () => Draft) {
  const [draft, setDraft] = useState(initial)
  const latest = useRef(draft)
  const change = useCallback((next: (now: Draft) => Draft) => {
    latest.current = next(latest.current)
    setDraft(latest.current)
  }, [])
  return { draft, change, latest }
}
