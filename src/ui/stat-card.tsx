import type { ReactNode } from 'react'
import type { Tone } from '@/ui/badge'
import { cn } from '@/ui/cn'
import { Skeleton } from '@/ui/skeleton'

const INK: Record<Tone, string> = {
  neutral: 'text-ink-faint',
  brand: 'text-brand-700',
  success: 'text-success-ink',
  warning: 'text-warning-ink',
  danger: 'text-danger-ink',
}

export interface StatCardProps {
  label: ReactNode
  value: ReactNode
  /** What the figure means: the change since last week, what it counts. */
  detail?: ReactNode
  /** Whether that is good or bad news. */
  tone?: Tone
  icon?: ReactNode
  loading?: boolean
  className?: string
}

/** Of what isn't there, nobody needs to be warned. */
export const isNone = (value: ReactNode) => value === 0 || value === '0'

/** A page's key figure. */
export function StatCard({
  label,
  value,
  detail,
  tone = 'neutral',
  icon,
  loading,
  className,
}: StatCardProps) {
  return (
    <div className={cn('min-w-0 rounded-xl border border-line bg-surface px-4 py-3', className)}>
      <p className="flex items-center gap-1.5 text-ink-soft text-sm max-sm:text-xs lg:max-xl:text-xs [&_svg]:size-4 [&_svg]:shrink-0 [&_svg]:text-ink-faint">
        {icon}
        <span className="min-w-0">{label}</span>
      </p>
      {loading ? (
        <Skeleton className="my-1.5 h-5 w-24" />
      ) : (
        <p
          className={cn(
            'break-words py-1 font-semibold text-ink leading-6 tracking-tight tabular-nums sm:text-xl',
            // Two cards share a phone's width, and four a small laptop's: a sum in millions has to fit in one line.
            typeof value === 'string' && value.length > 13 ? 'text-sm lg:max-xl:text-sm' : 'text-base',
          )}
        >
          {value}
        </p>
      )}
      {detail && <p className={cn('text-xs', INK[isNone(value) ? 'neutral' : tone])}>{detail}</p>}
    </div>
  )
}

/** Figures side by side: one column on the narrowest phones, then two, then four. Three fill a row too. */
export function StatGrid({ children, className }: { children: ReactNode; className?: string }) {
  return (
    <div
      className={cn(
        'grid grid-cols-1 gap-3 min-[360px]:grid-cols-2 lg:grid-cols-4',
        'min-[360px]:max-lg:*:odd:last:col-span-full lg:has-[>:nth-child(3):last-child]:grid-cols-3',
        className,
      )}
    >
      {children}
    </div>
  )
}
