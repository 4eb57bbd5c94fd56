/*
 * Wraps a native checkbox in a label and draws its own mark over it, so keyboard, form and screen
 * reader behaviour stay the browser's. The box is controlled: a click only reports the wanted
 * state, and the caller's next `checked` decides what is shown.
 */
import { Check, Minus } from 'lucide-react'
import { type ComponentProps, type ReactNode, useEffect, useId, useRef } from 'react'
import { cn } from '@/ui/cn'

/**
 * `type` and `onChange` are set by the component and `ref` is needed for its own use. Other input
 * props are spread first, so the ones set below win over them.
 */
export interface CheckboxProps extends Omit<ComponentProps<'input'>, 'type' | 'onChange' | 'ref'> {
  checked: boolean
  /**
   * Gets the state that the click asks for, not the present one.
   */
  onCheckedChange: (checked: boolean) => void
  /** Without a label an `aria-label` has to name the box. */
  label?: ReactNode
  hint?: ReactNode
  /** Some, not all, of what the box stands for is chosen. */
  indeterminate?: boolean
}

export function Checkbox({
  checked,
  onCheckedChange,
  label,
  hint,
  indeterminate = false,
  disabled,
  className,
  ...rest
}: CheckboxProps) {
  const input = useRef<HTMLInputElement>(null)
  // A hint takes the place of the caller's `aria-describedby`. Without one the caller's id stays,
  // which is how the lists tie a row's box to the row's title.
  const hintId = useId()
  // HTML has no attribute for the mixed state, only a property on the element, so it is set after
  // rendering. The `indeterminate:` styles depend on it, whereas the choice between the two icons
  // follows the prop.
  useEffect(() => {
    if (input.current) input.current.indeterminate = indeterminate
  }, [indeterminate])
  // A bare box keeps the label around it: that is what a finger hits.
  return (
    <label
      className={cn(
        'inline-flex gap-2.5 align-middle text-sm',
        label ? 'items-start pointer-coarse:py-3' : 'tap items-center justify-center',
        disabled && 'cursor-not-allowed opacity-50',
        className,
      )}
    >
      <span className="relative grid h-[1.25rem] w-4 shrink-0 place-items-center">
        <input
          {...rest}
          ref={input}
          type="checkbox"
          checked={checked}
          disabled={disabled}
          aria-describedby={hint ? hintId : rest['aria-describedby']}
          onChange={(event) => onCheckedChange(event.target.checked)}
          className="peer focus-ring size-4 appearance-none rounded-[min(var(--mv-radius)*0.5,5px)] border border-ink-faint bg-surface checked:border-brand-600 checked:bg-brand-600 indeterminate:border-brand-600 indeterminate:bg-brand-600"
        />
        {indeterminate ? (
          <Minus aria-hidden="true" className="pointer-events-none absolute size-3 stroke-[3] text-white" />
        ) : (
          <Check
            aria-hidden="true"
            className="pointer-events-none absolute size-3 stroke-[3] text-white opacity-0 peer-checked:opacity-100"
          />
        )}
      </span>
      {label && (
        <span className="min-w-0">
          <span className="text-ink">{label}</span>
          {hint && (
            <span id={hintId} className="block text-ink-faint text-xs">
              {hint}
            </span>
          )}
        </span>
      )}
    </label>
  )
}
