/**
 * Reduces a store's active flag and marketplace status to a single status. Rejection outranks the
 * flag, an inactive store counts as suspended, and an active one without a marketplace status
 * counts as active.
 */
export type MerchantStatus = 'active' | 'suspended' | 'rejected' | 'pending_approval'

export interface Standing {
  is_active: boolean
  marketplace_status: MerchantStatus | null
}

export function classifyMerchantStatus({ is_active, marketplace_status }: Standing): MerchantStatus {
  if (marketplace_status === 'rejected') return 'rejected'
  return is_active ? (marketplace_status ?? 'active') : 'suspended'
}
