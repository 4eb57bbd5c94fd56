/*
 * Lets the operator pick one store or all of them, with the choices taken from the shared store
 * options. The select is disabled while those load.
 */
import { Store } from 'lucide-react'
import { SearchableSelect } from '@/ui/searchable-select'
import { useStoreOptions } from '../use-store-options'

interface StoreFilterSelectProps {
  /** A store's id, or "all". */
  value?: string
  /**
   * Gets "all" and not an empty value when the choice is cleared, the word that scopeConditions
   * treats as no condition.
   */
  onChange: (value: string) => void
  label?: string
}

export function StoreFilterSelect({ value = 'all', onChange, label = 'Store' }: StoreFilterSelectProps) {
  const { choices, isLoading } = useStoreOptions()
  return (
    <div className="flex items-center gap-2">
      <Store aria-hidden="true" className="size-4 text-ink-faint" />
      <SearchableSelect
        aria-label={label}
        className="w-60"
        placeholder="All stores"
        searchPlaceholder="Search stores…"
        disabled={isLoading}
        value={value}
        onChange={(chosen) => onChange(chosen || 'all')}
        options={[{ value: 'all', label: 'All stores' }, ...choices]}
      />
    </div>
  )
}
