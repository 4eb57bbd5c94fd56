import type { Row } from '@/foundation/backend/records'

export type Subcategory = Row<'subcategories'>

export type SubcategoryNode<Item extends Subcategory = Subcategory> = Item & {
  children: SubcategoryNode<Item>[]
}

/** Roots and children keep the order of the list; one whose parent is not in the list is a root. */
export function buildSubcategoryTree<Item extends Subcategory>(
  subcategories: readonly Item[],
): SubcategoryNode<Item>[] {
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
    const siblings = byParent.get(subcategory.parent_id ?? '')
    if (siblings) siblings.push(subcategory)
    else byParent.set(subcategory.parent_id ?? '', [subcategory])
  }
  const descendants = new Map<string, Subcategory>()
  const subcategoryIds = [subcategoryId]
  for (const id of subcategoryIds) {
    for (const child of byParent.get(id) ?? []) {
      if (descendants.has(child.id)) continue
      descendants.set(child.id, child)
      subcategoryIds.push(child.id)
    }
  }
  return descendants
}

export function getSubcategoryDescendantIds(
  subcategoryId: string,
  subcategories: readonly Subcategory[],
): Set<string> {
  return new Set(descendantsOf(subcategoryId, subcategories).keys())
}

/** Includes the descendants of inactive ones: all are deactivated together. */
export function countActiveDescendants(subcategoryId: string, subcategories: readonly Subcategory[]): number {
  return [...descendantsOf(subcategoryId, subcategories).values()].filter(({ active }) => active).length
}

/** The item with this id, followed by its ancestors. Stops at a cycle. */
export function withAncestors<Item extends { id: string; parent_id: string | null }>(
  id: string | null,
  items: readonly Item[],
): Item[] {
  const byId = new Map<string | null, Item>(items.map((item) => [item.id, item]))
  const chain = new Set<Item>()
  let item = byId.get(id)
  while (item && !chain.has(item)) {
    chain.add(item)
    item = byId.get(item.parent_id)
  }
  return [...chain]
}

/** Counts the inactive ancestors, category included: all must be active before the subcategory can be. */
export function countInactiveAncestors(
  subcategoryId: string,
  subcategories: readonly Subcategory[],
  categories: readonly { id: string; active: boolean }[],
): number {
  const [start, ...above] = withAncestors(subcategoryId, subcategories)
  if (!start) return 0
  const category = categories.filter(({ id }) => id === start.category_id)
  return [...above, ...category].filter(({ active }) => !active).length
}
