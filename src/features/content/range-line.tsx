import { pageRange } from '@/ui/pagination'

interface RangeLineProps {
  list: { page: number; pageSize: number }
  total: number
  label: string
}

export function RangeLine({ list, total, label }: RangeLineProps) {
  const { first, last } = pageRange(list.page, total, list.pageSize)
  return (
    <p className="text-ink-soft text-sm tabular-nums">{`Showing ${Math.min(first, total)}-${last} of ${total} ${label}`}</p>
  )
}
