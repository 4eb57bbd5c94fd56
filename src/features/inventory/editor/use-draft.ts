import { useCallback, useRef, useState } from 'react'

/** A draft whose latest state can be read synchronously, also from stale closures. */
export function useDraft<Draft>(initial: () => Draft) {
  const [draft, setDraft] = useState(initial)
  const latest = useRef(draft)
  const change = useCallback((next: (now: Draft) => Draft) => {
    latest.current = next(latest.current)
    setDraft(latest.current)
  }, [])
  return { draft, change, latest }
}
