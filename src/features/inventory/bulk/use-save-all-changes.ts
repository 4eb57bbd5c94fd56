/*
 * Runs a save of the changed products and reports on it: progress while it lasts, then a message.
 * The grid's state is passed in at the call, so what is typed later isn't part of that save.
 * `onSaved` runs after failures as well, as some products may have been saved.
 */
import { type Dispatch, useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { useNotify } from '@/ui/use-notify'
import { useRecount } from '../recount/use-recount'
import { createBulkSaves } from './bulk-saves'
import type { BulkAction, BulkState } from './bulk-state'

/** Saves the changed products in the page's order; failed ones keep their changes and show the error. Render `recountDialog` once. */
export function useSaveAllChanges(storeId: string, dispatch: Dispatch<BulkAction>, onSaved: () => void) {
  const { notifyError, notifySuccess } = useNotify()
  const [progress, setProgress] = useState<{ saved: number; total: number } | null>(null)
  const { askCounts, recountDialog } = useRecount()
  // Created once and kept across renders; a plain call would make a new saver on each render.
  const [save] = useState(() => createBulkSaves(askCounts))

  const saveAllChanges = async (state: BulkState) => {
    setProgress({ saved: 0, total: state.stored.size })
    const { saved, failed, isDoubtful } = await save(state, storeId, dispatch, setProgress)
    setProgress(null)
    onSaved()
    if (failed.length === 0) {
      if (saved > 0) notifySuccess('Changes saved', `${formatCount(saved, 'product')} updated.`)
    } else {
      // Names three products at most: four failures read "A, B, C…".
      const failedText = failed.slice(0, 3).join(', ') + (failed.length > 3 ? '…' : '')
      if (isDoubtful) {
        notifyError(
          'No answer from the server',
          `It may have saved ${failedText} all the same. Save again once you are connected: nothing is counted twice.`,
        )
      } else notifyError(`Saved ${saved}, ${failed.length} failed`, `Could not save: ${failedText}`)
    }
  }
  return { progress, saveAllChanges, recountDialog }
}
