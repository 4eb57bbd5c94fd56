import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { PageSkeleton } from '@/ui/page-skeleton'

/** The page's placeholder without its header, which stays in place while a tab loads. */
export function ReportSkeleton() {
  return <PageSkeleton body="both" className="[&>:first-child]:hidden" />
}

interface FigureProps {
  label: string
  value: ReactNode
  detail?: ReactNode
  valueClassName?: string
}

/** A labelled figure inside a card. */
export function Figure({ label, value, detail, valueClassName }: FigureProps) {
  return (
    <div className="min-w-0">
      <p className="text-ink-soft text-sm">{label}</p>
      <p
        className={cn(
          'break-words font-semibold text-ink text-lg tracking-tight tabular-nums',
          valueClassName,
        )}
      >
        {value}
      </p>
      {detail && <p className="text-ink-faint text-xs">{detail}</p>}
    </div>
  )
}

export function FigureRows({ children }: { children: ReactNode }) {
  return <ul className="-my-2 divide-y divide-line-soft">{children}</ul>
}

interface FigureRowProps {
  rank?: number
  name: ReactNode
  detail?: ReactNode
  value: ReactNode
  valueDetail?: ReactNode
}

/** A name at the left and its figure at the right, each with an optional second line. */
export function FigureRow({ rank, name, detail, value, valueDetail }: FigureRowProps) {
  return (
    <li className="flex items-center gap-3 py-2.5 text-sm">
      {rank && (
        <span className="grid size-6 shrink-0 place-items-center rounded-full bg-ink/6 font-medium text-ink-soft text-xs">
          {rank}
        </span>
      )}
      <div className="min-w-0 flex-1">
        <p className="break-words text-ink">{name}</p>
        {detail && <p className="text-ink-faint text-xs">{detail}</p>}
      </div>
      <div className="text-right tabular-nums">
        <p className="font-medium text-ink">{value}</p>
        {valueDetail && <p className="text-ink-faint text-xs">{valueDetail}</p>}
      </div>
    </li>
  )
}
