import { PackageSearch, ScanBarcode, ScanSearch, Search, X } from 'lucide-react'
import { type KeyboardEvent, type ReactNode, type Ref, useMemo, useState } from 'react'
import { useBarcodeScanner } from '@/devices/use-barcode-scanner'
import type { CartItem } from '@/services/checkout/cart'
import { inSizeOrder } from '@/services/products/size-order'
import type { TillProduct } from '@/services/products/till-products'
import { CameraScanButton } from '@/shared/camera-scan-button'
import { FirstProductLink } from '@/shared/products/first-product-link'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { Input } from '@/ui/input'
import { pageCount, pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { inPlainDigits } from '@/ui/plain-digits'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { BarcodeLookup } from './barcode-lookup'
import { findByNumber, findExactly, searchProducts } from './product-index'
import { ProductRows } from './product-rows'
import type { Message } from './use-message'
import { useMissingProducts, useSoldOut } from './use-products'
import { type AddToCart, TILL_CODES, useScanHandler } from './use-scan-handler'

const PAGE_SIZE = 10
/** Shorter than any pause in typing that is meant as one, and longer than those of a scanner. */
const SEARCH_REST_MS = 80

export interface ProductCatalogProps {
  products: readonly TillProduct[]
  onAddToCart: AddToCart
  /** Without it quantities only go up here. */
  onUpdateQuantity?: (variantId: string, quantity: number) => void
  cartItems: readonly CartItem[]
  /** For those who may not sell: nothing offers to add a product. */
  browseOnly?: boolean
  /** Without a store nobody listens for scans here. */
  storeId?: string | null
  showBarcodeLookup?: boolean
  onToggleBarcodeLookup?: (open: boolean) => void
  /** Called with the result of a scan. */
  onMessage?: (message: Message) => void
  searchField?: Ref<HTMLInputElement>
  /** Replaces the rows while there are none to show yet; scans are still handled. */
  instead?: ReactNode
  /** Enter in the empty search: the cart is complete. */
  onEnter?: () => void
  /** "*" in the empty search: the last line is to be counted. */
  onCount?: (quantity?: number) => boolean
}

/** What the cashier did with the list of a search. */
interface ListMarks {
  search: string
  page: number
  /** By the arrow keys; the first row is marked without them. */
  chosenIndex: number | null
  /** What was searched for is in the cart, by a click or a scan: Enter goes on to the payment and adds nothing more. */
  isServed: boolean
}

const unmarked = (search: string): ListMarks => ({ search, page: 1, chosenIndex: null, isServed: false })

interface ScannerSwitchProps {
  enabled: boolean
  scanning: boolean
  onChange: (enabled: boolean) => void
}

function ScannerSwitch({ enabled, scanning, onChange }: ScannerSwitchProps) {
  return (
    <button
      type="button"
      aria-pressed={enabled}
      aria-label="Barcode scanner"
      title={enabled ? 'Barcode scanner enabled' : 'Barcode scanner disabled'}
      onClick={() => onChange(!enabled)}
      className={cn(
        'focus-ring tap-around relative -mr-1.5 inline-flex h-8 w-9 shrink-0 items-center justify-center gap-1.5 rounded-md font-medium text-xs @md:w-24 [&_svg]:size-4',
        enabled ? 'bg-success-surface text-success-ink' : 'bg-ink/6 text-ink-soft',
      )}
    >
      <ScanBarcode aria-hidden="true" />
      <span className="hidden @md:inline">{!enabled ? 'Off' : scanning ? 'Scanning...' : 'Ready'}</span>
    </button>
  )
}

/** Where the cashier finds products: by search, by scan and by the last digits of a code. */
export function ProductCatalog({
  products,
  onAddToCart,
  onUpdateQuantity,
  cartItems,
  browseOnly = false,
  storeId = null,
  showBarcodeLookup,
  onToggleBarcodeLookup,
  onMessage = () => undefined,
  searchField,
  instead,
  onEnter,
  onCount,
}: ProductCatalogProps) {
  const [search, setSearch] = useState('')
  /** Kept while a scan's keys pass through the search, which then gets its text back. */
  const [lastMarks, setMarks] = useState(unmarked(''))
  const marks = lastMarks.search === search ? lastMarks : unmarked(search)
  const { page, chosenIndex, isServed } = marks
  const markedIndex = chosenIndex ?? 0
  const [scannerOn, setScannerOn] = useState(true)
  const [ownLookup, setOwnLookup] = useState(false)
  const { handleScan, addScanned, choose, choiceDialog } = useScanHandler(
    products,
    storeId,
    addServing,
    onMessage,
  )

  const restedSearch = useDebouncedValue(search, SEARCH_REST_MS)
  const orderedProducts = useMemo(() => inSizeOrder(products), [products])
  const foundProducts = useMemo(
    () => searchProducts(orderedProducts, restedSearch),
    [orderedProducts, restedSearch],
  )
  useMissingProducts(foundProducts.length === 0 ? restedSearch.trim() : '')
  const cartQuantities = useMemo(
    () => new Map(cartItems.map(({ variant_id, quantity }) => [variant_id, quantity])),
    [cartItems],
  )
  const rows = pageRows(foundProducts, page, PAGE_SIZE)
  useSoldOut([
    ...rows.filter(({ stock }) => !stock),
    ...cartItems.filter(({ stock, quantity }) => stock <= quantity),
  ])
  const lookupOpen = showBarcodeLookup ?? ownLookup
  const lookupTitle = lookupOpen ? 'Hide Barcode Lookup' : 'Show Barcode Lookup'
  const toggleLookup = onToggleBarcodeLookup ?? setOwnLookup

  const { isScanning } = useBarcodeScanner({
    enabled: storeId !== null,
    ...TILL_CODES,
    // Switched off, it still takes what is scanned, or another page would find that unheard.
    preventDefault: scannerOn,
    beepOnScan: scannerOn,
    onScan: (code) => void (scannerOn && handleScan(code)),
  })

  function changeSearch(text: string) {
    setSearch(text)
    setMarks(unmarked(text))
  }

  function typeSearch(text: string) {
    // Typed once more, it asks for one more.
    if (text === lastMarks.search && text.startsWith(search)) changeSearch(text)
    else setSearch(text)
  }

  const serve = () => setMarks({ ...marks, chosenIndex: null, isServed: search !== '' })

  /** A scan may be of something else than what is searched for, which is still to come. */
  async function addServing(...[row, code]: Parameters<AddToCart>) {
    const addition = await onAddToCart(row, code)
    const isSearched = searchProducts(products, search).some(
      ({ variant_id }) => variant_id === row.variant_id,
    )
    if (addition && isSearched) serve()
    return addition
  }

  /** Adds what the search names, else the marked row. */
  async function addFound() {
    if (browseOnly) return
    const typed = inPlainDigits(search.trim())
    const isChosen = chosenIndex !== null && restedSearch === search && rows[chosenIndex] !== undefined
    const exact = isChosen ? [] : findExactly(products, typed)
    if (exact.some((row) => row.shares_barcode && (row.barcode ?? row.gtin) === typed)) {
      // Before the answer: the next code may be there sooner.
      changeSearch('')
      return handleScan(typed)
    }
    const matches = restedSearch === search ? foundProducts : searchProducts(orderedProducts, search)
    const isNumber = /^\d+$/.test(typed) && !isChosen && page === 1
    const named = isNumber && exact.length === 0 ? findByNumber(matches, typed) : []
    if (named.length > 1) {
      return onMessage({ tone: 'danger', title: `Several products match: ${typed}` })
    }
    const marked = restedSearch === search ? rows[markedIndex] : matches[0]
    const likely = isNumber ? named[0] : marked
    const row = exact.length > 0 ? await choose(exact) : likely
    if (!row && exact.length > 0) return
    if (row) {
      if (await onAddToCart(row, row.barcode === typed ? typed : undefined)) changeSearch('')
    } else if (storeId && /^\S*\d\S*$/.test(typed)) {
      changeSearch('')
      await handleScan(typed)
    }
  }

  function move(by: 1 | -1) {
    const next = markedIndex + by
    const mark = (chosenIndex: number, onPage = page) =>
      setMarks({ search, page: onPage, chosenIndex, isServed: false })
    if (rows[next]) return mark(next)
    const turned = page + by
    if (turned < 1 || turned > pageCount(foundProducts.length, PAGE_SIZE)) return mark(markedIndex)
    mark(by === 1 ? 0 : PAGE_SIZE - 1, turned)
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>) {
    if (event.repeat && event.key === 'Enter') return
    switch (event.key) {
      case 'Enter':
        if (search.trim() && !isServed) {
          const [, quantity] = /^\*(\d+)$/.exec(inPlainDigits(search.trim())) ?? []
          if (quantity && onCount?.(Number(quantity))) changeSearch('')
          else void addFound()
          break
        }
        changeSearch('')
        onEnter?.()
        break
      case 'ArrowDown':
        move(1)
        break
      case 'ArrowUp':
        move(-1)
        break
      case 'Escape':
        changeSearch('')
        break
      case '*':
        if ((search && !isServed) || !onCount) return
        // Where the cart is closed, the quantity is typed here.
        if (!onCount()) {
          if (isServed) event.currentTarget.select()
          return
        }
        changeSearch('')
        break
      default:
        // The next product's name would follow the last one's.
        if (isServed && event.key.length === 1 && !event.ctrlKey && !event.metaKey)
          event.currentTarget.select()
        return
    }
    event.preventDefault()
  }

  return (
    <section
      aria-label="Catalogue"
      className="@container flex min-h-0 min-w-0 flex-1 flex-col rounded-xl border border-line bg-surface"
    >
      <div className="flex flex-wrap items-center gap-2 border-line-soft border-b p-2">
        <Input
          ref={searchField}
          type="text"
          role="searchbox"
          aria-label="Search products"
          placeholder="Search products by name, SKU, or scan barcode..."
          autoComplete="off"
          spellCheck={false}
          enterKeyHint="search"
          data-scanner-input="true"
          value={search}
          onValueChange={typeSearch}
          onKeyDown={onKeyDown}
          // On-screen keyboards don't tell their keys.
          onFocus={(event) => isServed && event.target.select()}
          leading={<Search aria-hidden="true" />}
          trailing={
            <>
              {search && (
                <button
                  type="button"
                  aria-label="Clear search"
                  onClick={() => changeSearch('')}
                  className="focus-ring tap-around relative grid size-6 shrink-0 place-items-center rounded-md hover:text-ink [&_svg]:size-3.5"
                >
                  <X aria-hidden="true" />
                </button>
              )}
              {storeId && <ScannerSwitch enabled={scannerOn} scanning={isScanning} onChange={setScannerOn} />}
            </>
          }
          size="lg"
          className="min-w-0 flex-1 [&_input]:text-ellipsis [&_input]:placeholder:text-sm"
        />
        {!browseOnly && (
          <>
            <Button
              size="lg"
              icon={<ScanSearch />}
              aria-expanded={lookupOpen}
              title={lookupTitle}
              onClick={() => toggleLookup(!lookupOpen)}
              className="px-3.5 text-sm"
            >
              <span className="sr-only @3xl:not-sr-only">{lookupTitle}</span>
            </Button>
            <CameraScanButton compact onScan={(code) => void handleScan(code)} />
            <span className="hidden text-ink-faint text-xs @4xl:block">Quick add items by barcode</span>
          </>
        )}
        {lookupOpen && (
          <BarcodeLookup className="w-full" onBarcodeSelected={(row, code) => void addScanned(row, code)} />
        )}
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto">
        {instead || (
          <ProductRows
            rows={rows}
            held={cartQuantities}
            marked={restedSearch && !isServed ? markedIndex : null}
            onAdd={browseOnly ? undefined : (row) => void addServing(row)}
            onUpdateQuantity={
              onUpdateQuantity &&
              ((variantId, quantity) => {
                onUpdateQuantity(variantId, quantity)
                serve()
              })
            }
            empty={
              <EmptyState
                icon={<PackageSearch />}
                title={restedSearch ? 'No products match your search' : 'No products yet'}
                description={
                  restedSearch
                    ? 'Try fewer words, the SKU or the barcode.'
                    : 'Add products in Inventory to sell them here.'
                }
                action={!restedSearch && <FirstProductLink />}
              />
            }
          />
        )}
      </div>
      <div className="border-line-soft border-t px-3 empty:hidden">
        <PaginationFooter
          currentPage={page}
          totalItems={foundProducts.length}
          itemsPerPage={PAGE_SIZE}
          onPageChange={(page) => setMarks({ ...marks, page })}
          label="products"
        />
      </div>
      {choiceDialog}
    </section>
  )
}
