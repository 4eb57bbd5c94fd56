/*
 * Draws the store type and source selects of a cross-store list, and an agency select once the
 * source is "agency". It holds no filter state: values come from the filters, and each choice goes
 * back as a partial change.
 */
import { queryOptions, useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { SearchableSelect } from '@/ui/searchable-select'
import type { StoreScopeFilters } from './store-scope'

/**
 * The literal types let a chosen value pass as a StoreScopeFilters field without a cast.
 */
const TYPES = [
  { value: 'all', label: 'All types' },
  { value: 'retail', label: 'Retail' },
  { value: 'wholesale', label: 'Wholesale' },
] as const

const SOURCES = [
  { value: 'all', label: 'All sources' },
  { value: 'mv_native', label: 'MV-native' },
  { value: 'agency', label: 'Agency' },
] as const

const agencyOptionsQuery = queryOptions({
  queryKey: ['operator', 'agencies', 'options'],
  queryFn: async () =>
    unwrap(await backendClient.rpc('brellix_agencies_overview')).map(({ id, name }) => ({
      value: id,
      label: name,
    })),
})

interface StoreTypeSourceFiltersProps {
  filters: StoreScopeFilters
  /**
   * Receives only the changed fields, so the caller must merge them into its filters.
   */
  onChange: (changes: StoreScopeFilters) => void
  /** Further filters, between the type and the source. */
  children?: ReactNode
}

export function StoreTypeSourceFilters({ filters, onChange, children }: StoreTypeSourceFiltersProps) {
  // Loaded whatever the source is. The empty default keeps the agency select hidden until there
  // are agencies to offer. A new source also clears the agency, because scopeConditions prefers
  // it: "mv_native" with a leftover agency would still filter by that agency.
  const { data: agencies = [] } = useQuery(agencyOptionsQuery)
  return (
    <>
      <ChoiceSelect
        label="Store type"
        options={TYPES}
        value={filters.storeType ?? 'all'}
        onValueChange={(storeType) => onChange({ storeType })}
      />
      {children}
      <ChoiceSelect
        label="Source"
        options={SOURCES}
        value={filters.source ?? 'all'}
        onValueChange={(source) => onChange({ source, agencyId: '' })}
      />
      {filters.source === 'agency' && agencies.length > 0 && (
        <SearchableSelect
          aria-label="Agency"
          className="w-56"
          placeholder="All agencies"
          searchPlaceholder="Search agencies…"
          options={[{ value: '', label: 'All agencies' }, ...agencies]}
          value={filters.agencyId}
          onChange={(agencyId) => onChange({ agencyId })}
        />
      )}
    </>
  )
}
