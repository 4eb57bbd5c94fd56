export function pageCount(totalItems: number, itemsPerPage: number): number {
  return Math.max(1, Math.ceil(totalItems / itemsPerPage))
}

export interface PageRange {
  /** Counted from 1. The last page stands in for one that no longer exists because rows were removed. */
  page: number
  pages: number
  /** The position of the page's first row in the list, counted from 1; 0 for an empty list. */
  first: number
  last: number
}

/** Which rows of a list a page shows. */
export function pageRange(chosenPage: number, totalItems: number, itemsPerPage: number): PageRange {
  const pages = pageCount(totalItems, itemsPerPage)
  const page = Math.min(Math.max(chosenPage, 1), pages)
  const last = Math.min(page * itemsPerPage, totalItems)
  return { page, pages, first: page === 1 ? Math.min(1, last) : (page - 1) * itemsPerPage + 1, last }
}

export function pageRows<T>(rows: readonly T[], chosenPage: number, itemsPerPage: number): T[] {
  const { first, last } = pageRange(chosenPage, rows.length, itemsPerPage)
  return rows.slice(Math.max(first - 1, 0), last)
}
