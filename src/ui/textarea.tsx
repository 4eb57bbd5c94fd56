/*
 * Joins a native textarea to its field and the shared input styles. What the field supplies is
 * spread after the caller's attributes and wins. The minimum height follows `rows`: 3 gives 3 ×
 * 1.25 + 1.125 = 4.875rem, unless `style` sets its own.
 */
import type { ComponentProps } from 'react'
import { cn } from '@/ui/cn'
import { useFieldControl } from '@/ui/field'
import { inputStyles } from '@/ui/input'

export interface TextareaProps extends ComponentProps<'textarea'> {
  onValueChange?: (value: string) => void
}

/** Grows with its text from `rows` lines up to half the window. */
export function Textarea({ rows = 3, onValueChange, onChange, className, ...rest }: TextareaProps) {
  return (
    <textarea
      {...rest}
      {...useFieldControl(rest)}
      rows={rows}
      onChange={(event) => {
        onChange?.(event)
        onValueChange?.(event.target.value)
      }}
      className={cn(inputStyles(), 'field-sizing-content h-auto max-h-[50dvh] resize-y py-2', className)}
      style={{ minHeight: `calc(${rows} * 1.25rem + 1.125rem)`, ...rest.style }}
    />
  )
}
