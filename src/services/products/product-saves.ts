import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { newId } from '@/foundation/runtime/new-id'
import { type ProductRowAnswer, readRowAnswer } from '@/services/products/product-rows'

/** A save that was written although it seemed to fail. One of a single product has one answer. */
export interface WrittenSave<Sent> {
  sent: Sent
  answers: ProductRowAnswer[]
}

/**
 * A save that fails may have been written all the same, with only its answer lost. A screen that lets the merchant try
 * again sends its saves through this, and asks what became of the earlier ones before it works out the next.
 */
export function createSaveTracker<Sent>() {
  const unansweredSaves = new Map<string, Sent>()
  return {
    /** `sent` is whatever the screen needs to go on from, should this save turn out to be written. */
    async send<Answer>(sentSave: Sent, write: (saveKey: string) => Promise<Answer>): Promise<Answer> {
      const saveKey = newId()
      unansweredSaves.set(saveKey, sentSave)
      const answer = await write(saveKey)
      unansweredSaves.delete(saveKey)
      return answer
    },

    /** Returns, once, the failed saves that were committed; the others never will be. Throws while that is unknown. */
    async settle(storeId: string): Promise<WrittenSave<Sent>[]> {
      await setStoreContext(storeId)
      const writtenSaves: WrittenSave<Sent>[] = []
      for (const [saveKey, sentSave] of unansweredSaves) {
        const answers = unwrap(
          await backendClient.rpc('settle_product_save', { p_store_id: storeId, p_save_key: saveKey }),
          'Error in settle_product_save:',
        )
        if (answers) writtenSaves.push({ sent: sentSave, answers: answers.map(readRowAnswer) })
      }
      unansweredSaves.clear()
      return writtenSaves
    },
  }
}

export type SaveTracker<Sent> = ReturnType<typeof createSaveTracker<Sent>>
