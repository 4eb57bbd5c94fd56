/*
 * Gives the ad tables narrower types and turns their values into text for display. An offer
 * carries slots and rate cards as two flat lists, which `activeRatesOf` joins by slot id.
 */
import type { Row } from '@/foundation/backend/records'
import { formatStoreDate } from '@/foundation/locale/dates'

export interface AdSlot extends Row<'ad_slots'> {
  /**
   * Tied to the label keys, so a new channel needs its label in `AD_PLACEMENT_LABELS` first. These
   * unions exist for the compiler only; nothing here checks a row against them.
   */
  channel: keyof typeof AD_PLACEMENT_LABELS
  placement_kind: 'product' | 'merchant'
  context_scope: 'global' | 'category' | 'search_term'
  contention_strategy: 'first_come' | 'auction'
  auction_type: 'second_price' | 'first_price' | null
}

export interface AdRateCard extends Row<'ad_rate_cards'> {
  tier: 'default' | 'bronze' | 'silver' | 'gold'
  pricing_model: 'cpd' | 'cpm' | 'cpc'
}

export type AdBooking = Row<'ad_bookings'> & { slot?: { name: string }; merchant?: { store_name: string } }

export interface AdOffer {
  slots: AdSlot[]
  rate_cards: AdRateCard[]
}

export const AD_PLACEMENT_LABELS = {
  homepage: 'Homepage',
  category: 'Category',
  search: 'Search',
  product_detail: 'Product detail',
  featured_merchants: 'Featured merchants',
}

/** A window is made of calendar days, which are the same in every time zone. */
export const formatWindow = (start: string | null, end: string | null) =>
  `${formatStoreDate(start?.slice(0, 10))} → ${formatStoreDate(end?.slice(0, 10))}`

/**
 * Cards that are switched off can be in the offer too, hence the check. The result may hold
 * several cards, or none.
 */
export const activeRatesOf = (slot: AdSlot, { rate_cards }: AdOffer) =>
  rate_cards.filter((card) => card.is_active && card.slot_id === slot.id)
