import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'

export type Tone = 'neutral' | 'brand' | 'success' | 'warning' | 'danger'

const GROUND: Record<Tone, string> = {
  neutral: 'bg-ink/6 text-ink-soft',
  brand: 'bg-brand-50 text-brand-700',
  success: 'bg-success-surface text-success-ink',
  warning: 'bg-warning-surface text-warning-ink',
  danger: 'bg-danger-surface text-danger-ink',
}

const DOT: Record<Tone, string> = {
  neutral: 'bg-ink-faint',
  brand: 'bg-brand-600',
  success: 'bg-success',
  warning: 'bg-warning',
  danger: 'bg-danger',
}

export interface BadgeProps {
  children: ReactNode
  tone?: Tone
  icon?: ReactNode
  className?: string
}

/** A short word on a tinted ground: a role, a kind, a count. */
export function Badge({ children, tone = 'neutral', icon, className }: BadgeProps) {
  return (
    <span
      className={cn(
        'inline-flex h-5 max-w-full items-center gap-1 overflow-hidden whitespace-nowrap rounded-md px-1.5 font-medium text-xs [&_svg]:size-3 [&_svg]:shrink-0',
        GROUND[tone],
        className,
      )}
    >
      {icon}
      <span className="truncate">{children}</span>
    </span>
  )
}

/** The state of a record: a dot and a word, quiet enough for every row of a list. Stored words get a capital. */
export function StatusBadge({ children, tone = 'neutral', className }: Omit<BadgeProps, 'icon'>) {
  return (
    <span className={cn('inline-flex items-center gap-1.5 whitespace-nowrap text-ink text-sm', className)}>
      <span aria-hidden="true" className={cn('size-2 shrink-0 rounded-full', DOT[tone])} />
      <span className="inline-block first-letter:uppercase">{children}</span>
    </span>
  )
}
