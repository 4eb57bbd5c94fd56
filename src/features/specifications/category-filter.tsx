/*
 * A searchable category picker controlled by its parent, with an extra first option that stands
 * for all categories.
 */
import { SearchableSelect } from '@/ui/searchable-select'
import { ALL_CATEGORIES } from './catalogue'

interface CategoryFilterProps {
  categories: readonly { id: string; name: string }[]
  value: string
  onChange: (category: string) => void
  allLabel?: string
}

export function CategoryFilter({
  categories,
  value,
  onChange,
  allLabel = 'All Categories',
}: CategoryFilterProps) {
  // Clearing is offered only while a real category is chosen. An empty value from the select is
  // turned into `ALL_CATEGORIES`, so the parent gets a value `filterCatalogue` understands.
  return (
    <SearchableSelect
      aria-label="Category"
      className="sm:w-52"
      placeholder={allLabel}
      searchPlaceholder="Search categories…"
      options={[
        { value: ALL_CATEGORIES, label: allLabel },
        ...categories.map(({ id, name }) => ({ value: id, label: name })),
      ]}
      allowClear={value !== ALL_CATEGORIES}
      value={value}
      onChange={(category) => onChange(category || ALL_CATEGORIES)}
    />
  )
}
