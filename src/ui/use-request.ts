import { useCallback, useRef, useState } from 'react'

/** One question at a time that a dialog answers: a newer one takes an older one's place, which gets `fallback`. */
export function useRequest<Options, Answer>(fallback: Answer) {
  const [request, setRequest] = useState<Options | null>(null)
  const pending = useRef<((answer: Answer) => void) | null>(null)
  const settle = useCallback((answer: Answer) => {
    pending.current?.(answer)
    pending.current = null
    setRequest(null)
  }, [])
  const ask = useCallback(
    (options: Options) =>
      new Promise<Answer>((resolve) => {
        pending.current?.(fallback)
        pending.current = resolve
        setRequest(() => options)
      }),
    [fallback],
  )
  return { request, ask, settle }
}
