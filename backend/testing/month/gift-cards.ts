/*
 * Issues, changes, expires, deletes and restores gift cards at random, and keeps the sum of
 * balances expected from that in the tally. Steps on an existing card pick an id from the month's
 * list and read the card from the service first, so that the tally moves by its current balance.
 * Expired and deleted cards leave the list; deleted ones wait in `deletedCards` for a restore.
 */
import { roundToCents } from '@/foundation/money/money'
import { deleteGiftCard, restoreGiftCard } from '@/services/marketing/gift-card-deletion'
import {
  type BalanceUpdateMode,
  createGiftCard,
  type GiftCard,
  getGiftCardById,
  updateGiftCard,
} from '@/services/marketing/gift-cards-service'
import { amountBetween, type Business, isRestorable, type Month, pickAny, withRetries } from './month.ts'

export async function openGiftCards(month: Month): Promise<Business> {
  const { random, storeId, giftCardIds, tally } = month
  const deletedCards: { card: GiftCard; day: number }[] = []

  async function anyCard() {
    const id = pickAny(month, giftCardIds)
    return id ? getGiftCardById(id, storeId) : null
  }

  async function issue() {
    const card = {
      store_id: storeId,
      code: crypto.randomUUID(),
      value: amountBetween(month, 20, 300),
      max_redemptions: random.chance(0.4) ? random.between(1, 2) : null,
    }
    giftCardIds.push((await withRetries(month, () => createGiftCard(card), /duplicate key/)).id)
    tally.giftCardBalances += card.value
    return true
  }

  const raiseValue = (balanceUpdateMode: BalanceUpdateMode) => async () => {
    const card = await anyCard()
    if (!card) return false
    const raise = amountBetween(month, 5, 60)
    const value = roundToCents(card.value + raise)
    await withRetries(month, () => updateGiftCard(card.id, { value, balanceUpdateMode }, storeId))
    // For a card of value 100 with 40 left and a raise of 20, `topup` expects 60 left, `keep` 40,
    // and `replace` the whole new value of 120, a change of 80.
    tally.giftCardBalances += { topup: raise, keep: 0, replace: value - card.balance }[balanceUpdateMode]
    return true
  }

  async function cutValue() {
    const card = await anyCard()
    if (!card) return false
    const value = amountBetween(month, card.value / 4, card.value / 2)
    await withRetries(month, () => updateGiftCard(card.id, { value }, storeId))
    // The cut comes off the balance but stops at zero. Going from 100 to 40 cuts 60: a card with
    // 80 left keeps 20, while one with 30 left loses 30.
    tally.giftCardBalances -= Math.min(card.balance, card.value - value)
    return true
  }

  /** What it has paid for can still come back. */
  async function expire() {
    const card = await anyCard()
    if (!card || card.balance === card.value) return false
    await withRetries(month, () => updateGiftCard(card.id, { expiry_date: '2020-01-01' }, storeId))
    // Later steps here no longer pick the card, but its balance stays in the tally.
    giftCardIds.splice(giftCardIds.indexOf(card.id), 1)
    return true
  }

  async function remove() {
    const card = await anyCard()
    if (!card) return false
    await withRetries(month, () => deleteGiftCard(card.id, storeId), /already have been removed/)
    // Keeps the card as it was read before the deletion, because a restore adds that same balance
    // back.
    deletedCards.push({ card, day: month.day })
    giftCardIds.splice(giftCardIds.indexOf(card.id), 1)
    tally.giftCardBalances -= card.balance
    return true
  }

  async function restore() {
    // If no deleted card can be restored, one is deleted first. The pop below then takes the
    // latest deletion.
    if (!deletedCards.some(({ day }) => isRestorable(month, day)) && !(await remove())) return false
    const card = deletedCards.pop()?.card
    if (!card) return false
    await withRetries(month, () => restoreGiftCard(card.id, storeId), /already be back/)
    giftCardIds.push(card.id)
    tally.giftCardBalances += card.balance
    return true
  }

  return {
    steps: {
      'a gift card is issued': [8, issue],
      'a gift card is topped up': [3, raiseValue('topup')],
      'a gift card is refilled': [1, raiseValue('replace')],
      'a gift card is cut': [2, cutValue],
      'a gift card keeps its balance under a new value': [1, raiseValue('keep')],
      'a used gift card expires': [3, expire],
      'a gift card is deleted': [2, remove],
      'a gift card is restored': [1, restore],
    },
  }
}
