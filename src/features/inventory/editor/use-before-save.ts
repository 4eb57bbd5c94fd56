import { createContext, use, useCallback, useEffect, useRef, useState } from 'react'

type Work = () => Promise<unknown>

/** Async work that a form awaits before submitting, such as an upload. */
export const BeforeSaveContext = createContext<Set<Work>>(new Set())

/** Makes the enclosing form await `work` on every submit. */
export function useBeforeSave(work: Work): void {
  const waiting = use(BeforeSaveContext)
  useEffect(() => {
    waiting.add(work)
    return () => {
      waiting.delete(work)
    }
  }, [waiting, work])
}

/** Makes the enclosing form await the work in progress. */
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

/**
 * For the form: `send` waits for what its fields asked it to wait for and then submits, unless the form has been closed
 * by then. One at a time, since a stock change sent twice would count twice.
 */
export function useSending(submit: () => Promise<void>) {
  const [waiting] = useState(() => new Set<Work>())
  const [isSending, setIsSending] = useState(false)
  const isRunning = useRef(false)
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])

  async function send() {
    if (isRunning.current) return
    isRunning.current = true
    setIsSending(true)
    try {
      await Promise.allSettled([...waiting].map((work) => work()))
      if (isOpen.current) await submit()
    } finally {
      isRunning.current = false
      setIsSending(false)
    }
  }
  return { waiting, isSending, send }
}
