import { Button } from '@/ui/button'

interface PagerProps {
  page: number
  total: number
  pageSize: number
  /** Follows "Page 1 of 2". */
  suffix?: string
  onPageChange: (page: number) => void
}

export function Pager({ page, total, pageSize, suffix, onPageChange }: PagerProps) {
  const pages = Math.ceil(total / pageSize)
  if (pages <= 1) return null
  return (
    <nav aria-label="Pages" className="flex items-center justify-between gap-3 text-ink-soft text-sm">
      <Button size="sm" disabled={page <= 1} onClick={() => onPageChange(page - 1)}>
        Prev
      </Button>
      <span className="tabular-nums">
        Page {page} of {pages}
        {suffix}
      </span>
      <Button size="sm" disabled={page >= pages} onClick={() => onPageChange(page + 1)}>
        Next
      </Button>
    </nav>
  )
}
