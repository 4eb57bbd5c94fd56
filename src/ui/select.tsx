import { ChevronDown } from 'lucide-react'
import type { ComponentProps, KeyboardEvent } from 'react'
import { cn } from '@/ui/cn'
import { useFieldControl } from '@/ui/field'
import { grouped } from '@/ui/grouped'
import { inputStyles } from '@/ui/input'

export interface SelectChoice {
  value: string
  label: string
  disabled?: boolean
  group?: string
}

export interface SelectProps extends Omit<ComponentProps<'select'>, 'size' | 'multiple' | 'children'> {
  options: readonly SelectChoice[]
  value: string
  onValueChange: (value: string) => void
  /** Shown while `value` is empty; it cannot be chosen again. */
  placeholder?: string
  size?: 'sm' | 'md' | 'lg'
  /** The choice is saved as soon as it is made, without a button. */
  savesAtOnce?: boolean
}

/**
 * Where a closed list would take the next choice at once, as on Windows, the key opens it: somebody who only scrolls or
 * goes down a table would change the record.
 */
function openList(event: KeyboardEvent<HTMLSelectElement>) {
  const { key, ctrlKey, metaKey, altKey, currentTarget } = event
  const picks = /^(Arrow|Page|Home|End|.$)/.test(key) && !ctrlKey && !metaKey && !altKey
  if (!picks || !('showPicker' in currentTarget)) return
  event.preventDefault()
  currentTarget.showPicker()
}

/** The device's own select box, for up to some twenty choices; `SearchableSelect` takes longer lists. */
export function Select({
  options,
  value,
  onValueChange,
  onChange,
  placeholder,
  size,
  savesAtOnce,
  className,
  ...rest
}: SelectProps) {
  const control = useFieldControl(rest)
  return (
    <div className={cn('relative w-full min-w-0', className)}>
      <select
        onKeyDown={savesAtOnce ? openList : undefined}
        {...rest}
        {...control}
        value={value}
        onChange={(event) => {
          onChange?.(event)
          onValueChange(event.target.value)
        }}
        className={cn(
          inputStyles(size),
          'appearance-none truncate pr-8',
          value === '' && placeholder && 'text-ink-faint',
        )}
      >
        {placeholder && (
          <option value="" disabled hidden>
            {placeholder}
          </option>
        )}
        {grouped(options).map(([group, choices]) => {
          const entries = choices.map((choice) => (
            <option key={choice.value} value={choice.value} disabled={choice.disabled} className="text-ink">
              {choice.label}
            </option>
          ))
          return group ? (
            <optgroup key={group} label={group}>
              {entries}
            </optgroup>
          ) : (
            entries
          )
        })}
      </select>
      <ChevronDown
        aria-hidden="true"
        className="-translate-y-1/2 pointer-events-none absolute top-1/2 right-2.5 size-4 text-ink-faint"
      />
    </div>
  )
}
