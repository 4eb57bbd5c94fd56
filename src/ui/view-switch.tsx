import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'

export interface ViewSwitchProps<T extends string> {
  /** What the buttons choose between, for screen readers. */
  label: string
  views: readonly { value: T; label: string; icon: ReactNode }[]
  value: T
  onValueChange: (value: T) => void
  className?: string
}

/** Small buttons side by side that show the same things in another form. */
export function ViewSwitch<T extends string>({
  label,
  views,
  value,
  onValueChange,
  className,
}: ViewSwitchProps<T>) {
  return (
    <fieldset
      aria-label={label}
      className={cn('flex shrink-0 gap-0.5 rounded-lg border border-line-strong bg-surface p-px', className)}
    >
      {views.map((view) => (
        <IconButton
          key={view.value}
          label={view.label}
          icon={view.icon}
          size="sm"
          aria-pressed={view.value === value}
          onClick={() => onValueChange(view.value)}
          className="aria-pressed:bg-ink/8 aria-pressed:text-ink"
        />
      ))}
    </fieldset>
  )
}
