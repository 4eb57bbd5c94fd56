/*
 * Defines the shapes of campaigns, bookings and availability answers, and the calls and queries
 * that fetch or change them. Calls on behalf of a seller go through callSellerAds, which sets the
 * store context first; the slot list and the availability check don't. The query builders put the
 * store id first in their keys, so stores don't share cache entries, and a zero stale time makes
 * the lists refetch when a component mounts again.
 */
import { queryOptions } from '@tanstack/react-query'
import { setStoreContext } from '@/foundation/backend/backend-client'
import type { Row } from '@/foundation/backend/records'
import type { AdBooking } from '@/services/placements/ad-vocabulary'
import { type AdWindow, callMarketplaceAds, listAdSlots } from '@/services/placements/ads-client'

/**
 * Replaces the row's own type for creative with the two optional fields that are read here. This
 * is a compile-time claim and nothing checks it at run time.
 */
export type AdCampaign = Omit<Row<'ad_campaigns'>, 'creative'> & {
  creative: { headline?: string; image_url?: string }
}
type NewAdCampaign = Pick<AdCampaign, 'id' | 'name' | 'creative' | 'promoted_product_ids' | 'total_budget'>

export interface AdSlotAvailability {
  available: boolean
  capacity: number
  used: number
  remaining: number
  contention_strategy: string
  next_free_window: AdWindow | null
}

export interface AvailabilityRequest extends AdWindow {
  slot_id: string
  context: string | null
}

/**
 * A bid goes with auctions and a budget with pricing other than per day, so both are optional.
 */
export interface AdBookingRequest extends AdWindow {
  campaign_id: string
  slot_id: string
  context_value: string | null
  tier: string
  pricing_model: string
  bid_amount?: number
  budget?: number
}

export interface AdBookingCheckout {
  client_secret: string | null
  amount: number
  booking: AdBooking
}

type AdBookingStats = Record<'impressions' | 'billable_impressions' | 'clicks' | 'ctr' | 'spent', number>

/** `stats` is null for a booking that never ran. */
export type MeasuredBooking = AdBooking & { stats: AdBookingStats | null }

/**
 * The context must be in place before the call, hence the await. The store id is spread last, so a
 * field of the same name in params can't replace it.
 */
async function callSellerAds<Answer>(storeId: string, action: string, params: object = {}) {
  await setStoreContext(storeId)
  return callMarketplaceAds<Answer>(action, { ...params, merchant_store_id: storeId })
}

const listMyAdCampaigns = async (storeId: string) =>
  (await callSellerAds<{ campaigns: AdCampaign[] }>(storeId, 'my_campaigns')).campaigns

const listMyAdBookings = async (storeId: string) =>
  (await callSellerAds<{ bookings: MeasuredBooking[] }>(storeId, 'my_bookings')).bookings

const checkAdSlotAvailability = (request: AvailabilityRequest) =>
  callMarketplaceAds<AdSlotAvailability>('check_availability', request)

export const createAdCampaign = async (storeId: string, campaign: NewAdCampaign) =>
  (await callSellerAds<{ campaign: AdCampaign }>(storeId, 'create_campaign', campaign)).campaign

export const bookAdSlot = (storeId: string, request: AdBookingRequest) =>
  callSellerAds<AdBookingCheckout>(storeId, 'book', request)

export const cancelUnpaidBooking = async (storeId: string, booking_id: string) =>
  (await callSellerAds<{ booking: Pick<AdBooking, 'status'> }>(storeId, 'cancel_unpaid', { booking_id }))
    .booking

export const adCampaignsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'ads', 'campaigns'],
    staleTime: 0,
    queryFn: () => listMyAdCampaigns(storeId),
  })

/**
 * Gathers what the booking screen needs under one key. If either request fails, the whole query
 * fails.
 */
export const placementsQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'ads', 'placements'],
    staleTime: 0,
    queryFn: async () => {
      // The two requests don't depend on each other and run in parallel. Inactive slots are
      // dropped here, so readers of this query don't see them.
      const [offer, campaigns] = await Promise.all([listAdSlots(), listMyAdCampaigns(storeId)])
      return { ...offer, slots: offer.slots.filter((slot) => slot.is_active), campaigns }
    },
  })

/**
 * The request is part of the key, so each window and context has its own entry, dropped as soon as
 * nothing uses it. The key starts differently from the other queries, so invalidating the store's
 * 'ads' prefix doesn't touch it.
 */
export const availabilityQuery = (storeId: string, request: AvailabilityRequest) =>
  queryOptions({
    queryKey: [storeId, 'ad-availability', request],
    gcTime: 0,
    meta: { errorToast: 'Could not check availability' },
    queryFn: () => checkAdSlotAvailability(request),
  })

export const adPerformanceQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'ads', 'performance'],
    staleTime: 0,
    queryFn: () => listMyAdBookings(storeId),
  })
