import { Search, X } from 'lucide-react'
import { useRef } from 'react'
import { cn } from '@/ui/cn'
import { Input, type InputProps } from '@/ui/input'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { useScannerEnter } from '@/ui/use-scanner-enter'

export interface SearchFieldProps
  extends Omit<InputProps, 'value' | 'type' | 'leading' | 'trailing' | 'onChange' | 'ref'> {
  value: string
  onValueChange: (text: string) => void
  /** What is searched: the field's name, and its placeholder unless another is given. */
  label: string
}

/** A barcode, or a number of a piece. */
const CODE = /^\d{8,}$/

/** Escape or the cross empties it. The next code that is scanned takes the place of one that stands there. */
export function SearchField({
  value,
  onValueChange,
  label,
  className,
  onKeyDown,
  ...rest
}: SearchFieldProps) {
  const input = useRef<HTMLInputElement>(null)
  const marked = useMarkedNumber(rest)
  const replaceByScan = useScannerEnter({ submits: true })
  const isCode = CODE.test(value.trim())
  return (
    <Input
      placeholder={label}
      autoComplete="off"
      enterKeyHint="search"
      {...rest}
      {...(isCode && marked)}
      ref={input}
      data-code
      aria-label={label}
      type="text"
      role="searchbox"
      value={value}
      onValueChange={onValueChange}
      onKeyDown={(event) => {
        replaceByScan(event)
        onKeyDown?.(event)
        if (event.key === 'Enter' && isCode) event.currentTarget.select()
        if (event.key !== 'Escape' || value === '') return
        // Only an empty field lets Escape through to an enclosing dialog.
        event.stopPropagation()
        event.preventDefault()
        onValueChange('')
      }}
      leading={<Search aria-hidden="true" />}
      trailing={
        value !== '' && (
          <button
            type="button"
            aria-label="Clear search"
            onClick={() => {
              onValueChange('')
              input.current?.focus()
            }}
            className="focus-ring -mr-1 grid size-6 shrink-0 place-items-center rounded-md hover:text-ink [&_svg]:size-3.5"
          >
            <X aria-hidden="true" />
          </button>
        )
      }
      className={cn('sm:w-80', className)}
    />
  )
}
