/**
 * Defines the value lists and labels from which the merchandising forms build their choices. The
 * lists are `as const` tuples, so zod enums and select options can take their literal types from
 * them.
 */
export const COLLECTION_PLACEMENT_KINDS = ['product', 'merchant', 'promotion'] as const
export const COLLECTION_PLACEMENT_LABELS = {
  product: 'Products',
  merchant: 'Merchants',
  promotion: 'Promotions',
}
export const COLLECTION_TYPES = ['manual', 'auto'] as const
export const COLLECTION_AUTO_KINDS = ['newest', 'best_selling'] as const

export const OPERATOR_FUNDED_PROMO_TYPES = ['percentage', 'fixed'] as const
/**
 * Extends the operator-funded types, so each type allowed there is also valid here. A type added
 * to this list needs a label below, because the promotion dialog looks labels up by type.
 */
export const MARKETPLACE_PROMO_TYPES = [...OPERATOR_FUNDED_PROMO_TYPES, 'bogo', 'bundle'] as const
export const MARKETPLACE_PROMO_TYPE_LABELS = {
  percentage: 'Percentage off',
  fixed: 'Fixed amount off',
  bogo: 'Buy one get one (BOGO)',
  bundle: 'Bundle',
}
export const PROMO_FUNDING_LABELS = { operator: 'Operator-funded', opt_in: 'Merchant opt-in' }
export const MARKETPLACE_PROMO_STATUSES = ['draft', 'scheduled', 'active', 'ended'] as const
export const MARKETPLACE_PROMO_SCOPES = ['all', 'category', 'merchant_set'] as const
