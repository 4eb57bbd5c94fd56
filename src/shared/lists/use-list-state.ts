import { useEffect, useRef, useState } from 'react'
import { readStoredUser } from '@/foundation/users/stored-user'
import { pageRange, pageRows } from '@/ui/pagination'
import type { SortOrder } from '@/ui/responsive-data-list'

export interface ListStateOptions<Filters> {
  /** The filters' initial values. Call the free-text one `search`: `usePagedQuery` debounces it. */
  filters: Filters
  sort?: SortOrder
  /** Left out for a list that shows all its rows. */
  pageSize?: number
  /**
   * For the main list of a page from which people go to other pages: going back finds it as it was left. In a store, it
   * takes the store's id, as the list of another begins anew. It also does for another person, and on the next day.
   */
  isKept?: boolean | string
}

/** A browser that opens yesterday's tabs again, or somebody else's, must not hide what is new. */
const keptFor = (list: boolean | string) => `${list} ${readStoredUser()?.id} ${new Date().toDateString()}`

/** A list's filters, sort order and page. Changing a filter or the order goes back to the first page. */
export function useListState<Filters extends object>(initial: ListStateOptions<Filters>) {
  const { pageSize = Number.POSITIVE_INFINITY, isKept = false } = initial
  const [state, setState] = useState(() => {
    const kept: { filters: Filters; sort: SortOrder | null; page: number; keptFor: string } | undefined =
      isKept && window.history.state?.list
    if (kept && kept.keptFor === keptFor(isKept))
      return { filters: kept.filters, sort: kept.sort, page: kept.page }
    return { filters: initial.filters, sort: initial.sort ?? null, page: 1 }
  })
  useEffect(() => {
    if (!isKept) return
    try {
      // In the page's own entry of the history, so that a link to the page begins anew.
      window.history.replaceState(
        { ...window.history.state, list: { ...state, keptFor: keptFor(isKept) } },
        '',
      )
    } catch {
      // Safari refuses after a hundred in half a minute.
    }
  }, [isKept, state])
  const topRef = useRef<HTMLDivElement>(null)
  const setPage = (page: number) => setState((now) => ({ ...now, page }))
  const setFilters = (changes: Partial<Filters>) =>
    setState((now) => ({ ...now, filters: { ...now.filters, ...changes }, page: 1 }))

  const isChanged = (name: string, value: unknown) =>
    JSON.stringify(value) !== JSON.stringify(new Map(Object.entries(initial.filters)).get(name))
  const changedFilters = Object.entries(state.filters).filter(([name, value]) => isChanged(name, value))

  return {
    ...state,
    initialFilters: initial.filters,
    pageSize,
    /** Put it on the list's top element, which is then scrolled into view when the page turns. */
    topRef,
    isFiltered: changedFilters.length > 0,
    /** Filtered by more than the search. */
    isNarrowed: changedFilters.some(([name]) => name !== 'search'),
    setFilters,
    resetFilters: () => setFilters(initial.filters),
    setSort: (sort: SortOrder | null) => setState((now) => ({ ...now, sort, page: 1 })),
    setPage,
    /** The current page of rows that are all in memory. */
    pageOf: <Row>(rows: readonly Row[]) => pageRows(rows, state.page, pageSize),
    /** The positions of the current page's first and last row, for a line such as "Showing 11-20 of 23". */
    rangeOf: (totalItems: number) => pageRange(state.page, totalItems, pageSize),
    /** The props of `PaginationFooter`. */
    pagination: (totalItems: number) => ({
      totalItems,
      currentPage: state.page,
      itemsPerPage: pageSize,
      onPageChange: (page: number) => {
        setPage(page)
        topRef.current?.scrollIntoView()
      },
    }),
  }
}

export type ListState<Filters extends object> = ReturnType<typeof useListState<Filters>>
