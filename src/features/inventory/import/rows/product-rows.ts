import { nameOfSizes } from '@/services/products/size-names'
import type { ImportTarget } from '../columns/target-fields'
import { plain } from './row-changes'
import type { ImportRow, ImportRowRecord } from './row-record'

/** What a row brings: goods to sell, a further picture of the product above, or what all sizes of a product have alike. */
export type RowRole = 'goods' | 'picture' | 'details'

export interface JoinedRow extends ImportRow {
  role: RowRole
}

/** What most exports write in a product's first row alone. */
const SHARED = [
  'name',
  'category_id',
  'subcategory_id',
  'description',
  'brand',
  'tags',
  'seo_title',
  'seo_description',
  'seo_keywords',
  'is_online_enabled',
  'google_product_category',
  'meta_product_category',
] as const satisfies (ImportTarget & keyof ImportRowRecord)[]

const groupOf = ({ record }: ImportRow) => plain(record.product_group)

const OF_GOODS: ImportTarget[] = ['name', 'sku', 'price', 'variant_name']
const isPicture = ({ given }: ImportRow) =>
  given.has('image') && !OF_GOODS.some((target) => given.has(target))

/** The row with what it leaves to its product's first one. `given` stays as it is, so that an update writes none of it. */
function withShared(row: ImportRow, first: ImportRow): ImportRowRecord {
  const missingFields = SHARED.filter((field) => !row.given.has(field) && first.given.has(field))
  return { ...row.record, ...Object.fromEntries(missingFields.map((field) => [field, first.record[field]])) }
}

/** A cell without a web address leaves the picture of the product as it is. */
function withoutLostPicture(row: JoinedRow): JoinedRow {
  if (row.role !== 'goods' || row.record.image || !row.given.has('image')) return row
  return { ...row, given: new Set([...row.given].filter((target) => target !== 'image')) }
}

/** The names of products whose rows have those of their sizes: "Polo - S" and "Polo - M". */
function namesOfGroups(rows: readonly JoinedRow[]): ReadonlyMap<string, string | undefined> {
  const sizes = new Map<string, { name: string; size?: string }[]>()
  for (const row of rows) {
    const { name, variant_name: size } = row.record
    if (!groupOf(row) || !name || !row.given.has('name') || row.role !== 'goods') continue
    if (!sizes.get(groupOf(row))?.push({ name, size })) sizes.set(groupOf(row), [{ name, size }])
  }
  return new Map([...sizes].map(([group, some]) => [group, nameOfSizes(some)]))
}

/**
 * Tells the rows of a file apart and completes those that continue a product. In some exports the product has a row of its
 * own, without a price, whose SKU the others name as their group.
 */
export function joinProductRows(rows: readonly ImportRow[]): JoinedRow[] {
  const groups = new Set(rows.map(groupOf))
  const parents = new Map<string, ImportRow>()
  for (const row of rows) {
    const sku = plain(row.record.sku)
    if (sku && groups.has(sku) && !groupOf(row) && !row.given.has('price')) parents.set(sku, row)
  }
  const firsts = new Map<string, ImportRow>()
  const joinedRows = rows.map((row): JoinedRow => {
    const group = groupOf(row)
    if (!group) return { ...row, role: parents.get(plain(row.record.sku)) === row ? 'details' : 'goods' }
    const parent = parents.get(group)
    const first = parent ?? firsts.get(group)
    if (!first) {
      firsts.set(group, row)
      return { ...row, role: 'goods' }
    }
    const record = withShared(row, first)
    if (record.category_id === first.record.category_id) record.subcategory_id ||= first.record.subcategory_id
    if (parent?.record.image) {
      record.product_image = parent.record.image
      record.pictures = [...(parent.record.pictures ?? []), ...(record.pictures ?? [])]
    }
    if (parent?.record.name && record.name) {
      // "Hoodie - Blue" is the size of the product "Hoodie".
      const { name } = parent.record
      record.variant_name ||= record.name.startsWith(`${name} - `)
        ? record.name.slice(name.length + 3)
        : record.name
      record.name = name
    }
    return { ...row, record, role: isPicture(row) ? 'picture' : 'goods' }
  })
  const names = namesOfGroups(joinedRows)
  const listedNames = new Map<string, string>()
  const groupsOfNames = new Set<string>()
  for (const { record, given } of rows) {
    const [group, name] = [plain(record.product_group), plain(record.name)]
    if (!group || !given.has('name')) continue
    if ((listedNames.get(group) ?? name) !== name) groupsOfNames.add(group)
    listedNames.set(group, name)
  }
  return joinedRows.map((row) => {
    const name = row.given.has('name') ? names.get(groupOf(row)) : undefined
    if (name) return withoutLostPicture({ ...row, record: { ...row.record, name } })
    // The product has the first one's name, so the others would lose theirs.
    const isNamed = row.role === 'goods' && groupsOfNames.has(groupOf(row)) && !row.record.variant_name
    return withoutLostPicture(
      isNamed ? { ...row, record: { ...row.record, variant_name: row.record.name } } : row,
    )
  })
}
