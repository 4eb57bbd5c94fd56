import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useWatch } from 'react-hook-form'
import { useCurrency } from '@/foundation/money/use-currency'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { Input } from '@/ui/input'
import { parseMoney, unreadAmount } from '@/ui/money-text'
import { Select } from '@/ui/select'
import { SelectionBar } from '@/ui/selection-bar'
import { toast, toastError } from '@/ui/toast'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { PRICE_DIGITS } from '../product-form'
import { useBeforeSave } from '../use-before-save'
import type { Pricing, RowActions } from './use-variant-rows'
import type { VariantRow, VariantsForm } from './variants-form'

type ValuesByKey = ReadonlyMap<string, number | null>

interface BulkEntryProps {
  label: string
  placeholder: string
  digits: number
  /** What each variant has now, by key. */
  read: () => ValuesByKey
  /** Sets the selected variants but those that no longer have their value of `typedOver`; returns how many. */
  onSet: (value: number, typedOver?: ValuesByKey) => number
}

/**
 * Also sets what is typed when somebody saves the product or ends the selection without having pressed "Set".
 * A variant that was given a value of its own in the meantime, such as a dearer size, keeps that.
 */
function BulkEntry({ label, placeholder, digits, read, onSet }: BulkEntryProps) {
  const [text, setText] = useState('')
  const typedOver = useRef<ValuesByKey>(undefined)
  const unread = unreadAmount(text, digits)
  const set = (isPressed = false) => {
    // Emptied, the box would look as if the prices had changed.
    if (unread) return void toastError(unread)
    const value = parseMoney(text, digits)
    setText('')
    if (value === null || value < 0) return 0
    const count = onSet(value, typedOver.current)
    // Where all have another value by now, the button still does what it says.
    return count === 0 && isPressed ? onSet(value) : count
  }
  useBeforeSave(async () => set())
  const marked = useMarkedNumber({})
  const field = useRef<HTMLInputElement>(null)
  const setAtLast = useEffectEvent(() => {
    if (!text.trim()) return
    const count = set()
    if (count) toast({ title: `${label} ${text.trim()} set for ${formatCount(count, 'variant')}` })
  })
  useEffect(() => {
    const editor = field.current?.form
    return () => {
      // It goes with the whole editor, too, when somebody cancels or leaves the page.
      if (editor?.isConnected) setAtLast()
    }
  }, [])
  return (
    <div className="flex items-center gap-1.5 max-sm:w-full">
      <span aria-hidden="true" className="text-ink-soft max-sm:w-20 max-sm:shrink-0">
        {label}
      </span>
      <Input
        ref={field}
        size="sm"
        aria-label={`${label} for the selected variants`}
        aria-invalid={unread ? true : undefined}
        data-unread={unread ? true : undefined}
        // A scanned code is no figure, and its Enter would set it.
        data-scanner-input="true"
        {...marked}
        value={text}
        placeholder={placeholder}
        inputMode={digits > 0 ? 'decimal' : 'numeric'}
        onValueChange={(next) => {
          if (!text.trim()) typedOver.current = read()
          setText(next)
        }}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          event.preventDefault()
          set(true)
        }}
        className="tabular-nums sm:w-22"
      />
      <Button size="sm" aria-label={`Set ${label.toLowerCase()}`} onClick={() => set(true)}>
        Set
      </Button>
    </div>
  )
}

const nameRows = (rows: readonly VariantRow[]) =>
  rows.map(({ key, name, sku }, at) => ({ value: key, label: name || sku || `Variant ${at + 1}` }))

export interface VariantBulkBarProps {
  form: VariantsForm
  selected: ReadonlySet<string>
  onClear: () => void
  changeMany: RowActions['changeMany']
}

/** Sets prices and thresholds of the selected variants. */
export function VariantBulkBar({ form, selected, onClear, changeMany }: VariantBulkBarProps) {
  const { currencySymbol } = useCurrency()
  const [sourceKey, setSourceKey] = useState('')
  const options = useWatch({ control: form.control, name: 'variants', compute: nameRows })
  const hasSource = options.some(({ value }) => value === sourceKey)
  const entryOf = (field: keyof Pricing): Pick<BulkEntryProps, 'read' | 'onSet'> => ({
    read: () => new Map(form.getValues('variants').map((row) => [row.key, row[field]])),
    onSet: (value, typedOver) => {
      const rows = form
        .getValues('variants')
        .filter(
          (row) => selected.has(row.key) && (!typedOver || row[field] === (typedOver.get(row.key) ?? null)),
        )
      changeMany(new Set(rows.map(({ key }) => key)), { [field]: value })
      return rows.length
    },
  })
  const copy = () => {
    const source = form.getValues('variants').find((row) => row.key === sourceKey)
    if (!source) return
    const { price, cost_price, threshold } = source
    changeMany(new Set([...selected].filter((key) => key !== sourceKey)), { price, cost_price, threshold })
  }
  return (
    <SelectionBar count={selected.size} onClear={onClear} className="px-3 py-2">
      <BulkEntry label="Price" placeholder={currencySymbol} digits={PRICE_DIGITS} {...entryOf('price')} />
      <BulkEntry label="Cost" placeholder={currencySymbol} digits={PRICE_DIGITS} {...entryOf('cost_price')} />
      <BulkEntry label="Threshold" placeholder="0" digits={0} {...entryOf('threshold')} />
      <Select
        size="sm"
        aria-label="Copy pricing from"
        placeholder="Copy pricing from…"
        options={options}
        value={hasSource ? sourceKey : ''}
        onValueChange={setSourceKey}
        className="max-sm:flex-1 sm:w-44"
      />
      <Button size="sm" disabled={!hasSource} onClick={copy}>
        Apply to all
      </Button>
    </SelectionBar>
  )
}
