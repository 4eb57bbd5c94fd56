/** The sums of a paged list. Pages count from 1. */
export function pageCount(totalItems: number, itemsPerPage: number): number {
  return Math.max(1, Math.ceil(totalItems / itemsPerPage))
}

export function pageRange(
  page: number,
  totalItems: number,
  itemsPerPage: number,
): { first: number; last: number } {
  return { first: (page - 1) * itemsPerPage + 1, last: Math.min(page * itemsPerPage, totalItems) }
}

/** The rows of one page; a page that no longer exists, because rows went away, gives the last one. */
export function pageRows<T>(rows: readonly T[], page: number, itemsPerPage: number): T[] {
  const shown = Math.min(Math.max(page, 1), pageCount(rows.length, itemsPerPage))
  return rows.slice((shown - 1) * itemsPerPage, shown * itemsPerPage)
}
