import type { Database } from '@/foundation/backend/database'
import type { StarterSubcategory } from './template'
import { getStarterSubcategories, STARTER_SUBCATEGORY_TEMPLATES } from './templates'

type AgencyCategory = Database['public']['Functions']['store_starter_subcategories']['Returns'][number]

/** The agency's suggestions first, then the standard ones. A row whose parent isn't offered goes to the top level. */
function suggestionsFor({ template_name, subcategories }: AgencyCategory): StarterSubcategory[] {
  const names = new Set(subcategories.map(({ name }) => name.toLowerCase()))
  const branch = ({ name, description }: AgencyCategory['subcategories'][number]): StarterSubcategory => {
    const children = subcategories.filter((row) => row.parent_name === name).map(branch)
    return { name, description: description ?? '', ...(children.length > 0 && { children }) }
  }
  return [
    ...subcategories.filter((row) => !names.has(row.parent_name?.toLowerCase() ?? '')).map(branch),
    ...getStarterSubcategories(template_name).filter(({ name }) => !names.has(name.toLowerCase())),
  ]
}

/** The suggestions of a store that has these categories from its agency. */
export function starterTemplatesWith(fromAgency: AgencyCategory[]) {
  const all = new Map(STARTER_SUBCATEGORY_TEMPLATES)
  for (const one of fromAgency) all.set(one.category, suggestionsFor(one))
  const hasStarterSubcategories = (category: string) => Boolean(all.get(category)?.length)
  return {
    hasStarterSubcategories,
    getStarterSubcategories: (category: string) => all.get(category) ?? [],
    getStarterSubcategoryCategoryNames: () => [...all.keys()].filter(hasStarterSubcategories),
  }
}
