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
  const unanswered = new Map<string, Sent>()
  return {
    /** `sent` is whatever the screen needs to go on from, should this save turn out to be written. */
    async send<Answer>(sent: Sent, write: (saveKey: string) => Promise<Answer>): Promise<Answer> {
      const saveKey = newId()
      unanswered.set(saveKey, sent)
      const answer = await write(saveKey)
      unanswered.delete(saveKey)
      return answer
    },

    /** Returns, once, the failed saves that were committed; the others never will be. Throws while that is unknown. */
    async settle(storeId: string): Promise<WrittenSave<Sent>[]> {
      await setStoreContext(storeId)
      const written: WrittenSave<Sent>[] = []
      for (const [saveKey, sent] of unanswered) {
        const answers = unwrap(
          await backendClient.rpc('settle_product_save', { p_store_id: storeId, p_save_key: saveKey }),
          'Error in settle_product_save:',
        )
        if (answers) written.push({ sent, answers: answers.map(readRowAnswer) })
      }
      unanswered.clear()
      return written
    },
  }
}

export type SaveTracker<Sent> = ReturnType<typeof createSaveTracker<Sent>>
