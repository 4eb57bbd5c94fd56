/*
 * Draws a choice of one out of several as native radio inputs inside labels, so the browser
 * handles the arrow keys and lets only one be checked. The chosen value stays with the caller:
 * picking an option calls `onValueChange`, and the mark moves once the new `value` comes back.
 * `look` picks the classes of the group and its options, while the surrounding field's hooks
 * supply a name, the description and the invalid state.
 */
import { type ReactNode, useId } from 'react'
import { cn } from '@/ui/cn'
import { useFieldControl, useFieldLabelId } from '@/ui/field'

export interface RadioOption<T extends string = string> {
  value: T
  label: string
  hint?: ReactNode
  icon?: ReactNode
  disabled?: boolean
}

export interface RadioGroupProps<T extends string> {
  options: readonly RadioOption<T>[]
  /**
   * Null, or a value that no option has, leaves every radio unchecked.
   */
  value: T | null
  onValueChange: (value: T) => void
  /** What is chosen; a `Field` around the group names it as well. */
  'aria-label'?: string
  /** 'cards' for choices that want explaining, 'segments' for a switch between a few views. */
  look?: 'list' | 'cards' | 'segments'
  /** Segments: the icons alone, with the labels for screen readers and as tooltips. */
  iconsOnly?: boolean
  disabled?: boolean
  className?: string
}

const GROUP = {
  list: 'flex flex-col gap-2 pointer-coarse:gap-0',
  cards: 'grid gap-2 sm:grid-cols-2',
  segments: 'inline-flex w-fit gap-0.5 rounded-lg bg-ink/6 p-0.5',
}

/**
 * The `has-checked` classes follow the input inside the label, so the chosen look needs no
 * condition in the markup. A segment is `relative` because its bare input is stretched over it.
 */
const OPTION = {
  list: 'flex items-start gap-2.5 pointer-coarse:py-3',
  cards:
    'flex items-start gap-2.5 rounded-lg border border-line-strong p-3 hover:border-ink-faint has-checked:border-brand-600 has-checked:bg-brand-50/60 has-checked:ring-1 has-checked:ring-brand-600',
  segments:
    'tap relative flex h-8 items-center justify-center gap-1.5 rounded-md px-3 font-medium text-ink-soft hover:text-ink has-checked:bg-surface has-checked:text-ink has-checked:shadow-xs has-focus-visible:outline-2 has-focus-visible:outline-brand-600 [&_svg]:size-4',
}

/**
 * Without its native look the input is a plain circle, and checking it thickens the border: 16 px
 * less twice 5 px leaves a centre of 6 px.
 */
const DOT =
  'focus-ring mt-0.5 size-4 shrink-0 appearance-none rounded-full border border-ink-faint bg-surface checked:border-5 checked:border-brand-600'

export function RadioGroup<T extends string>({
  options,
  value,
  onValueChange,
  look = 'list',
  iconsOnly = false,
  disabled = false,
  className,
  ...aria
}: RadioGroupProps<T>) {
  // Radios exclude each other by name, so two groups on a page need different ones.
  const name = useId()
  // Left out when there is an `aria-label`, since `aria-labelledby` would win over it.
  const labelId = useFieldLabelId()
  const { 'aria-describedby': describedBy, 'aria-invalid': invalid } = useFieldControl()
  return (
    <div
      role="radiogroup"
      aria-label={aria['aria-label']}
      aria-labelledby={aria['aria-label'] ? undefined : labelId}
      aria-describedby={describedBy}
      aria-invalid={invalid}
      className={cn('text-sm', GROUP[look], className)}
    >
      {options.map((option) => {
        const off = disabled || option.disabled
        return (
          <label
            key={option.value}
            title={iconsOnly ? option.label : undefined}
            className={cn(OPTION[look], off && 'cursor-not-allowed opacity-50')}
          >
            <input
              type="radio"
              name={name}
              value={option.value}
              checked={option.value === value}
              disabled={off}
              onChange={() => onValueChange(option.value)}
              className={
                look === 'segments' ? 'absolute inset-0 cursor-[inherit] appearance-none outline-none' : DOT
              }
            />
            {option.icon}
            <span className={iconsOnly ? 'sr-only' : 'min-w-0'}>
              <span className={cn(look !== 'segments' && 'text-ink', look === 'cards' && 'font-medium')}>
                {option.label}
              </span>
              {option.hint && <span className="block text-ink-faint text-xs">{option.hint}</span>}
            </span>
          </label>
        )
      })}
    </div>
  )
}
