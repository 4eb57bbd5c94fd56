/*
 * Offers a status filter whose options show how many subcategories each would match, before other
 * filters.
 */
import { Select } from '@/ui/select'
import type { Status } from './subcategory-rows'

export interface StatusSelectProps {
  /** All of the store's, whatever the other filters say. */
  counted: readonly { active: boolean | null }[]
  value: Status
  onChange: (status: Status) => void
  className: string
}

export function StatusSelect({ counted, value, onChange, className }: StatusSelectProps) {
  // A null status counts as inactive: of 10 rows with 6 true, 3 false and 1 null, the labels say 6
  // active and 4 inactive.
  const activeCount = counted.filter(({ active }) => active).length
  return (
    <Select
      aria-label="Filter by status"
      className={className}
      value={value}
      onValueChange={(status) => onChange(status === 'active' || status === 'inactive' ? status : 'all')}
      options={[
        { value: 'all', label: `All statuses (${counted.length})` },
        { value: 'active', label: `Active (${activeCount})` },
        { value: 'inactive', label: `Inactive (${counted.length - activeCount})` },
      ]}
    />
  )
}
