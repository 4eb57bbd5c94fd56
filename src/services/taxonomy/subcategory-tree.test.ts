/*
 * Checks the tree helpers on one small hand-made list, without a backend. The list holds a chain
 * four deep, an orphan, an inactive category and a loop.
 */
import { expect, test } from 'vitest'
import {
  buildSubcategoryTree,
  countActiveDescendants,
  countInactiveAncestors,
  getSubcategoryDescendantIds,
  type Subcategory,
} from './subcategory-tree.ts'

/**
 * The id serves as the name too; a test states only what matters to it.
 */
const one = (
  id: string,
  parent_id: string | null = null,
  active = true,
  category_id = 'on',
): Subcategory => ({
  id,
  parent_id,
  active,
  category_id,
  name: id,
  store_id: 'store',
  description: null,
  image: null,
  deleted_at: null,
  created_at: '',
  updated_at: null,
})
const CATEGORIES = [
  { id: 'on', active: true },
  { id: 'off', active: false },
]
const LIST = [
  one('boots'),
  one('winter', 'boots', false),
  one('lined', 'winter', false),
  one('fur', 'lined'),
  one('lost', 'gone'),
  one('alone', null, true, 'off'),
  // A loop, as a damaged import might leave one.
  one('hen', 'egg', false),
  one('egg', 'hen'),
]

test('a tree keeps the order of the list, and what has lost its parent stands on top', () => {
  const tree = buildSubcategoryTree(LIST)
  expect(tree.map(({ id }) => id)).toEqual(['boots', 'lost', 'alone'])
  expect(tree[0]?.children[0]?.children[0]?.children.map(({ id }) => id)).toEqual(['fur'])
})

// The loop brings 'hen' back as its own descendant, through 'egg'. Only 'egg' is active, hence 1.
test.each([
  ['boots', ['winter', 'lined', 'fur'], 1],
  ['fur', [], 0],
  ['hen', ['egg', 'hen'], 1],
])('what stands below %s', (id, below, active) => {
  expect([...getSubcategoryDescendantIds(id, LIST)]).toEqual(below)
  expect(countActiveDescendants(id, LIST)).toBe(active)
})

// The item's own state does not count: 'lined' is off, but only 'winter' above it makes the 1. For
// 'alone' it is the category.
test.each([
  ['boots', 0],
  ['lined', 1],
  ['fur', 2],
  ['alone', 1],
  ['egg', 1],
  ['unknown', 0],
])('%s has %i inactive above it', (id, count) => {
  expect(countInactiveAncestors(id, LIST, CATEGORIES)).toBe(count)
})
