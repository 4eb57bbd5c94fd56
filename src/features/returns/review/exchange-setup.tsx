/*
 * Builds an even exchange: replacement products are gathered until their worth equals the target
 * value. Search text is debounced into a product query, its results fill the select, and a pick
 * adds a line or raises the quantity of an existing one. Totals and the confirm conditions are
 * derived from the lines on each render, so the lines and the search text are the only state set
 * here. The parent receives the lines on confirmation and does the exchange itself.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { X } from 'lucide-react'
import { useState } from 'react'
import { roundToCents } from '@/foundation/money/money'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { UnitPicker } from '@/shared/products/unit-picker'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { IconButton } from '@/ui/icon-button'
import { NumberInput } from '@/ui/number-input'
import { SearchableSelect } from '@/ui/searchable-select'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { type ExchangeReplacement, replacementsQuery } from '../return-decisions-service'
import { exchangeWorth } from '../return-rules'

const PLACEHOLDER = 'Search products to add...'

/**
 * Holds what is submitted together with what the row shows and the total needs. Confirming passes
 * these objects whole, so the extra fields travel with them.
 */
type Line = ExchangeReplacement & {
  product_id: string | null
  name: string
  price: number
  /**
   * When true, the quantity follows the unit codes picked instead of being typed.
   */
  hasUnitCodes: boolean
}

interface ExchangeSetupProps {
  targetValue: number
  isOnline: boolean
  /**
   * Taken from the parameter of exchangeWorth, so a change to that function's input shows up here
   * as a type error.
   */
  returned: Parameters<typeof exchangeWorth>[0]
  submitting: boolean
  onConfirm: (lines: ExchangeReplacement[]) => void
}

export function ExchangeSetup({
  targetValue,
  isOnline,
  returned,
  submitting,
  onConfirm,
}: ExchangeSetupProps) {
  const { formatPrice } = useCurrency()
  const [search, setSearch] = useState('')
  const [lines, setLines] = useState<Line[]>([])
  const words = search.trim()
  // The query uses these delayed words. While they differ from the typed ones the select shows as
  // loading, because its options still belong to the earlier text.
  const searchedWords = useDebouncedValue(words)
  // Earlier results stay listed while a new search loads, so the list does not empty between
  // searches.
  const replacements = useQuery({
    ...replacementsQuery(useStoreId(), searchedWords),
    placeholderData: keepPreviousData,
  })
  const options = replacements.data ?? []

  // Finds the line by object identity and replaces it with a copy, so the line passed in must come
  // from the current lines array.
  const change = (line: Line, changes: Partial<Line>) =>
    setLines(lines.map((one) => (one === line ? { ...line, ...changes } : one)))
  // A variant already chosen gains quantity instead of a second row, which keeps variant_id unique
  // as the row key. If that line has unit codes, its quantity now exceeds its codes, and
  // confirming stays blocked until the picker changes them.
  const add = (id: string) => {
    const chosenLine = lines.find(({ variant_id }) => variant_id === id)
    // The option can be absent once the results have moved on. An existing line still gains
    // quantity then, and an unknown id adds nothing.
    const option = options.find(({ variant_id }) => variant_id === id)
    if (chosenLine) change(chosenLine, { quantity: chosenLine.quantity + 1 })
    else if (option) setLines([...lines, { ...option, quantity: 1 }])
  }

  // Rounding after the sum removes floating-point residue, as in 0.1 + 0.2, which would otherwise
  // fail the strict comparisons below.
  const price = roundToCents(lines.reduce((sum, line) => sum + line.price * line.quantity, 0))
  // Shelf prices that already match the target are accepted as they are. Only a mismatch is valued
  // again against the returned goods.
  const total = price === targetValue ? price : exchangeWorth(returned, lines)
  // At least one line is required, so an empty list is not even against a target of 0.
  const isEven = lines.length > 0 && total === targetValue

  // A fresh line has quantity 1 and needs one code. Clearing the picker sets the quantity back to
  // 1 with no codes, which blocks confirming again. Lines without unit codes pass.
  const areUnitsChosen = lines.every(
    ({ hasUnitCodes, scanned_barcodes, quantity }) => !hasUnitCodes || scanned_barcodes?.length === quantity,
  )

  // The select's value stays null, so it acts as an adder and the choices live in the rows above
  // it. With a target of 50, a total of 42 reads as 8 to go and 55 as 5 over.
  return (
    <div className="flex flex-col gap-3">
      <p>
        Pick replacement item(s) totalling {formatPrice(targetValue)}. The same product in another variant at
        the same price counts as what was paid for it. Exchanges must be an even swap — for a different value,
        offer store credit or a refund instead.
        {!isOnline &&
          ' The till’s offers don’t count here: if one runs for other goods that the customer takes, refund the return and sell those at the till.'}
      </p>
      {lines.map((line) => (
        <div key={line.variant_id} className="flex items-center gap-2 max-sm:flex-wrap">
          <div className="min-w-0 flex-1">
            <p className="font-medium text-ink">{line.name}</p>
            <p className="tabular-nums">{formatPrice(line.price)}</p>
          </div>
          {line.hasUnitCodes ? (
            <UnitPicker
              variantId={line.variant_id}
              // Serial numbers often differ in their last digits only.
              className="max-sm:order-last max-sm:basis-full sm:w-60"
              aria-label={`Units of ${line.name} for the customer`}
              values={line.scanned_barcodes}
              onValuesChange={(codes) =>
                change(line, { scanned_barcodes: codes, quantity: codes.length || 1 })
              }
            />
          ) : (
            <div className="w-36">
              <NumberInput
                stepper
                min={1}
                aria-label={`Quantity of ${line.name}`}
                value={line.quantity}
                onValueChange={(quantity) => change(line, { quantity: quantity ?? 1 })}
              />
            </div>
          )}
          <IconButton
            label={`Remove ${line.name}`}
            icon={<X />}
            onClick={() => setLines(lines.filter((one) => one !== line))}
          />
        </div>
      ))}
      <SearchableSelect
        aria-label="Add a replacement"
        placeholder={PLACEHOLDER}
        searchPlaceholder={PLACEHOLDER}
        emptyText={replacements.isError ? 'Could not load products.' : 'No products found.'}
        options={options.map(({ variant_id, name, price }) => ({
          value: variant_id,
          label: name,
          description: formatPrice(price),
        }))}
        // Enter would add what was found for fewer letters.
        loading={replacements.isFetching || searchedWords !== words}
        onSearch={setSearch}
        value={null}
        onChange={add}
      />
      <div className="flex flex-wrap items-center justify-between gap-3">
        <p role="status" className="tabular-nums">
          Replacement total:{' '}
          <strong className={cn('font-semibold', isEven ? 'text-success-ink' : 'text-ink')}>
            {formatPrice(total)}
          </strong>
          {!isEven &&
            lines.length > 0 &&
            ` · ${formatPrice(Math.abs(total - targetValue))} ${total > targetValue ? 'over' : 'to go'} (must be even)`}
          {isEven && !areUnitsChosen && ' · Choose which unit the customer gets'}
        </p>
        <Button
          variant="primary"
          busy={submitting}
          disabled={!isEven || !areUnitsChosen}
          onClick={() => onConfirm(lines)}
        >
          {submitting ? 'Exchanging…' : 'Confirm exchange'}
        </Button>
      </div>
    </div>
  )
}
