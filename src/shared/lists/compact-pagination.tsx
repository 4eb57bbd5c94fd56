/*
 * Draws a narrow page bar from the same props as the pagination footer, with arrows instead of
 * page numbers. It holds no state: `pageRange` works out what to show, a click hands the
 * neighbouring page number to `onPageChange`, and the bar moves on once the caller passes the new
 * `currentPage`.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import { cn } from '@/ui/cn'
import { IconButton, type IconButtonProps } from '@/ui/icon-button'
import { pageRange } from '@/ui/pagination'
import type { PaginationFooterProps } from '@/ui/pagination-footer'

interface CompactPaginationProps extends PaginationFooterProps {
  buttonSize?: IconButtonProps['size']
  className?: string
}

/** The page bar of a short list inside a card; nothing while everything fits on one page. */
export function CompactPagination({
  currentPage,
  totalItems,
  itemsPerPage,
  onPageChange,
  label = 'items',
  buttonSize = 'sm',
  className,
}: CompactPaginationProps) {
  // The text and both arrows go by this `page` rather than by `currentPage`, so they can't
  // disagree about where the list stands.
  const { page, pages, first, last } = pageRange(currentPage, totalItems, itemsPerPage)
  if (pages <= 1) return null
  return (
    <nav
      aria-label={`Pages of ${label}`}
      className={cn('flex w-full items-center gap-2 text-ink-soft text-sm tabular-nums', className)}
    >
      <p className="mr-auto">{`Showing ${first}–${last} of ${totalItems}`}</p>
      <IconButton
        size={buttonSize}
        label="Previous page"
        icon={<ChevronLeft />}
        disabled={page === 1}
        onClick={() => onPageChange(page - 1)}
      />
      <span>{`${page} / ${pages}`}</span>
      <IconButton
        size={buttonSize}
        label="Next page"
        icon={<ChevronRight />}
        disabled={page === pages}
        onClick={() => onPageChange(page + 1)}
      />
    </nav>
  )
}
