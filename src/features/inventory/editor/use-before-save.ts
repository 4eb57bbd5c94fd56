import { createContext, use, useCallback, useEffect, useState } from 'react'

type Work = () => Promise<unknown>
export type PendingWork = Set<Work>

/** Async work that a form awaits before submitting, such as an upload. */
export const BeforeSaveContext = createContext<PendingWork>(new Set())

/** Aborted when somebody closes the editor without saving, which ends the uploads in progress. */
export const ClosingContext = createContext<AbortSignal | undefined>(undefined)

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

/** For the form, which passes the set and `closing` to its `EditorDialog` and awaits `settle` before it validates. */
export function usePendingWork() {
  const [pendingWork] = useState((): PendingWork => new Set())
  const [closing] = useState(() => new AbortController())
  return { pendingWork, closing, settle: () => Promise.allSettled([...pendingWork].map((work) => work())) }
}
