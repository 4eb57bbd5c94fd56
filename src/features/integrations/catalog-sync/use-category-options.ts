/*
 * Builds the category choices for import forms, with the default first even while the store's own
 * categories are still loading.
 */
import { useQuery } from '@tanstack/react-query'
import { categoriesQuery } from '@/services/taxonomy/category-service'
import { DEFAULT_CATEGORY } from './source-options'

export function useCategoryOptions(storeId: string) {
  const { data: categories = [] } = useQuery(categoriesQuery(storeId))
  // The default is dropped from the fetched names so that it is not listed twice. Only an explicit
  // false hides a category.
  return [
    { value: DEFAULT_CATEGORY, label: 'General (default)' },
    ...categories
      .filter(({ name, active }) => active !== false && name !== DEFAULT_CATEGORY)
      .map(({ name }) => ({ value: name, label: name })),
  ]
}
