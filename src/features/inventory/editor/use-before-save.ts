import { createContext, use, useCallback, useEffect, useRef, useState } from 'react'

type Work = () => Promise<unknown>

/** Work that a form waits for before it is handed over: an upload, a text that is still being read. */
export const BeforeSaveContext = createContext<Set<Work>>(new Set())

/** Has the form around it wait for `work` each time it is saved. */
export function useBeforeSave(work: Work): void {
  const waiting = use(BeforeSaveContext)
  useEffect(() => {
    waiting.add(work)
    return () => {
      waiting.delete(work)
    }
  }, [waiting, work])
}

/** Has the form around it wait for what is running now. */
export function useRunningWork(): <Result>(work: Promise<Result>) => Promise<Result> {
  const waiting = use(BeforeSaveContext)
  return useCallback(
    async (work) => {
      const running = () => work
      waiting.add(running)
      try {
        return await work
      } finally {
        waiting.delete(running)
      }
    },
    [waiting],
  )
}

/** For the form: what its fields asked it to wait for, and whether it is waiting. */
export function useWaitingWork() {
  const [waiting] = useState(() => new Set<Work>())
  const [isWaiting, setIsWaiting] = useState(false)
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  /** Answers whether the form is still open by then. */
  const settle = useCallback(async (): Promise<boolean> => {
    setIsWaiting(true)
    await Promise.allSettled([...waiting].map((work) => work()))
    setIsWaiting(false)
    return isOpen.current
  }, [waiting])
  return { waiting, isWaiting, settle }
}
