/*
 * Carries the marketplace ad calls for operators: saving slots and rate cards, and reading the
 * offer, the revenue summary and the bookings. Writes send a whole record, so the two switch
 * functions first fetch the current list, take the record from it and change just is_active. The
 * two queries live under separate key roots.
 */
import { queryOptions } from '@tanstack/react-query'
import type { AdBooking, AdRateCard, AdSlot } from '@/services/placements/ad-vocabulary'
import { callMarketplaceAds, listAdSlots } from '@/services/placements/ads-client'

/**
 * A draft without an id is a new record, one with an id an existing record.
 */
type Draft<Stored> = Omit<Stored, 'id' | 'created_at'> & { id?: string }
export type AdSlotDraft = Draft<AdSlot>
export type AdRateCardDraft = Draft<AdRateCard>

export interface SlotRevenue {
  slot_id: string
  name: string
  slot_key: string
  currency: string
  revenue: number
}

export interface AdRevenueSummary {
  /** The largest total of one currency. */
  ad_revenue: number
  currency: string
  other_currencies: { currency: string; amount: number }[]
  bookings: { total: number; active: number; pending: number; by_slot: SlotRevenue[] }
}

/**
 * Two entries because neither key is a prefix of the other: invalidating the first alone would
 * leave the bookings lists as they are.
 */
export const ADVERTISING_KEYS = [
  ['operator', 'advertising'],
  ['operator', 'ad-bookings'],
]

export const upsertAdSlot = async (slot: AdSlotDraft) =>
  (await callMarketplaceAds<{ slot: AdSlot }>('upsert_slot', { slot })).slot

export const upsertAdRateCard = async (rate_card: AdRateCardDraft) =>
  (await callMarketplaceAds<{ rate_card: AdRateCard }>('upsert_rate_card', { rate_card })).rate_card

/** Slots and rate cards are saved whole: a colleague may have changed this one since it was shown. */
export async function switchAdSlot({ id, is_active }: Pick<AdSlot, 'id' | 'is_active'>) {
  const { slots } = await listAdSlots()
  // is_active comes after the spread so that it overrides the stored value.
  return upsertAdSlot({ ...requireRecord(slots, id), is_active })
}

export async function deactivateAdRateCard(id: string) {
  const { rate_cards } = await listAdSlots()
  return upsertAdRateCard({ ...requireRecord(rate_cards, id), is_active: false })
}

/**
 * Throws when the id is gone. Spreading undefined instead would send a record with nothing but
 * is_active.
 */
function requireRecord<Stored extends { id: string }>(records: Stored[], id: string): Stored {
  const record = records.find((one) => one.id === id)
  if (!record) throw new Error('It no longer exists. Reload the page.')
  return record
}

const getAdRevenueSummary = () => callMarketplaceAds<AdRevenueSummary>('revenue_summary')

async function listAdBookings(slotId: string, status: string) {
  // A filter left empty becomes undefined.
  const filters = { slot_id: slotId || undefined, status: status || undefined }
  return (await callMarketplaceAds<{ bookings: AdBooking[] }>('list_bookings', filters)).bookings
}

export const advertisingQuery = queryOptions({
  queryKey: ['operator', 'advertising'],
  staleTime: 0,
  queryFn: async () => {
    // Both calls run together, and if either fails the whole query fails.
    const [offer, summary] = await Promise.all([listAdSlots(), getAdRevenueSummary()])
    return { ...offer, summary }
  },
})

/**
 * Both filters are part of the key, so each combination is cached on its own.
 */
export const adBookingsQuery = (slotId: string, status: string) =>
  queryOptions({
    queryKey: ['operator', 'ad-bookings', slotId, status],
    staleTime: 0,
    queryFn: () => listAdBookings(slotId, status),
  })
