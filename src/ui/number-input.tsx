import { Minus, Plus } from 'lucide-react'
import { useState } from 'react'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { Input, type InputProps } from '@/ui/input'
import { parseMoney } from '@/ui/money-text'
import { isInLines, moveBetweenLines } from '@/ui/move-between-lines'
import { useMarkedNumber } from '@/ui/use-marked-number'

export interface NumberInputProps
  extends Omit<
    InputProps,
    'value' | 'type' | 'inputMode' | 'min' | 'max' | 'step' | 'onChange' | 'onValueChange'
  > {
  value: number | null
  /** Gets null for an empty box, and for what can't be read, such as "1.250" where there are two decimals. */
  onValueChange: (value: number | null) => void
  min?: number
  max?: number
  /** How many decimals the number may have. */
  digits?: number
  /** What the buttons add or take away, and the arrow keys of a number that stands alone. */
  step?: number
  /** Buttons for one less and one more. */
  stepper?: boolean
  /** It may be below 0: the number pad of an iPhone has no minus. */
  signed?: boolean
}

/** "1.250" is 1250 to some, and finer than a price to others. What it begins with, 1.25, is neither. */
function isUnclear(text: string, digits: number): boolean {
  if (parseMoney(text, digits) !== null || parseMoney(text, 2) !== null) return false
  const withThree = Math.abs(parseMoney(text, 3) ?? 0)
  return withThree >= 1 && withThree < 1000
}

/** Null for what is no number. Of "33.3333", as a calculator gives it, only the decimals that there may be count. */
function readNumber(typedText: string, digits: number): number | null {
  // "19%" and "12 pcs", but not "2O"
  const text = typedText.replace(/(\d[.,]?)(?!o+$)[^\d.,]+$/i, '$1')
  if (isUnclear(text, digits)) return null
  const cutText = text.replace(new RegExp(`([.,]\\d{${digits}})\\d+\\s*$`), '$1')
  return parseMoney(text, digits) ?? parseMoney(cutText, digits)
}

/** A count, a weight, a rate. The value is clamped to `min` and `max` on blur and on Enter. */
export function NumberInput({
  value,
  onValueChange,
  min = Number.NEGATIVE_INFINITY,
  max = Number.POSITIVE_INFINITY,
  digits = 0,
  step = 1,
  stepper = false,
  signed = false,
  size = 'md',
  className,
  onBlur,
  onKeyDown,
  ...rest
}: NumberInputProps) {
  // While someone types, their text stands: "1." must not turn into "1".
  const [draft, setDraft] = useState<string | null>(null)
  const [isLeft, setLeft] = useState(false)
  const isUnread = (text: string) => text.trim() !== '' && readNumber(text, digits) === null
  const isDraftUnclear = (isLeft && isUnread(draft ?? '')) || isUnclear(draft ?? '', digits)
  const [lastValue, setLastValue] = useState(value)
  if (value !== lastValue) {
    setLastValue(value)
    // The form has set it, as when a position is pasted for latitude and longitude.
    if (value !== null && isUnread(draft ?? '')) setDraft(null)
  }
  const within = (number: number) => Math.min(Math.max(number, min), max)
  const change = (text: string) => {
    setDraft(text)
    setLeft(false)
    const number = readNumber(text, digits)
    if (number === null) {
      if (text.trim() === '' || isUnclear(text, digits)) onValueChange(null)
    } else if (number === within(number)) onValueChange(number)
  }
  const move = (by: number) => {
    setDraft(null)
    onValueChange(within(Number(((value ?? 0) + by).toFixed(digits))))
  }
  const settle = () => {
    const number = readNumber(draft ?? '', digits)
    if (number !== null && number !== value) onValueChange(within(number))
    if (!isUnread(draft ?? '')) return setDraft(null)
    // Neither what the text replaces nor what it begins with is meant.
    setLeft(true)
    if (value !== null) onValueChange(null)
  }
  const input = (
    <Input
      autoComplete="off"
      {...(isDraftUnclear && value === null && { 'aria-invalid': true })}
      // Already while it is typed: a form may be sent by leaving the field.
      data-unread={(isUnread(draft ?? '') && !(isLeft && value !== null)) || undefined}
      // A scanned code is no number: it would pass for the most that there may be, and its Enter would send the form.
      data-scanner-input="true"
      {...rest}
      {...useMarkedNumber(rest)}
      size={size}
      inputMode={signed ? 'text' : digits > 0 ? 'decimal' : 'numeric'}
      value={(isDraftUnclear ? (value ?? draft) : (draft ?? value)) ?? ''}
      onValueChange={change}
      onBlur={(event) => {
        onBlur?.(event)
        settle()
      }}
      onKeyDown={(event) => {
        onKeyDown?.(event)
        // Enter submits the enclosing form, if there is one.
        if (event.key === 'Enter') settle()
        if (event.key !== 'ArrowUp' && event.key !== 'ArrowDown') return
        event.preventDefault()
        // Whoever goes down a list of numbers doesn't want each to be one less.
        if (isInLines(event.currentTarget)) moveBetweenLines(event)
        else move(event.key === 'ArrowUp' ? step : -step)
      }}
      className={cn('tabular-nums', stepper ? 'w-16 text-center' : className)}
    />
  )
  if (!stepper) return input
  return (
    <div className={cn('flex items-center gap-1', className)}>
      <IconButton
        variant="secondary"
        size={size}
        label="One less"
        icon={<Minus />}
        disabled={rest.disabled || (value ?? 0) <= min}
        onClick={() => move(-step)}
      />
      {input}
      <IconButton
        variant="secondary"
        size={size}
        label="One more"
        icon={<Plus />}
        disabled={rest.disabled || (value ?? 0) >= max}
        onClick={() => move(step)}
      />
    </div>
  )
}
