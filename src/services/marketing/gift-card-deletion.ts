import { createGiftCardCancellationAccountingEntry } from '@/services/accounting/accounting-integration-service'
import { createGiftCardReinstatementJournalEntry } from '@/services/accounting/event-postings'
import { getGiftCardById } from '@/services/marketing/gift-cards-service'
import { restoreRow, softDeleteRow } from '@/services/soft-deletion'

async function balanceOf(giftCardId: string, storeId: string): Promise<number> {
  return (await getGiftCardById(giftCardId, storeId))?.balance ?? 0
}

/** Deletes the card; what was left on it is no longer owed to its holder. */
export async function deleteGiftCard(giftCardId: string, storeId: string): Promise<true> {
  const balance = await balanceOf(giftCardId, storeId)
  const { ok } = await softDeleteRow('gift_cards', giftCardId, storeId)
  if (!ok) throw new Error('This gift card could not be deleted — it may already have been removed.')
  if (balance > 0) await createGiftCardCancellationAccountingEntry(giftCardId, balance, storeId)
  return true
}

export async function restoreGiftCard(giftCardId: string, storeId: string): Promise<true> {
  const { ok } = await restoreRow('gift_cards', giftCardId, storeId)
  if (!ok) {
    throw new Error(
      'This gift card could not be restored — it may already be back, or the 90-day window has passed.',
    )
  }
  const balance = await balanceOf(giftCardId, storeId)
  if (balance > 0) await createGiftCardReinstatementJournalEntry(giftCardId, balance, storeId)
  return true
}
