import type { Store } from '@/foundation/backend/records'

export type MerchantStatus = 'active' | 'suspended' | 'rejected' | 'pending_approval'
export type Standing = Pick<Store, 'is_active' | 'marketplace_status'>

export function classifyMerchantStatus({ is_active, marketplace_status }: Standing): MerchantStatus {
  if (marketplace_status === 'rejected') return 'rejected'
  return is_active ? (marketplace_status ?? 'active') : 'suspended'
}
