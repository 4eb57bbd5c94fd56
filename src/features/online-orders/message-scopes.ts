/*
 * Converts a saved message's scope between its two id columns and a single string, and supplies
 * the choices and labels for that string. The same "cat:" and "sub:" values run through all of it,
 * so the prefixes must change together.
 */
import { queryOptions } from '@tanstack/react-query'
import type { OrderStatusNotePreset } from '@/services/online-orders/order-notes-service'
import { getCategories } from '@/services/taxonomy/category-service'
import { getSubcategories } from '@/services/taxonomy/subcategory-service'

/** A saved message's scope as one value: '' for all orders, "cat:ID" or "sub:ID". */
export function scopeOf({ category_id, subcategory_id }: OrderStatusNotePreset): string {
  // The subcategory wins when both ids are set, being the narrower scope.
  if (subcategory_id) return `sub:${subcategory_id}`
  return category_id ? `cat:${category_id}` : ''
}

/**
 * Both prefixes are four characters long, hence `slice(4)`; '' matches neither and gives two
 * nulls.
 */
export const scopeColumns = (scope: string) => ({
  category_id: scope.startsWith('cat:') ? scope.slice(4) : null,
  subcategory_id: scope.startsWith('sub:') ? scope.slice(4) : null,
})

export const messageScopesQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, 'subcategories', 'message-scopes'],
    staleTime: 0,
    queryFn: async () => {
      const [categories, subcategories] = await Promise.all([
        getCategories(storeId),
        getSubcategories(storeId),
      ])
      return categories.flatMap(({ id, name: group }) => [
        { value: `cat:${id}`, name: group, label: `Everything in ${group}`, group },
        ...subcategories
          .filter(({ category_id }) => category_id === id)
          .map(({ id, name }) => ({ value: `sub:${id}`, name, label: name, group })),
      ])
    },
  })

/**
 * The fallback names cover a scope absent from the list, such as one still loading.
 */
export function scopeLabel(scope: string, scopes: { value: string; name: string }[]): string {
  if (!scope) return 'All orders'
  return (
    scopes.find(({ value }) => value === scope)?.name ??
    (scope.startsWith('sub:') ? 'A subcategory' : 'A category')
  )
}
