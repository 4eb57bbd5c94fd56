import type { ReactNode } from 'react'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'

export interface ViewSwitchProps<T extends string> {
  /** What the buttons choose between, for screen readers. */
  label: string
  views: readonly { value: T; label: string; icon: ReactNode }[]
  value: T
  onValueChange: (value: T) => void
  /** Wide screens show the labels beside the icons. */
  withLabels?: boolean
  className?: string
}

/** Small buttons side by side that show the same things in another form. */
export function ViewSwitch<T extends string>({
  label,
  views,
  value,
  onValueChange,
  withLabels = false,
  className,
}: ViewSwitchProps<T>) {
  return (
    <fieldset
      aria-label={label}
      className={cn('flex shrink-0 gap-0.5 rounded-lg border border-line-strong bg-surface p-px', className)}
    >
      {views.map((view) => (
        <Button
          key={view.value}
          aria-label={view.label}
          title={view.label}
          variant="ghost"
          icon={view.icon}
          size="sm"
          aria-pressed={view.value === value}
          onClick={() => onValueChange(view.value)}
          className={cn(
            'tap w-8 px-0 aria-pressed:bg-ink/8 aria-pressed:text-ink',
            withLabels && 'lg:w-auto lg:px-2.5',
          )}
        >
          {withLabels && <span className="max-lg:hidden">{view.label}</span>}
        </Button>
      ))}
    </fieldset>
  )
}
