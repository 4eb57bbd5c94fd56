import { Tabs as Radix } from 'radix-ui'
import type { ReactNode } from 'react'
import { cn } from '@/ui/cn'
import { useFadingBar } from '@/ui/use-fading-bar'
import { mayLeave } from '@/ui/use-leave-guard'

export interface TabItem<T extends string = string> {
  value: T
  label: string
  /** Takes the label's place on narrow screens. */
  shortLabel?: string
  icon?: ReactNode
  /** How many things wait behind the tab. */
  count?: number
  disabled?: boolean
}

export interface TabsProps<T extends string> {
  /** What the tabs choose between, for screen readers. */
  label: string
  items: readonly TabItem<T>[]
  value: T
  onValueChange: (value: T) => void
  /** Where leaving a tab drops what isn't saved in it. Arrow keys then only move the focus, and Enter opens a tab. */
  asksFirst?: boolean
  /** A `TabPanel` for each tab. */
  children: ReactNode
  className?: string
}

export function Tabs<T extends string>({
  label,
  items,
  value,
  onValueChange,
  asksFirst = false,
  children,
  className,
}: TabsProps<T>) {
  const { className: fading, ...bar } = useFadingBar(value)
  return (
    <Radix.Root
      value={value}
      onValueChange={(next) => {
        const chosenItem = items.find((item) => item.value === next)
        if (chosenItem && (!asksFirst || mayLeave())) onValueChange(chosenItem.value)
      }}
      // Closing the question gives the tab its focus again, which would bring up the next.
      activationMode={asksFirst ? 'manual' : 'automatic'}
      className={cn('flex min-w-0 flex-col gap-4', className)}
    >
      <Radix.List
        {...bar}
        aria-label={label}
        className={cn('flex gap-5 shadow-[inset_0_-1px_0_var(--mv-line)] [&_svg]:size-4', fading)}
      >
        {items.map((item) => (
          <Radix.Trigger
            key={item.value}
            value={item.value}
            disabled={item.disabled}
            // The library focuses a pressed tab by script, for which browsers draw the ring that is meant for the keyboard.
            onMouseDown={({ currentTarget, button }) =>
              button === 0 && currentTarget.setAttribute('data-pressed', '')
            }
            // It would choose the tab by that focus and by the press, so that what asks first would ask twice.
            onFocus={(event) => event.currentTarget.hasAttribute('data-pressed') && event.preventDefault()}
            onKeyDown={({ currentTarget }) => currentTarget.removeAttribute('data-pressed')}
            onBlur={({ currentTarget }) => currentTarget.removeAttribute('data-pressed')}
            className="focus-ring-inside tap flex h-10 shrink-0 items-center justify-center gap-2 rounded-t-md border-transparent border-b-2 px-0.5 font-medium text-ink-soft text-sm hover:text-ink disabled:opacity-50 data-pressed:outline-none! data-[state=active]:border-brand-600 data-[state=active]:text-ink"
          >
            {item.icon}
            {item.shortLabel ? (
              <>
                <span className="max-sm:hidden">{item.label}</span>
                <span className="sm:hidden">{item.shortLabel}</span>
              </>
            ) : (
              item.label
            )}
            {item.count !== undefined && (
              <span className="rounded-full bg-ink/6 px-1.5 text-ink-soft text-xs tabular-nums">
                {item.count}
              </span>
            )}
          </Radix.Trigger>
        ))}
      </Radix.List>
      {children}
    </Radix.Root>
  )
}

export function TabPanel({
  value,
  children,
  keepsContents = false,
  className,
}: {
  value: string
  children: ReactNode
  /** What is typed in it is still there when people come back. */
  keepsContents?: boolean
  className?: string
}) {
  return (
    <Radix.Content
      value={value}
      forceMount={keepsContents || undefined}
      className={cn('focus-ring min-w-0 rounded-lg data-[state=inactive]:hidden', className)}
    >
      {children}
    </Radix.Content>
  )
}
