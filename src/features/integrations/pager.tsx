/*
 * Renders Prev and Next around the page count, and nothing when there is a single page. It keeps
 * no page itself: a click reports the neighbouring number through onPageChange, and the caller has
 * to pass the new currentPage back.
 */
import { Button } from '@/ui/button'
import { pageRange } from '@/ui/pagination'
import type { PaginationFooterProps } from '@/ui/pagination-footer'

interface PagerProps extends Omit<PaginationFooterProps, 'label'> {
  /** Follows "Page 1 of 2". */
  suffix?: string
}

export function Pager({ currentPage, totalItems, itemsPerPage, suffix, onPageChange }: PagerProps) {
  const { page, pages } = pageRange(currentPage, totalItems, itemsPerPage)
  if (pages === 1) return null
  return (
    <nav aria-label="Pages" className="flex items-center justify-between gap-3 text-ink-soft text-sm">
      <Button size="sm" disabled={page === 1} onClick={() => onPageChange(page - 1)}>
        Prev
      </Button>
      <span className="tabular-nums">
        Page {page} of {pages}
        {suffix}
      </span>
      <Button size="sm" disabled={page === pages} onClick={() => onPageChange(page + 1)}>
        Next
      </Button>
    </nav>
  )
}
