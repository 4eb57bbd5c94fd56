import { createContext, use, useCallback, useEffect, useState } from 'react'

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

/** For the form: `settle` is its `beforeSubmit`, and `waiting` the value of its `BeforeSaveContext`. */
export function usePendingWork() {
  const [waiting] = useState(() => new Set<Work>())
  return { waiting, settle: () => Promise.allSettled([...waiting].map((work) => work())) }
}
