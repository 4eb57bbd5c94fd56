/*
 * Checks the pure helpers behind the subcategory views against one small family of shoes. The
 * filter cases work on the plain list, while the row cases first build a tree from it. The
 * deletion cases need neither.
 */
import { expect, test } from 'vitest'
import type { FiledSubcategory } from '@/services/taxonomy/subcategory-service'
import { buildSubcategoryTree } from '@/services/taxonomy/subcategory-tree'
import { deletionMessage, filterSubcategories, flatten, treeRows } from './subcategory-rows.ts'

/**
 * The name doubles as the id, so a parent can be given by its name. Only Lined has a description.
 */
const one = (name: string, parent_id: string | null = null, active = true): FiledSubcategory => ({
  id: name,
  name,
  parent_id,
  active,
  category_id: 'shoes',
  store_id: 'store',
  description: name === 'Lined' ? 'Warm inside' : null,
  image: null,
  deleted_at: null,
  created_at: '',
  updated_at: null,
  categories: { id: 'shoes', name: 'Shoes' },
})
/**
 * Boots holds Winter and Work, Winter holds Lined and Rain, and Sandals stands alone. Lined is the
 * only inactive one.
 */
const LIST = [
  one('Boots'),
  one('Winter', 'Boots'),
  one('Lined', 'Winter', false),
  one('Rain', 'Winter'),
  one('Work', 'Boots'),
  one('Sandals'),
]
/**
 * Lets everything through, so each case states only what it narrows.
 */
const ALL = { categoryId: '', search: '', status: 'all' as const }

// Only Lined matches the first three cases. Winter and Boots come along as its ancestors, although
// Winter and Boots are active.
test.each([
  [{ search: ' WARM' }, ['Boots', 'Winter', 'Lined']],
  [{ search: 'wärm' }, ['Boots', 'Winter', 'Lined']],
  [{ status: 'inactive' as const }, ['Boots', 'Winter', 'Lined']],
  [{ status: 'active' as const, search: 'sandal' }, ['Sandals']],
  [{ categoryId: 'bags' }, []],
])('%o shows what matches in its place', (filter, names) => {
  expect(filterSubcategories(LIST, { ...ALL, ...filter }).map(({ name }) => name)).toEqual(names)
})

test('rows know their parent, and the lines that pass them', () => {
  const roots = buildSubcategoryTree(LIST)
  expect(flatten(roots).map(({ node, parentName }) => [node.name, parentName])).toContainEqual([
    'Rain',
    'Winter',
  ])
  const drawn = (folded: string[]) =>
    treeRows(roots, new Set(folded)).map(({ node, depth, lines, isLast }) => [
      node.name,
      depth,
      lines,
      isLast,
    ])
  // Lined and Rain have [true] because Work still follows their parent Winter. Roots have no lines
  // and count as last.
  expect(drawn([])).toEqual([
    ['Boots', 0, [], true],
    ['Winter', 1, [], false],
    ['Lined', 2, [true], false],
    ['Rain', 2, [true], true],
    ['Work', 1, [], true],
    ['Sandals', 0, [], true],
  ])
  expect(drawn(['Boots']).map(([name]) => name)).toEqual(['Boots', 'Sandals'])
})

test.each([
  [0, 0, 'It will be removed right away.'],
  [0, 1, '1 child subcategory will become top-level.'],
  [3, 2, '3 product(s) will lose this subcategory; 2 child subcategories will become top-level.'],
])('deleting one with %i products and %i children', (products, children, message) => {
  expect(deletionMessage(products, children)).toBe(message)
})
