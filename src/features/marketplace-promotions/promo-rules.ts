import type { MarketplacePromotion } from '@/services/placements/merchandising-client'

const PROMO_TYPE_LABELS = {
  percentage: 'Percentage off',
  fixed: 'Fixed amount off',
  bogo: 'Buy one get one',
  bundle: 'Bundle',
}

export function formatPromoValue({ promo_type, value }: MarketplacePromotion): string {
  if (promo_type === 'percentage') return `${value}% off`
  return promo_type === 'fixed' ? `${value} off` : PROMO_TYPE_LABELS[promo_type]
}

/** These kinds name products, so the store brings a promotion of its own. */
export const needsOwnPromotion = ({ promo_type }: MarketplacePromotion) =>
  promo_type === 'bogo' || promo_type === 'bundle'
