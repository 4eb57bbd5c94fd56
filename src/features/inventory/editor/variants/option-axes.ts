import { ATTRIBUTE_NAMES } from '@/services/products/column-names'
import { splitAtCommas } from '../tags'
import { blankVariant, type OptionRow, type VariantRow } from './variants-form'

export interface OptionAxis {
  name: string
  values: string[]
}

/** One value for each option, by the option's name. */
export type Combination = Record<string, string>

/** Each option multiplies the number of variants, so it is capped. */
export const MOST_VARIANTS = 500

/** The options that have a name and at least one value. */
export function usableAxes(rows: readonly OptionRow[]): OptionAxis[] {
  return rows
    .map(({ name, values }) => ({ name: name.trim(), values: splitAtCommas(values) }))
    .filter(({ name, values }) => name && values.length > 0)
}

export function countCombinations(axes: readonly OptionAxis[]): number {
  return axes.length === 0 ? 0 : axes.reduce((product, { values }) => product * values.length, 1)
}

/** The Cartesian product of the axes; the last axis varies fastest. */
export function combineAxes(axes: readonly OptionAxis[]): Combination[] {
  if (axes.length === 0) return []
  return axes.reduce<Combination[]>(
    (combinations, { name, values }) =>
      combinations.flatMap((one) => values.map((value) => ({ ...one, [name]: value }))),
    [{}],
  )
}

/** Options are typed anew for each delivery, and "colour" is the "Color" of the last one. */
export function optionKey(name: string): string {
  const key = name.toLowerCase()
  return Object.values(ATTRIBUTE_NAMES).find((names) => names.includes(key))?.[0] ?? key
}

export function variantAxisKey(record: Combination, names: readonly string[]): string {
  const values = new Map(Object.entries(record).map(([name, value]) => [optionKey(name), value]))
  return names.map((name) => `${name}=${values.get(optionKey(name)) ?? ''}`.toLowerCase()).join('|')
}

/** The same for "S / Red" and "s/red". Jeans of 30/32 and 32/30 are two sizes. */
const nameKey = (name: string) => name.toLowerCase().replace(/\s+/g, '')

/** Whether the row holds data worth a confirmation before it is dropped; a name alone doesn't count. */
export function isMeaningfulVariant(row: VariantRow): boolean {
  const { price, cost_price, stock, threshold, weight_grams, scannedBarcodes } = row
  return (
    row.id !== undefined ||
    [price, cost_price, stock, threshold, weight_grams].some((number) => number !== null && number > 0) ||
    [row.sku, row.barcode, row.image.url, row.mpn, row.dimensions_cm, row.variant_attributes.gtin].some(
      (text) => text?.trim(),
    ) ||
    scannedBarcodes.length > 0
  )
}

/** A new row for a combination that no existing row matches. */
export function buildGeneratedVariant(combination: Combination, name: string): VariantRow {
  return { ...blankVariant(false), name, generatedName: name, variant_attributes: combination }
}

export interface Generation {
  rows: VariantRow[]
  /** Rows with data that match no combination. */
  dropped: VariantRow[]
}

/**
 * A row for every combination; existing rows keep their values. Those that were imported or added one by one have no options:
 * their names tell what they are.
 */
export function generateVariants(present: readonly VariantRow[], axes: readonly OptionAxis[]): Generation {
  const names = axes.map(({ name }) => name)
  const rowsByKey = new Map<string, VariantRow>()
  for (const row of present) {
    const axisKey = variantAxisKey(row.variant_attributes, names)
    const key = axisKey === variantAxisKey({}, names) ? nameKey(row.name) : axisKey
    const otherRow = rowsByKey.get(key)
    if (!otherRow || isMeaningfulVariant(row) || !isMeaningfulVariant(otherRow)) rowsByKey.set(key, row)
  }
  const keptRows = new Set<VariantRow>()
  const rows = combineAxes(axes).map((combination) => {
    const name = names.map((axis) => combination[axis]).join(' / ')
    const row = rowsByKey.get(variantAxisKey(combination, names)) ?? rowsByKey.get(nameKey(name))
    // A duplicate value produces the same combination twice; only the first reuses the existing row.
    if (!row || keptRows.has(row)) return buildGeneratedVariant(combination, name)
    keptRows.add(row)
    return { ...row, name: row.name.trim() ? row.name : name }
  })
  const [first, ...duplicates] = rows
  return {
    rows:
      first && !rows.some((row) => row.is_default) ? [{ ...first, is_default: true }, ...duplicates] : rows,
    dropped: present.filter((row) => isMeaningfulVariant(row) && !keptRows.has(row)),
  }
}

export const variantNames = (rows: readonly Pick<VariantRow, 'name' | 'sku'>[]) =>
  rows.map(({ name, sku }) => name.trim() || sku.trim() || 'unnamed').join(', ')
