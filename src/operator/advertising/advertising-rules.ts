/*
 * Holds the fixed choices for ad slots and rate cards, the starting values of new ones, and the
 * small calculations behind the advertising page. The functions are pure and return new values or
 * the input itself, so they can work directly on query data.
 */
import type { AdSlot } from '@/services/placements/ad-vocabulary'
import type { AdRateCardDraft, AdSlotDraft, SlotRevenue } from './advertising-service'

export const AD_SLOT_CHANNELS = [
  'homepage',
  'category',
  'search',
  'product_detail',
  'featured_merchants',
] as const
export const AD_PLACEMENT_KINDS = ['product', 'merchant'] as const
export const AD_CONTEXT_SCOPES = ['global', 'category', 'search_term'] as const
export const AD_PRICING_MODELS = ['cpd', 'cpm', 'cpc'] as const
export const AD_RATE_TIERS = ['default', 'bronze', 'silver', 'gold'] as const

export const AD_PRICING_MODEL_NAMES = {
  cpd: 'Cost per day (CPD)',
  cpm: 'Cost per 1,000 views (CPM)',
  cpc: 'Cost per click (CPC)',
}

export const newAdSlotDraft = (): AdSlotDraft => ({
  slot_key: '',
  name: '',
  description: '',
  channel: 'homepage',
  placement_kind: 'product',
  capacity: 1,
  context_scope: 'global',
  pricing_models: ['cpd'],
  contention_strategy: 'first_come',
  auction_type: 'second_price',
  disclosure_label: 'Sponsored',
  is_active: true,
})

/**
 * Starts with the model that was switched on first for this slot, since toggleModel appends. A
 * first model outside the known three, or an empty list, gives cpd.
 */
export const newAdRateCardDraft = (slot: AdSlot): AdRateCardDraft => ({
  slot_id: slot.id,
  tier: 'default',
  pricing_model: AD_PRICING_MODELS.find((model) => model === slot.pricing_models[0]) ?? 'cpd',
  unit_rate: 0,
  currency: 'USD',
  min_window_days: 1,
  max_window_days: 90,
  floor_price: null,
  is_active: true,
})

/** Keeps the order in which the models were switched on, and never switches the last one off. */
export function toggleModel(models: string[], model: string): string[] {
  if (!models.includes(model)) return [...models, model]
  // With one model left, the same array comes back unchanged.
  return models.length > 1 ? models.filter((one) => one !== model) : models
}

/** In percent; null without any active capacity. */
export function fillRate(slots: Pick<AdSlot, 'is_active' | 'capacity'>[], running: number): number | null {
  const capacity = slots.reduce((sum, slot) => sum + (slot.is_active ? slot.capacity : 0), 0)
  return capacity > 0 ? Math.min(100, Math.round((running / capacity) * 100)) : null
}

/** The best five, each with the width of its bar in percent. */
export function topSlots(bySlot: SlotRevenue[]) {
  // toSorted copies, so the array held in the query cache keeps its order.
  const top = bySlot.toSorted((one, other) => other.revenue - one.revenue).slice(0, 5)
  // Covers both an empty list and a top revenue of 0, either of which would otherwise spoil the
  // division below.
  const most = top[0]?.revenue || 1
  // The 2 keeps a small revenue visible: 200, 50 and 1 give widths of 100, 25 and 2, the last one
  // raised from 1.
  return top.map((slot) => ({ ...slot, width: Math.max(2, Math.round((slot.revenue / most) * 100)) }))
}
