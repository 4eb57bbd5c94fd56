/*
 * Guards the built-in subcategory templates: their category names must match the platform's, and
 * their texts must be unique within a category and short enough. It also checks how an agency's
 * own suggestions are nested and merged with the standard ones.
 */
import { expect, test } from 'vitest'
import { CATEGORY_SPEC_FAMILY } from '@/services/taxonomy/specification-families'
import { starterTemplatesWith } from './store-templates'
import { getStarterSubcategories, STARTER_SUBCATEGORY_TEMPLATES } from './templates.ts'

/**
 * Without agency categories, only the standard templates are under test.
 */
const { getStarterSubcategoryCategoryNames, hasStarterSubcategories } = starterTemplatesWith([])

test('every category of the platform has templates, and no other name does', () => {
  expect(getStarterSubcategoryCategoryNames().sort()).toEqual([...CATEGORY_SPEC_FAMILY.keys()].sort())
  // Near misses must find nothing. "toString" would turn up an inherited function if the lookup
  // used a plain object instead of a Map.
  for (const name of ['Furniture ', 'furniture', 'toString', '']) {
    expect(hasStarterSubcategories(name)).toBe(false)
    expect(getStarterSubcategories(name)).toEqual([])
  }
})

test('a category can take over all of its templates: no name stands twice, none is too long', () => {
  const rows = [...STARTER_SUBCATEGORY_TEMPLATES].flatMap(([category, templates]) => {
    const own = templates.flatMap((template) => [template, ...(template.children ?? [])])
    // The category stands in both arrays so that a failure names it.
    expect([category, new Set(own.map(({ name }) => name.toLowerCase())).size]).toEqual([
      category,
      own.length,
    ])
    return own
  })
  // Changes with each template added or removed.
  expect(rows).toHaveLength(971)
  for (const { name, description } of rows) {
    // Allows 2 to 31 characters with no space at either end; descriptions may have 2 to 56.
    expect(name).toMatch(/^\S.{0,29}\S$/)
    expect(description).toMatch(/^\S.{0,54}\S$/)
  }
})

test('an agency’s suggestions nest, and stand before the standard ones of a relabelled category', () => {
  const row = (name: string, parent_name: string | null = null) => ({ name, description: null, parent_name })
  // "Off" is no row in the list, so "Clay" is expected at the top level.
  const subcategories = [row('Cleansers'), row('Oils', 'Cleansers'), row('Argan', 'Oils'), row('Clay', 'Off')]
  const offered = starterTemplatesWith([
    { category: 'Face', template_name: 'Skincare', subcategories },
  ]).getStarterSubcategories('Face')
  expect(offered.slice(0, 3)).toMatchObject([
    { name: 'Cleansers', children: [{ name: 'Oils', children: [{ name: 'Argan' }] }] },
    { name: 'Clay' },
    { name: 'Toners & Mists' },
  ])
})
