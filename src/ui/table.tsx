import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { SidewaysScroller } from '@/ui/sideways-scroller'

/** A plain table for statements, line items and grids to type in; lists of records are a `ResponsiveDataList`. */
export function Table({ className, ...rest }: ComponentProps<'table'>) {
  return (
    <SidewaysScroller>
      <table {...rest} className={cn('w-full border-collapse text-left text-sm', className)} />
    </SidewaysScroller>
  )
}

/** `numeric` sets figures under each other at the right. */
interface Numeric {
  numeric?: boolean
}

export function TableHeading({ numeric, className, scope = 'col', ...rest }: ComponentProps<'th'> & Numeric) {
  return (
    <th
      {...rest}
      scope={scope}
      className={cn(
        'h-9 whitespace-nowrap border-line border-b px-3 font-medium text-ink-faint text-xs first:pl-5 last:pr-5',
        numeric && 'text-right',
        className,
      )}
    />
  )
}

export function TableCell({ numeric, className, ...rest }: ComponentProps<'td'> & Numeric) {
  return (
    <td
      {...rest}
      className={cn(
        'border-line-soft border-b px-3 py-2.5 first:pl-5 last:pr-5 in-[tr:last-child]:border-b-0',
        numeric && 'text-right tabular-nums',
        className,
      )}
    />
  )
}
