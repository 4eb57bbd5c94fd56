import { useState } from 'react'
import { cn } from '@/ui/cn'
import { Input, type InputProps } from '@/ui/input'

export interface DateInputProps extends Omit<InputProps, 'value' | 'type' | 'onChange' | 'min' | 'max'> {
  /** A calendar date as "yyyy-mm-dd", or empty. */
  value: string
  onValueChange: (date: string) => void
  min?: string
  max?: string
}

const isBuddhist = new Intl.DateTimeFormat().resolvedOptions().calendar === 'buddhist'

/** Thai dates are read and typed with years like 2570, which the box takes for another one. */
const inChristianYear = (date: string) =>
  isBuddhist && /^2[4-6]/.test(date) ? `${Number(date.slice(0, 4)) - 543}${date.slice(4)}` : date

/** The device's own date box. It reports whole dates: neither half a date nor the year 2 on the way to 2026. */
export function DateInput({ value, onValueChange, max, className, ...rest }: DateInputProps) {
  const [draft, setDraft] = useState({ of: value, text: value })
  if (draft.of !== value) setDraft({ of: value, text: value })
  return (
    <Input
      {...rest}
      type="date"
      // Without an end, the box takes years of six digits.
      max={max ?? '9999-12-31'}
      className={cn('tabular-nums [&::-webkit-calendar-picker-indicator]:opacity-50', className)}
      value={draft.text}
      onChange={(event) => {
        const { value: typed, validity } = event.target
        const text = inChristianYear(typed)
        const isWhole = text === '' ? !validity.badInput : text >= '1000'
        setDraft({ of: isWhole ? text : value, text })
        if (isWhole) onValueChange(text)
      }}
    />
  )
}
