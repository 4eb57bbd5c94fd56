import { Minus, Plus } from 'lucide-react'
import { type Ref, useState } from 'react'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { parseMoney } from '@/ui/money-text'
import { useMarkedNumber } from '@/ui/use-marked-number'

export interface QuantityStepperProps {
  /** The accessible name of the item. */
  name: string
  quantity: number
  stock: number
  onChange: (quantity: number, isTyped?: boolean) => void
  /** Enter in the input confirms the quantity. */
  onDone?: () => void
  field?: Ref<HTMLInputElement>
}

/** A line's quantity stepper. */
export function QuantityStepper({ name, quantity, stock, onChange, onDone, field }: QuantityStepperProps) {
  const [typedText, setTypedText] = useState<string | null>(null)
  const isMost = quantity >= stock
  function type(text: string) {
    // After a scan the input gets back what it held, and that is no longer the quantity once the unit is in the cart.
    setTypedText(text === String(quantity) ? null : text)
  }
  function settle() {
    // "3x" is three, and so is "*3", as it is typed into the search. The name of the next product is none, nor is 1.5: without its point, it would be 15.
    const text = typedText?.trim().replace(/^[*x]*(\d+) ?(x|pcs?)?$/i, '$1')
    const number = text === undefined ? quantity : (parseMoney(text, 2) ?? Number.NaN)
    setTypedText(null)
    if (text !== '' && number !== quantity) onChange(number, true)
  }
  return (
    <div className="flex items-center">
      <IconButton
        variant="secondary"
        data-deliberate
        label={`One less: ${name}`}
        title="Decrease quantity"
        icon={<Minus />}
        onClick={() => onChange(Math.max(0, quantity - 1))}
        className="rounded-r-none"
      />
      <Input
        {...useMarkedNumber({})}
        ref={field}
        aria-label={`Quantity of ${name}`}
        inputMode="numeric"
        autoComplete="off"
        // A scan that arrives while the input has the focus is not a quantity.
        data-scanner-input="true"
        value={typedText ?? quantity}
        onValueChange={type}
        onBlur={settle}
        onKeyDown={(event) => {
          if (event.key === 'Escape') setTypedText(null)
          if (event.key !== 'Enter') return
          event.preventDefault()
          event.currentTarget.blur()
          onDone?.()
        }}
        className="z-1 -mx-px w-12 rounded-none px-1 text-center tabular-nums"
      />
      <IconButton
        variant="secondary"
        label={`One more: ${name}`}
        title={isMost ? `Maximum stock available: ${stock}` : 'Increase quantity'}
        icon={<Plus />}
        disabled={isMost}
        onClick={() => onChange(quantity + 1)}
        className="rounded-l-none"
      />
    </div>
  )
}
