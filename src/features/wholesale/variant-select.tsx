/*
 * Lets a form choose one or several product variants from a list that the server searches. Both
 * selects share one hook, which merges two queries: one for the typed text and one for the values
 * already chosen. Typing updates `search` at once, while the server is asked only for the
 * debounced text.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { variantOptionsQuery } from '@/services/wholesale/prices-service'
import { likeliestFirst } from '@/ui/find-options'
import { matchesSearch } from '@/ui/matches-search'
import { SearchableSelect } from '@/ui/searchable-select'
import { useDebouncedValue } from '@/ui/use-debounced-value'

/** The store's variants as the server finds them, with the labels of those that are chosen. */
function useVariantOptions(chosen: string[]) {
  const storeId = useStoreId()
  const [search, onSearch] = useState('')
  const searchedText = useDebouncedValue(search)
  const searchQuery = useQuery({
    ...variantOptionsQuery(storeId, searchedText),
    placeholderData: keepPreviousData,
  })
  // Asks for the chosen values themselves, so that they have labels even when the search doesn't
  // find them. Only the last 50 are sent: of 60 chosen, the first 10 get a label only if the
  // search returns them.
  const chosenQuery = useQuery({
    ...variantOptionsQuery(storeId, chosen.slice(-50)),
    enabled: chosen.length > 0,
    placeholderData: keepPreviousData,
  })
  // Keeps an option from being listed twice: if the search finds A and B while B and C are chosen,
  // only C is added. Before the first answer the set is empty.
  const isFound = new Set(searchQuery.data?.map((option) => option.value))
  const others = chosenQuery.data?.filter(
    (option) => !isFound.has(option.value) && matchesSearch([option.label, option.description], search),
  )
  const found = searchQuery.data?.map((option) => ({ ...option, keywords: [option.description] }))
  return {
    options: [...likeliestFirst(found ?? [], searchedText), ...(others ?? [])],
    onSearch,
    // Enter would choose what was found for fewer letters.
    loading: searchQuery.isFetching || searchedText !== search,
    searchPlaceholder: 'Search products…',
    emptyText: searchQuery.error ? 'Failed to load products' : 'No products match',
  }
}

interface Control<Value> {
  value: Value
  onValueChange: (value: Value) => void
  placeholder: string
}

export function VariantSelect({ value, onValueChange, placeholder }: Control<string>) {
  return (
    <SearchableSelect
      {...useVariantOptions(value ? [value] : [])}
      placeholder={placeholder}
      value={value}
      onChange={onValueChange}
    />
  )
}

/**
 * Passes its array straight to the hook, whereas the single select has to wrap its value, or pass
 * an empty list that keeps the second query off.
 */
export function VariantMultiSelect({ value, onValueChange, placeholder }: Control<string[]>) {
  return (
    <SearchableSelect
      {...useVariantOptions(value)}
      multiple
      placeholder={placeholder}
      values={value}
      onValuesChange={onValueChange}
    />
  )
}
