/*
 * Answers questions about a flat list of subcategories linked by parent ids: the tree they form,
 * what lies below one, and what above it is switched off. The functions work on the list passed in
 * and leave its items unchanged. The two that look downwards share one walk, and the walks in both
 * directions remember what they have visited, so parent links that form a circle can't keep them
 * running.
 */
import type { Row } from '@/foundation/records'

export type Subcategory = Row<'subcategories'>

export type SubcategoryNode<Item extends Subcategory = Subcategory> = Item & {
  children: SubcategoryNode<Item>[]
}

/** Roots and children keep the order of the list; one whose parent is not in the list is a root. */
export function buildSubcategoryTree<Item extends Subcategory>(
  subcategories: readonly Item[],
): SubcategoryNode<Item>[] {
  // Every node exists before any is linked, so a child may come before its parent in the list. The
  // nodes are copies, which keeps `children` off the caller's items.
  const nodes = new Map<string, SubcategoryNode<Item>>(
    subcategories.map((subcategory) => [subcategory.id, { ...subcategory, children: [] }]),
  )
  const roots: SubcategoryNode<Item>[] = []
  for (const node of nodes.values()) {
    const parent = node.parent_id ? nodes.get(node.parent_id) : undefined
    ;(parent?.children ?? roots).push(node)
  }
  return roots
}

function descendantsOf(subcategoryId: string, subcategories: readonly Subcategory[]) {
  const byParent = new Map<string, Subcategory[]>()
  for (const subcategory of subcategories) {
    // Subcategories without a parent are collected under the empty string.
    const siblings = byParent.get(subcategory.parent_id ?? '')
    if (siblings) siblings.push(subcategory)
    else byParent.set(subcategory.parent_id ?? '', [subcategory])
  }
  const found = new Map<string, Subcategory>()
  const waiting = [subcategoryId]
  // The loop also reaches ids pushed while it runs, so it goes down level by level until nothing
  // new turns up.
  for (const id of waiting) {
    for (const child of byParent.get(id) ?? []) {
      if (found.has(child.id)) continue
      found.set(child.id, child)
      waiting.push(child.id)
    }
  }
  return found
}

export function getSubcategoryDescendantIds(
  subcategoryId: string,
  subcategories: readonly Subcategory[],
): Set<string> {
  return new Set(descendantsOf(subcategoryId, subcategories).keys())
}

/** Those below an inactive one count as well: they are all switched off together. */
export function countActiveDescendants(subcategoryId: string, subcategories: readonly Subcategory[]): number {
  return [...descendantsOf(subcategoryId, subcategories).values()].filter(({ active }) => active).length
}

/** Everything above that has to be on before this one can be, its category included. */
export function countInactiveAncestors(
  subcategoryId: string,
  subcategories: readonly Subcategory[],
  categories: readonly { id: string; active: boolean }[],
): number {
  const byId = new Map(subcategories.map((subcategory) => [subcategory.id, subcategory]))
  const start = byId.get(subcategoryId)
  // A subcategory that isn't in the list counts as having nothing inactive above it.
  if (!start) return 0
  const category = categories.find(({ id }) => id === start.category_id)
  // The category counts once, taken from the subcategory itself. An inactive category, an inactive
  // parent and an active grandparent make 2.
  let count = category && !category.active ? 1 : 0
  // Holds the start too, so a chain that leads back to it ends there without counting it.
  const visited = new Set([start.id])
  let above = byId.get(start.parent_id ?? '')
  while (above && !visited.has(above.id)) {
    visited.add(above.id)
    if (!above.active) count += 1
    above = byId.get(above.parent_id ?? '')
  }
  return count
}
