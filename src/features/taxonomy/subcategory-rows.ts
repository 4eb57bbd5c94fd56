import { plural } from '@/foundation/text/plural'
import type { FiledSubcategory } from '@/services/taxonomy/subcategory-service'
import type { SubcategoryNode } from '@/services/taxonomy/subcategory-tree'
import { mentions } from './mentions'

export type Status = 'all' | 'active' | 'inactive'

export interface SubcategoryFilter {
  /** Empty for all. */
  categoryId: string
  search: string
  status: Status
}

const { compare } = new Intl.Collator(undefined, { numeric: true })

/** By category and name, as people look for them. */
export function inOrder(subcategories: readonly FiledSubcategory[]): FiledSubcategory[] {
  return subcategories.toSorted(
    (a, b) => compare(a.categories?.name ?? '', b.categories?.name ?? '') || compare(a.name, b.name),
  )
}

export type Node = SubcategoryNode<FiledSubcategory>

/** What matches, with everything above it, so that it is seen in its place. */
export function filterSubcategories(
  subcategories: readonly FiledSubcategory[],
  { categoryId, search, status }: SubcategoryFilter,
): FiledSubcategory[] {
  const byId = new Map(subcategories.map((one) => [one.id, one]))
  const visible = new Set<FiledSubcategory>()
  for (const one of subcategories) {
    const matches =
      (!categoryId || one.category_id === categoryId) &&
      (status === 'all' || (status === 'active') === Boolean(one.active)) &&
      mentions([one.name, one.description], search)
    let shownRow = matches ? one : undefined
    while (shownRow && !visible.has(shownRow)) {
      visible.add(shownRow)
      shownRow = byId.get(shownRow.parent_id ?? '')
    }
  }
  return subcategories.filter((one) => visible.has(one))
}

export interface FlatRow {
  node: Node
  parentName: string | null
}

/** Parents before their children. */
export function flatten(roots: readonly Node[]): FlatRow[] {
  const rows: FlatRow[] = []
  const add = (nodes: readonly Node[], parentName: string | null) => {
    for (const node of nodes) {
      rows.push({ node, parentName })
      add(node.children, node.name)
    }
  }
  add(roots, null)
  return rows
}

export interface TreeRow {
  node: Node
  /** 0 for a root. */
  depth: number
  /** For each level between the root and this row, whether a line leads past it to a later branch. */
  lines: boolean[]
  /** The last of its siblings: the line from above ends here. */
  isLast: boolean
}

/** The tree's rows in display order, without collapsed branches. */
export function treeRows(roots: readonly Node[], collapsed: ReadonlySet<string>): TreeRow[] {
  const rows: TreeRow[] = []
  const add = (row: TreeRow) => {
    rows.push(row)
    const { node, depth, lines, isLast } = row
    if (collapsed.has(node.id)) return
    const passed = depth === 0 ? [] : [...lines, !isLast]
    node.children.forEach((child, at) => {
      add({ node: child, depth: depth + 1, lines: passed, isLast: at === node.children.length - 1 })
    })
  }
  for (const root of roots) add({ node: root, depth: 0, lines: [], isLast: true })
  return rows
}

/** What a deletion means for products and children, as the question before it says. */
export function deletionMessage(products: number, children: number): string {
  const clauses = [
    products > 0 && `${products} product(s) will lose this subcategory`,
    children > 0 && `${children} child ${subcategoryNoun(children)} will become top-level`,
  ].filter(Boolean)
  const what = clauses.length > 0 ? clauses.join('; ') : 'It will be removed right away'
  return `${what}.`
}

export const subcategoryNoun = (count: number) => plural(count, 'subcategory', 'subcategories')
