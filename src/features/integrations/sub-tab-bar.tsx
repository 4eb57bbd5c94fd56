/*
 * Draws a row of buttons, one for each tab, and reports the id of the one clicked. It keeps no
 * choice of its own: the mark moves when the caller passes a new `value`.
 */
import type { LucideIcon } from 'lucide-react'
import { cn } from '@/ui/cn'
import { useFadingBar } from '@/ui/use-fading-bar'

interface SubTabBarProps<Id extends string> {
  value: Id
  onChange: (id: Id) => void
  /**
   * Readonly, so that an `as const` list such as SECTION_VIEWS fits; `onChange` then gets
   * 'connection' or 'activity' and not just a string.
   */
  tabs: readonly { id: Id; label: string; icon?: LucideIcon }[]
}

/** Switches between the views inside a section. */
export function SubTabBar<Id extends string>({ value, onChange, tabs }: SubTabBarProps<Id>) {
  // `className` is taken out to be merged below; left in the spread, it would be overwritten.
  const { className, ...bar } = useFadingBar(value)
  return (
    <div {...bar} className={cn('flex gap-4 shadow-[inset_0_-1px_0_var(--mv-line)]', className)}>
      {tabs.map(({ id, label, icon: Icon }) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === value}
          onClick={() => onChange(id)}
          className={cn(
            'focus-ring-inside tap flex h-8 shrink-0 items-center justify-center gap-1.5 rounded-t-md border-b-2 px-0.5 font-medium text-sm',
            id === value ? 'border-brand-600 text-ink' : 'border-transparent text-ink-soft hover:text-ink',
          )}
        >
          {Icon && <Icon aria-hidden="true" className="size-3.5" />}
          {label}
        </button>
      ))}
    </div>
  )
}
