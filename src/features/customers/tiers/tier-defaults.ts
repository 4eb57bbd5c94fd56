/**
 * The palette offered in the tier dialog, and the starter tiers a store can create in one go. The
 * five starters take the first five palette colours in the same order.
 */
export const CUSTOMER_TIER_COLORS = [
  { value: '#CD7F32', label: 'Bronze' },
  { value: '#C0C0C0', label: 'Silver' },
  { value: '#FFD700', label: 'Gold' },
  { value: '#E5E4E2', label: 'Platinum' },
  { value: '#B9F2FF', label: 'Diamond' },
  { value: '#6366F1', label: 'Indigo' },
  { value: '#EC4899', label: 'Pink' },
  { value: '#10B981', label: 'Green' },
] as const

/**
 * Ids and the store are added on saving. A colour must equal a palette value exactly, letter case
 * included, for its swatch to appear checked.
 */
export const DEFAULT_CUSTOMER_TIERS = [
  { name: 'Bronze', description: 'Entry level customers', color: '#CD7F32', sort_order: 1 },
  { name: 'Silver', description: 'Regular customers', color: '#C0C0C0', sort_order: 2 },
  { name: 'Gold', description: 'Valued customers', color: '#FFD700', sort_order: 3 },
  { name: 'Platinum', description: 'Premium customers', color: '#E5E4E2', sort_order: 4 },
  { name: 'Diamond', description: 'VIP customers', color: '#B9F2FF', sort_order: 5 },
]
