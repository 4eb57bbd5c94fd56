import { type Dispatch, useState } from 'react'
import { type BulkProductGroup, changesOf, problemOf } from '@/features/inventory/bulk/bulk-products'
import type { BulkAction, BulkState } from '@/features/inventory/bulk/bulk-state'
import { counted } from '@/features/inventory/counted'
import { explainBackendError } from '@/foundation/backend-errors'
import { refreshProductCatalog, setBulkRefreshSuppressed } from '@/services/product-catalog'
import { updateProductWithAllVariants } from '@/services/product-service'
import { useNotify } from '@/ui/use-notify'

async function saveOne(now: BulkProductGroup, stored: BulkProductGroup, storeId: string): Promise<void> {
  const problem = problemOf({ now, stored })
  if (problem) throw new Error(problem)
  const { product, variants } = changesOf({ now, stored })
  await updateProductWithAllVariants(now.product_id, product, variants, storeId)
}

/** Saves the changed products one after another; those that fail keep their changes and say why. */
export function useSaveAllChanges(storeId: string, dispatch: Dispatch<BulkAction>, onSaved: () => void) {
  const { notifyError, notifySuccess } = useNotify()
  const [progress, setProgress] = useState<{ saved: number; total: number } | null>(null)

  const saveAllChanges = async ({ groups, stored }: BulkState) => {
    const failed: string[] = []
    let saved = 0
    setProgress({ saved, total: stored.size })
    setBulkRefreshSuppressed(true)
    try {
      for (const group of groups) {
        const before = stored.get(group.product_id)
        if (!before) continue
        try {
          await saveOne(group, before, storeId)
          saved += 1
          dispatch({ type: 'saved', sent: group })
          setProgress({ saved, total: stored.size })
        } catch (error) {
          failed.push(group.name.trim() || before.name)
          const reason = explainBackendError(error).description
          dispatch({ type: 'refused', productId: group.product_id, reason })
        }
      }
    } finally {
      setBulkRefreshSuppressed(false)
    }
    await refreshProductCatalog(storeId)
    setProgress(null)
    onSaved()
    if (failed.length === 0) {
      notifySuccess('Changes saved', `${counted(saved, 'product')} updated.`)
    } else {
      const named = failed.slice(0, 3).join(', ') + (failed.length > 3 ? '…' : '')
      notifyError(`Saved ${saved}, ${failed.length} failed`, `Could not save: ${named}`)
    }
  }
  return { progress, saveAllChanges }
}
