/*
 * Draws a labelled bar, filled to a share of the work or, where there is no share, pulsing at a
 * third of its width. One computed share decides the look, the width and the percentage that
 * screen readers get.
 */
import { useId } from 'react'
import { cn } from '@/ui/cn'

export interface ProgressProps {
  /** What is being done. */
  label: string
  /** How much of `max` is done; without it the bar only shows that work goes on. */
  value?: number
  max?: number
  /** "120 of 400 rows" */
  detail?: string
  className?: string
}

export function Progress({ label, value, max = 100, detail, className }: ProgressProps) {
  // Names the bar by its visible label, even with several bars on a page.
  const id = useId()
  // A `max` of 0 would divide by zero, so the bar pulses then too. 120 of 400 gives 0.3, announced
  // as 30; 450 of 400 stays at 1.
  const share = value === undefined || max <= 0 ? undefined : Math.min(Math.max(value / max, 0), 1)
  return (
    <div className={cn('min-w-0 text-sm', className)}>
      <div className="mb-1.5 flex justify-between gap-3">
        <span id={id} className="truncate text-ink">
          {label}
        </span>
        {detail && <span className="shrink-0 text-ink-faint tabular-nums">{detail}</span>}
      </div>
      <div
        role="progressbar"
        aria-labelledby={id}
        aria-valuenow={share === undefined ? undefined : Math.round(share * 100)}
        aria-valuetext={detail}
        className="h-1.5 overflow-hidden rounded-full bg-ink/8"
      >
        <div
          className={cn(
            'h-full rounded-full bg-brand-600 transition-[width] duration-350',
            share === undefined && 'w-1/3 animate-pulse',
          )}
          style={share === undefined ? undefined : { width: `${share * 100}%` }}
        />
      </div>
    </div>
  )
}
