/*
 * Turns typed or scanned text into a chosen product. Each change of the field restarts a timer;
 * once typing rests, the search tries the whole code first and then parts of codes. A whole match
 * is selected at once, while partial ones are listed for the mouse or the arrow keys. The ref
 * askedText holds the text wanted now, and an answer to any other text is dropped. Selecting
 * clears the field before the parent gets the row.
 */
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { variantLabel } from '@/services/checkout/cart'
import type { TillProduct } from '@/services/products/till-products'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { findByPartOfCode, findByWholeCode, LOOKUP_MIN_LENGTH } from './unit-search'
import { useProducts } from './use-products'

/**
 * Typing restarts this wait, so characters that follow each other faster than this lead to one
 * search instead of one each.
 */
const REST_MS = 200
/**
 * Limits both the options drawn and the range of the arrow keys, so that the mark can't move to a
 * row that isn't there. The line above the list still gives the full count.
 */
const MOST_SHOWN = 50

/** The code with the matching text highlighted, whether it was typed in capitals or not. */
function MarkedCode({ code, text }: { code: string; text: string }) {
  // The match is cut from the code itself and so keeps its capitals: for code 'AB12AB' and text
  // 'ab' it is 'AB', the parts are '', '12' and '', and a mark follows each but the last. Text
  // that isn't found leaves one part and no mark.
  const start = code.toLowerCase().indexOf(text.toLowerCase())
  const match = start < 0 ? text : code.slice(start, start + text.length)
  const parts = code.split(match)
  return (
    <span className="font-mono text-ink">
      {parts.map((part, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the parts of one code have no other name.
        <span key={at}>
          {part}
          {at < parts.length - 1 && <mark className="bg-warning-surface font-semibold">{match}</mark>}
        </span>
      ))}
    </span>
  )
}

interface ResultProps {
  /**
   * Must be the id that the field builds for aria-activedescendant, or screen readers lose the
   * marked option.
   */
  id: string
  row: TillProduct
  text: string
  marked: boolean
  onSelect: () => void
}

/**
 * The focus stays in the field while the arrow keys move the mark. The ref callback is a new
 * function on each render, so React calls it again and a newly marked option scrolls into view.
 */
function Result({ id, row, text, marked, onSelect }: ResultProps) {
  const { formatPrice } = useCurrency()
  return (
    <div
      id={id}
      ref={(option) => void (marked && option?.scrollIntoView({ block: 'nearest' }))}
      role="option"
      tabIndex={-1}
      aria-selected={marked}
      // Before the field loses the focus and closes the list.
      onMouseDown={(event) => {
        event.preventDefault()
        onSelect()
      }}
      className="flex cursor-pointer items-center justify-between gap-3 rounded-md px-3 py-2 hover:bg-canvas aria-selected:bg-brand-50"
    >
      <span className="min-w-0">
        <MarkedCode code={row.barcode ?? ''} text={text} />
        <span className="block truncate text-ink">
          {[row.name, variantLabel(row)].filter(Boolean).join(' - ')}
        </span>
        <span className="block truncate text-ink-faint text-xs">{`SKU: ${row.sku}`}</span>
      </span>
      <span className="shrink-0 text-right tabular-nums">
        <span className="block font-medium text-ink">{formatPrice(row.price)}</span>
        <span className="block text-ink-faint text-xs">{`${row.stock} in stock`}</span>
      </span>
    </div>
  )
}

export interface BarcodeLookupProps {
  onBarcodeSelected: (row: TillProduct, code: string) => void
  className?: string
}

