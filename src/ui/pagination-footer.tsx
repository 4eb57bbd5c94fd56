/*
 * Tells which rows of a list are in view and offers the pages before and after. It keeps no page
 * itself: `pageRange` brings the numbers within bounds, and a click only reports the page wanted,
 * which the owner must pass back as `currentPage`.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { Button } from '@/ui/button'
import { pageRange } from '@/ui/pagination'

export interface PaginationFooterProps {
  /** Counted from 1. */
  currentPage: number
  totalItems: number
  itemsPerPage: number
  onPageChange: (page: number) => void
  /** What is listed, in the plural. */
  label?: string
}

/** The page bar under a list; nothing while everything fits on one page. */
export function PaginationFooter({
  currentPage,
  totalItems,
  itemsPerPage,
  onPageChange,
  label = 'items',
}: PaginationFooterProps) {
  // Text and buttons go by the clamped `page`. With 45 items, 20 to a page, a `currentPage` of 5
  // becomes 3: it shows 41 to 45, and Previous asks for 2.
  const { page, pages, first, last } = pageRange(currentPage, totalItems, itemsPerPage)
  // An empty list counts as one page, so it has no bar either.
  if (pages <= 1) return null
  return (
    <nav
      aria-label={`Pages of ${label}`}
      className="flex flex-wrap items-center justify-between gap-2 whitespace-nowrap py-3 text-ink-soft text-sm tabular-nums max-sm:justify-center"
    >
      <p>{`Showing ${first} to ${last} of ${totalItems} ${label}`}</p>
      <div className="flex items-center gap-2">
        <Button size="sm" icon={<ChevronLeft />} disabled={page === 1} onClick={() => onPageChange(page - 1)}>
          Previous
        </Button>
        <span className="min-w-16 text-center">{`${page} of ${pages}`}</span>
        <Button size="sm" disabled={page === pages} onClick={() => onPageChange(page + 1)}>
          Next
          <ChevronRight />
        </Button>
      </div>
    </nav>
  )
}
