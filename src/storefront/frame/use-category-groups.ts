import { useQuery } from '@tanstack/react-query'
import { categoriesQuery } from '../catalogue/product-service'
import { MARKETPLACE_CATEGORY_GROUPS } from './category-groups'

/** The first groups of the menu that have something in stock, with the categories that do. */
export function useCategoryGroups() {
  const { data = [] } = useQuery(categoriesQuery(true))
  const stocked = new Set(data.map(({ category_name }) => category_name))
  return MARKETPLACE_CATEGORY_GROUPS.map((group) => ({
    ...group,
    categories: group.categories.filter((name) => stocked.has(name)),
  }))
    .filter(({ categories }) => categories.length > 0)
    .slice(0, 5)
}
