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
import { PRICE_DIGITS } from '../product-form'
import { useBeforeSave } from '../use-before-save'
import type { Pricing, RowActions } from './use-variant-rows'
import type { VariantRow, VariantsForm } from './variants-form'

interface BulkEntryProps {
  label: string
  placeholder: string
  digits: number
  /** Returns how many variants have it now. */
  onSet: (value: number) => number
}

/** Also sets what is typed when somebody saves the product or ends the selection without having pressed "Set". */
function BulkEntry({ label, placeholder, digits, onSet }: BulkEntryProps) {
  const [text, setText] = useState('')
  const unread = unreadAmount(text, digits)
  const set = () => {
    // Emptied, the box would look as if the prices had changed.
    if (unread) return void toastError(unread)
    const value = parseMoney(text, digits)
    setText('')
    return value !== null && value >= 0 ? onSet(value) : 0
  }
  useBeforeSave(async () => set())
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
        value={text}
        placeholder={placeholder}
        inputMode={digits > 0 ? 'decimal' : 'numeric'}
        onValueChange={setText}
        onKeyDown={(event) => {
          if (event.key !== 'Enter') return
          event.preventDefault()
          set()
        }}
        className="tabular-nums sm:w-22"
      />
      <Button size="sm" aria-label={`Set ${label.toLowerCase()}`} onClick={set}>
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
  const changeSelected = (changes: Partial<Pricing>) => {
    changeMany(selected, changes)
    return form.getValues('variants').filter(({ key }) => selected.has(key)).length
  }
  const copy = () => {
    const source = form.getValues('variants').find((row) => row.key === sourceKey)
    if (!source) return
    const { price, cost_price, threshold } = source
    changeMany(new Set([...selected].filter((key) => key !== sourceKey)), { price, cost_price, threshold })
  }
  return (
    <SelectionBar count={selected.size} onClear={onClear} className="px-3 py-2">
      <BulkEntry
        label="Price"
        placeholder={currencySymbol}
        digits={PRICE_DIGITS}
        onSet={(price) => changeSelected({ price })}
      />
      <BulkEntry
        label="Cost"
        placeholder={currencySymbol}
        digits={PRICE_DIGITS}
        onSet={(cost_price) => changeSelected({ cost_price })}
      />
      <BulkEntry
        label="Threshold"
        placeholder="0"
        digits={0}
        onSet={(threshold) => changeSelected({ threshold })}
      />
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
