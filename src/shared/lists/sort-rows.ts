import type { SortOrder } from '@/ui/responsive-data-list'

type SortValue = string | number | null | undefined

const collator = new Intl.Collator(undefined, { numeric: true })

/** Sorts rows in memory by the accessor of the chosen column. Missing values come last in both directions. */
export function sortRows<Row>(
  rows: readonly Row[],
  sort: SortOrder | null,
  accessors: Record<string, (row: Row) => SortValue>,
): readonly Row[] {
  const readValue = sort && accessors[sort.key]
  if (!readValue) return rows
  const sign = sort.direction === 'ascending' ? 1 : -1
  return rows.toSorted((first, second) => {
    const [a, b] = [readValue(first), readValue(second)]
    if (a == null || b == null) return Number(a == null) - Number(b == null)
    return sign * (typeof a === 'number' && typeof b === 'number' ? a - b : collator.compare(`${a}`, `${b}`))
  })
}
