import { Tabs as Radix } from 'radix-ui'
import { type ReactNode, useEffect, useState } from 'react'
import { cn } from '@/ui/cn'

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
  /** A `TabPanel` for each tab. */
  children: ReactNode
  className?: string
}

/** Whether tabs are hidden beyond the right edge; a few pixels are a rounding error. */
const hasMore = (bar: HTMLElement) => bar.scrollLeft + bar.clientWidth < bar.scrollWidth - 4

/** How far the bar fades out where more tabs follow. */
const FADE = 48

/** A link can open a tab beyond the edge of a narrow bar. `scrollIntoView` would move the page as well. */
function reveal(bar: HTMLElement) {
  const tab = bar.querySelector('[aria-selected=true]')?.getBoundingClientRect()
  if (!tab) return
  const { left, right } = bar.getBoundingClientRect()
  if (tab.right > right - FADE) bar.scrollLeft += tab.right - right + FADE
  else if (tab.left < left) bar.scrollLeft += tab.left - left
}

export function Tabs<T extends string>({
  label,
  items,
  value,
  onValueChange,
  children,
  className,
}: TabsProps<T>) {
  const [isCut, setIsCut] = useState(false)
  const [bar, setBar] = useState<HTMLElement | null>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: another tab is the open one then.
  useEffect(() => {
    if (!bar) return
    // Also when the labels get their font, which makes them wider.
    const observer = new ResizeObserver(() => {
      reveal(bar)
      setIsCut(hasMore(bar))
    })
    for (const element of [bar, ...bar.children]) observer.observe(element)
    return () => observer.disconnect()
  }, [bar, value])

  return (
    <Radix.Root
      value={value}
      onValueChange={(next) => {
        const chosenItem = items.find((item) => item.value === next)
        if (chosenItem) onValueChange(chosenItem.value)
      }}
      className={cn('flex min-w-0 flex-col gap-4', className)}
    >
      <Radix.List
        ref={setBar}
        aria-label={label}
        onScroll={({ currentTarget }) => setIsCut(hasMore(currentTarget))}
        className={cn(
          '[scrollbar-width:none] flex gap-5 overflow-x-auto shadow-[inset_0_-1px_0_var(--mv-line)] [&_svg]:size-4',
          // It fades out where more tabs follow.
          isCut && 'mask-r-from-[calc(100%-3rem)]',
        )}
      >
        {items.map((item) => (
          <Radix.Trigger
            key={item.value}
            value={item.value}
            disabled={item.disabled}
            // The library focuses a pressed tab by script, for which browsers draw the ring that is meant for the keyboard.
            onPointerDown={({ currentTarget }) => currentTarget.setAttribute('data-pressed', '')}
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
