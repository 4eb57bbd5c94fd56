/*
 * Deletes and restores gift cards through the shared soft-delete calls, and turns their result
 * flags into errors worded for a user, so a caller gets either `true` or an exception.
 */
import { restoreRow, softDeleteRow } from '@/services/soft-deletion'

/** Deletes the card; the backend posts the cancellation of its balance in the same transaction. */
export async function deleteGiftCard(giftCardId: string, storeId: string): Promise<true> {
  const { ok } = await softDeleteRow('gift_cards', giftCardId, storeId)
  if (!ok) throw new Error('This gift card could not be deleted — it may already have been removed.')
  return true
}

export async function restoreGiftCard(giftCardId: string, storeId: string): Promise<true> {
  const { ok, taken: takenField } = await restoreRow('gift_cards', giftCardId, storeId)
  // Asked before `ok`, so that a clash of codes gets its own advice instead of the general message
  // below.
  if (takenField) {
    throw new Error('Another gift card has this code by now. Give that one a different code first.')
  }
  if (!ok) {
    throw new Error(
      'This gift card could not be restored — it may already be back, or the 90-day window has passed.',
    )
  }
  return true
}
