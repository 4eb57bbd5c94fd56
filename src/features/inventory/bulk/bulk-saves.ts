import { refreshProductCatalog } from '@/services/products/product-catalog'
import { nextProductRows, type ProductRow, writeProductRows } from '@/services/products/product-rows'
import { createSaveTracker } from '@/services/products/product-saves'
import { readableRefusal, reopenCategories } from '@/services/products/product-service'
import { reasonOf } from '../failure-reason'
import { type BulkProductGroup, changesOf, problemOf } from './bulk-products'
import { type BulkAction, type BulkState, bulkReducer } from './bulk-state'

interface Edit {
  now: BulkProductGroup
  stored: BulkProductGroup
  row: ProductRow
}

function editsOf(state: BulkState): Edit[] {
  return state.groups.flatMap((now) => {
    const stored = state.stored.get(now.product_id)
    if (!stored) return []
    const { product, variants } = changesOf({ now, stored })
    return { now, stored, row: { product: { ...product, id: now.product_id }, variants } }
  })
}

/** Saves the grid in batches; each product's write is atomic and idempotent. */
export function createBulkSaves() {
  const tracker = createSaveTracker<Edit[]>()

  return async function save(
    clicked: BulkState,
    storeId: string,
    dispatch: (action: BulkAction) => void,
    onProgress: (progress: { saved: number; total: number }) => void,
  ): Promise<{ saved: number; failed: string[] }> {
    let state = clicked
    const written: Edit[] = []
    const failed: string[] = []
    const saved = new Set<string>()

    function confirm(edits: Edit[]) {
      const action: BulkAction = { type: 'saved', sent: edits.map(({ now }) => now) }
      dispatch(action)
      state = bulkReducer(state, action)
      written.push(...edits)
      for (const { now } of edits) saved.add(now.product_id)
    }
    function refuse({ now, stored }: Edit, reason: string) {
      dispatch({ type: 'refused', productId: now.product_id, reason })
      failed.push(now.name.trim() || stored.name)
      saved.delete(now.product_id)
    }

    try {
      for (const { sent, answers } of await tracker.settle(storeId)) {
        confirm(sent.filter((_, at) => !answers[at]?.error))
      }
    } catch (error) {
      for (const edit of editsOf(state)) refuse(edit, reasonOf(error))
      return { saved: 0, failed }
    }

    const edits = editsOf(state)
    const total = new Set([...saved, ...state.stored.keys()]).size
    const sound = edits.filter((edit) => {
      const problem = problemOf(edit)
      if (problem) refuse(edit, problem)
      return !problem
    })
    for (let start = 0; start < sound.length; ) {
      const batch = nextProductRows(sound, start, ({ row }) => row)
      start += batch.length
      const rows = batch.map(({ row }) => row)
      try {
        const answers = await tracker.send(batch, (saveKey) => writeProductRows(rows, storeId, saveKey))
        confirm(batch.filter((_, at) => !answers[at]?.error))
        for (const [at, edit] of batch.entries()) {
          const error = answers[at]?.error
          if (error) refuse(edit, reasonOf(readableRefusal(error)))
        }
      } catch (error) {
        for (const edit of batch) refuse(edit, reasonOf(error))
      }
      onProgress({ saved: saved.size, total })
    }
    await reopenCategories(
      written.map(({ row }) => row.product),
      storeId,
    )
    await refreshProductCatalog(storeId)
    return { saved: saved.size, failed }
  }
}
