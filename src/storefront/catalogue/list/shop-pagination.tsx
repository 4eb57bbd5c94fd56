/*
 * Shows which products of a list are in view and offers buttons for the other pages. It stores no
 * page itself: a click or a correction goes to `onPageChange`, and the new `currentPage` comes
 * back as a prop. A page number beyond the end of the list is replaced by the last page.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { useEffect, useEffectEvent } from 'react'
import { Button } from '@/ui/button'
import { pageRange } from '@/ui/pagination'
import { pageButtons } from './page-buttons'

interface ShopPaginationProps {
  currentPage: number
  totalItems: number
  itemsPerPage: number
  /** `replace` leaves no history entry for the page that it comes from. */
  onPageChange: (page: number, replace?: boolean) => void
}

export function ShopPagination({ currentPage, totalItems, itemsPerPage, onPageChange }: ShopPaginationProps) {
  const { pages, first, last } = pageRange(currentPage, totalItems, itemsPerPage)
  // Callers pass a total of 0 until the count is known. Without the first test, a valid page 4
  // from the URL would be thrown away while loading.
  const isPastEnd = totalItems > 0 && currentPage > pages
  // An effect event sees the latest `pages` and callback without being a dependency, so a callback
  // made anew on each render doesn't run the effect again.
  const showLastPage = useEffectEvent(() => onPageChange(pages, true))
  // The list was longer when the link was shared.
  useEffect(() => {
    if (isPastEnd) showLastPage()
  }, [isPastEnd])
  // Must stay below the hooks, which React needs to run in the same order on every render. It also
  // hides the bar until a page past the end has been corrected.
  if (pages <= 1 || isPastEnd) return null
  // A click adds a history entry and scrolls to the top; the correction above does neither.
  function turnTo(page: number) {
    onPageChange(page)
    window.scrollTo(0, 0)
  }
  return (
    <nav
      aria-label="Pages"
      className="mt-12 flex flex-wrap items-center justify-center gap-4 border-line border-t pt-6 sm:justify-between"
    >
      <p className="text-ink-soft tabular-nums">
        Showing {first} to {last} of {totalItems} products
      </p>
      <div className="flex flex-wrap items-center justify-center gap-0.5 sm:gap-1">
        <Button
          variant="ghost"
          icon={<ChevronLeft />}
          className="px-2"
          disabled={currentPage === 1}
          onClick={() => turnTo(currentPage - 1)}
        >
          <span className="max-sm:sr-only">Previous</span>
        </Button>
        {pageButtons(currentPage, pages).map((page) =>
          typeof page === 'string' ? (
            <span key={page} className="text-ink-faint">
              ...
            </span>
          ) : (
            <Button
              key={page}
              variant={page === currentPage ? 'primary' : 'secondary'}
              aria-current={page === currentPage ? 'page' : undefined}
              className="min-w-9 px-1 tabular-nums"
              onClick={() => turnTo(page)}
            >
              {page}
            </Button>
          ),
        )}
        <Button
          variant="ghost"
          className="px-2"
          disabled={currentPage === pages}
          onClick={() => turnTo(currentPage + 1)}
        >
          <span className="max-sm:sr-only">Next</span>
          <ChevronRight aria-hidden="true" />
        </Button>
      </div>
    </nav>
  )
}
