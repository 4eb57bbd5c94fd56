import type { PageRequest } from '@/foundation/backend/page-request'

/** Which stores a cross-store list covers. */
export interface StoreScopeFilters {
  storeId?: string
  storeType?: 'all' | 'retail' | 'wholesale'
  source?: 'all' | 'mv_native' | 'agency'
  /** Takes the place of `source`. */
  agencyId?: string
}

export const EVERY_STORE: StoreScopeFilters = {
  storeId: 'all',
  storeType: 'all',
  source: 'all',
  agencyId: '',
}

/** The filters as conditions on the columns that the operator's views share. */
export function scopeConditions({
  storeId,
  storeType,
  source,
  agencyId,
}: StoreScopeFilters): Record<string, string> {
  const columns = {
    store_id: storeId,
    store_type: storeType,
    source: agencyId ? 'all' : source,
    agency_id: agencyId,
  }
  return Object.fromEntries(
    Object.entries(columns).flatMap(([column, value]) => (value && value !== 'all' ? [[column, value]] : [])),
  )
}

/** The arguments that the procedures of all cross-store lists take. */
export const pageArguments = ({ filters, from, to }: PageRequest<StoreScopeFilters>) => ({
  p_match: scopeConditions(filters),
  p_from: from,
  p_to: to,
})