/** Finds a product or a unit by a part of its code, for labels that no longer scan. */
export function BarcodeLookup({ onBarcodeSelected, className }: BarcodeLookupProps) {
  const { storeId } = useCurrentStore()
  const { products } = useProducts()
  const listId = useId()
  const [text, setText] = useState('')
  const [results, setResults] = useState<TillProduct[]>([])
  const [searching, setSearching] = useState(false)
  const [open, setOpen] = useState(false)
  // -1 means that no option is marked.
  const [markedIndex, setMarkedIndex] = useState(-1)
  // The code last handed to the parent, shown below the field until something is typed again.
  const [selectedId, setSelectedId] = useState('')
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  // A ref, because a search still waiting for its answer must compare with the latest text, not
  // with that of the render it started in.
  const askedText = useRef('')
  const field = useRef<HTMLInputElement>(null)

  useEffect(() => {
    // After the dialog that may have led here has given the focus back.
    const focusing = setTimeout(() => field.current?.focus())
    // Clearing the timer stops a search that hasn't begun; emptying askedText makes one already
    // under way return without selecting anything.
    return () => {
      clearTimeout(focusing)
      clearTimeout(timer.current)
      askedText.current = ''
    }
  }, [])

  // No matches for a long enough text still open the list, which then says that nothing was found.
  // Text that is too short closes it, which is how clearing the field hides the results.
  function show(matches: TillProduct[]) {
    setResults(matches)
    setOpen(askedText.current.length >= LOOKUP_MIN_LENGTH)
    setMarkedIndex(-1)
  }

  // The default code is worked out before change('') empties the field, so the typed text is still
  // there for a row without a barcode. Clearing first also cancels any waiting search. A whole
  // match passes the searched text as the code, which may differ from the row's barcode.
  function select(row: TillProduct, code = row.barcode || text.trim()) {
    change('')
    setSelectedId(code)
    onBarcodeSelected(row, code)
  }

  async function search(searchText: string, store: string) {
    setSearching(true)
    const wholeMatch = await findByWholeCode(store, searchText)
    // A failed search by part ends as an empty list, so the spinner still stops.
    const partMatches = wholeMatch ? [] : await findByPartOfCode(products, store, searchText).catch(() => [])
    // The text has changed meanwhile, so the results and the spinner belong to the newer text and
    // are left alone.
    if (askedText.current !== searchText) return
    setSearching(false)
    if (wholeMatch) select(wholeMatch, searchText)
    else show(partMatches)
  }

  function change(next: string) {
    setText(next)
    clearTimeout(timer.current)
    const searchText = next.trim()
    // Set before the wait starts, so that an answer to the older text is already refused during
    // the pause.
    askedText.current = searchText
    if (searchText.length < LOOKUP_MIN_LENGTH || !storeId) {
      setSearching(false)
      return show([])
    }
    timer.current = setTimeout(() => void search(searchText, storeId), REST_MS)
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    // Undefined for keys other than the two arrows; those not handled below keep their normal
    // effect in the field.
    const step = { ArrowDown: 1, ArrowUp: -1 }[event.key]
    if (event.key === 'Escape') change('')
    else if (event.key === 'Enter') {
      // Without a mark, Enter takes the only result. Several results with none marked select
      // nothing.
      const row = results[markedIndex] ?? (results.length === 1 ? results[0] : undefined)
      if (row) select(row)
    } else if (step && results.length) {
      // With 3 shown, ArrowDown from -1 gives (-1 + 1 + 3) % 3 = 0, and ArrowUp from 0 gives 2.
      // ArrowUp from -1 would come out as 1, so that case is set to the last row instead.
      const shownCount = Math.min(results.length, MOST_SHOWN)
      setMarkedIndex(
        (markedIndex < 0 && step < 0 ? shownCount - 1 : markedIndex + step + shownCount) % shownCount,
      )
    } else return
    // Keeps the arrows from moving the text cursor and Enter from submitting a form around the
    // field.
    event.preventDefault()
  }

  const missingLength = LOOKUP_MIN_LENGTH - text.trim().length
  return (
    <div className={cn('flex flex-col gap-1.5', className)}>
      <div className="relative">
        <Input
          ref={field}
          role="combobox"
          aria-label="Barcode lookup"
          aria-expanded={open}
          aria-controls={listId}
          aria-activedescendant={markedIndex >= 0 ? `${listId}-${markedIndex}` : undefined}
          placeholder="Search by last 5+ digits or full barcode..."
          autoComplete="off"
          data-scanner-input="true"
          size="lg"
          value={text}
          onValueChange={change}
          onFocus={() => setOpen(text.trim().length >= LOOKUP_MIN_LENGTH)}
          onBlur={() => setOpen(false)}
          onKeyDown={onKeyDown}
          // Always rendered: a field that gains a wrapper remounts and loses the focus.
          trailing={<span className="flex">{searching && <Spinner />}</span>}
        />
        {open && (
          <div className="absolute inset-x-0 top-full z-20 mt-1 max-h-80 overflow-y-auto rounded-lg bg-surface p-1 shadow-pop">
            {results.length === 0 ? (
              <div className="px-3 py-4 text-center">
                <p className="font-medium text-ink">No products found with this barcode</p>
                <p className="text-ink-soft">Try entering more digits or scanning the full barcode</p>
              </div>
            ) : (
              <>
                <p className="px-3 py-1.5 text-ink-faint text-xs">
                  {`${formatCount(results.length, 'product')} found`}
                </p>
                <div role="listbox" id={listId} aria-label="Products found">
                  {results.slice(0, MOST_SHOWN).map((row, at) => (
                    <Result
                      key={`${row.variant_id} ${row.barcode}`}
                      id={`${listId}-${at}`}
                      row={row}
                      text={text.trim()}
                      marked={at === markedIndex}
                      onSelect={() => select(row)}
                    />
                  ))}
                </div>
              </>
            )}
          </div>
        )}
      </div>
      <p className="text-ink-faint text-xs">
        {selectedId && !text && (
          <span className="mr-2 text-success-ink">{`Barcode selected: ${selectedId}`}</span>
        )}
        {text && missingLength > 0
          ? `🔍 Enter at least ${LOOKUP_MIN_LENGTH} digits to search (${missingLength} more needed)`
          : `💡 Tip: Enter ${LOOKUP_MIN_LENGTH}+ digits for quick lookup, or scan the full barcode. Use ↑↓ arrows to navigate results.`}
      </p>
    </div>
  )
}
