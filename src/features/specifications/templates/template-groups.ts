/*
 * Filters templates and sorts them into alphabetical groups by category family, and picks the name
 * each is shown under.
 */
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import { getCategoryFamily, SPEC_TEMPLATE_NAME_BY_FAMILY } from '@/services/taxonomy/specification-families'
import { matchesSearch } from '@/ui/matches-search'
import { ALL_CATEGORIES, type CatalogueFilters } from '../catalogue'

/**
 * Without a category, the part before the first spaced dash is dropped: "Home — Lamps" becomes
 * "Lamps". If that leaves nothing, the full name stays.
 */
export const displayName = ({ category, name }: SpecificationTemplate) =>
  category?.name ?? (name.replace(/^.+?\s+—\s+/, '') || name)

/** The templates that pass the filters, under their category's family. */
export function groupTemplates(templates: SpecificationTemplate[], { search, category }: CatalogueFilters) {
  const groups = new Map<string, SpecificationTemplate[]>()
  for (const template of templates) {
    // Once a category is chosen, templates without one drop out too.
    if (category !== ALL_CATEGORIES && template.category_id !== category) continue
    if (!matchesSearch([template.name, template.category?.name], search)) continue
    const label = template.category
      ? SPEC_TEMPLATE_NAME_BY_FAMILY[getCategoryFamily(template.category.name)]
      : 'Other templates'
    // The group arrays are made here, so the in-place `sort` below leaves the caller's list alone.
    groups.set(label, [...(groups.get(label) ?? []), template])
  }
  const sortName = (template: SpecificationTemplate) => template.category?.name ?? template.name
  return [...groups]
    .map(([label, members]) => ({
      label,
      templates: members.sort((a, b) => sortName(a).localeCompare(sortName(b))),
    }))
    .sort((a, b) => a.label.localeCompare(b.label))
}
