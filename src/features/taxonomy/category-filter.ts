/*
 * Searches and sorts the categories, then splits them into active and inactive lists.
 */
import type { Category } from '@/services/taxonomy/category-service'
import { mentions } from './mentions'
import type { StarterSubcategory } from './starter-subcategories/template'
import type { Status } from './subcategory-rows'

/** A category is also found by the goods typical of it. */
export function filterCategories(
  categories: readonly Category[],
  search: string,
  status: Status,
  startersOf: (categoryName: string) => readonly StarterSubcategory[],
): { active: Category[]; inactive: Category[] } {
  // `filter` returns a new array, so the in-place `sort` doesn't touch the read-only input;
  // sorting before the split puts both lists in name order.
  const matches = categories
    .filter(({ name, description }) =>
      [{ name, description }, ...startersOf(name)].some((one) =>
        mentions([one.name, one.description], search),
      ),
    )
    .sort((a, b) => a.name.localeCompare(b.name))
  // The status empties the list it rules out; `all` leaves both filled.
  return {
    active: status === 'inactive' ? [] : matches.filter(({ active }) => active),
    inactive: status === 'active' ? [] : matches.filter(({ active }) => !active),
  }
}
