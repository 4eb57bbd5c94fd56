import { createContext, use, useCallback, useEffect, useState } from 'react'

type Work = () => Promise<unknown>
export type PendingWork = Set<Work>

/** Async work that a form awaits before submitting, such as an upload. */
export const BeforeSaveContext = createContext<PendingWork>(new Set())

/** Aborted when somebody closes the editor without saving, which ends the uploads in progress. */
export const ClosingContext = createContext<AbortSignal | undefined>(undefined)

/** Makes the enclosing form await `work` on every submit. */
export function useBeforeSave(work: Work): void {
  const pendingWork = use(BeforeSaveContext)
  useEffect(() => {
    pendingWork.add(work)
    return () => {
      pendingWork.delete(work)
    }
  }, [pendingWork, work])
}

/** Makes the enclosing form await the work in progress. */
export function useRunningWork(): <Result>(work: Promise<Result>) => Promise<Result> {
  const pendingWork = use(BeforeSaveContext)
  return useCallback(
    async (work) => {
      const runningWork = () => work
      pendingWork.add(runningWork)
      try {
        return await work
      } finally {
        pendingWork.delete(runningWork)
      }
    },
    [pendingWork],
  )
}

/** For the form, which passes the set and `closing` to its `EditorDialog` and awaits `settle` before it validates. */
export function usePendingWork() {
  const [pendingWork] = useState((): PendingWork => new Set())
  const [closing] = useState(() => new AbortController())
  return { pendingWork, closing, settle: () => Promise.allSettled([...pendingWork].map((work) => work())) }
}
