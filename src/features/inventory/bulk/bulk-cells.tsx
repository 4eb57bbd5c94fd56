/*
 * Draws the cells of the bulk editing grid: picture, name, prices and threshold, stock, and two
 * switches. The cells keep no edited values of their own; they show what they are given and report
 * input through callbacks, so the caller must pass the new value back. Numbers stay text while
 * they are edited and are checked on each render, where a problem marks the field and takes the
 * place of its hint. The stock cell also remembers what it showed at focus, to tell a restored
 * number from a count.
 */
import { ImageIcon, ImageUp } from 'lucide-react'
import { useRef } from 'react'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { parseMoney } from '@/ui/money-text'
import { Spinner } from '@/ui/spinner'
import { Textarea } from '@/ui/textarea'
import { useMarkedNumber } from '@/ui/use-marked-number'
import { type BulkVariantRow, problemWith } from './bulk-products'
import { STOCK_OF } from './use-current-stocks'

export interface ImageCellProps {
  url: string | null
  /** What the picture shows, for screen readers. */
  name: string
  uploading: boolean
  onClick: () => void
  small?: boolean
}

/**
 * The layer over the picture appears on hover and stays visible during an upload, when the button
 * is disabled. The image has an empty alt text because the button's label already names it.
 */
export function ImageCell({ url, name, uploading, onClick, small = false }: ImageCellProps) {
  return (
    <button
      type="button"
      title="Click to upload / replace image"
      aria-label={`Picture of ${name}`}
      disabled={uploading}
      onClick={onClick}
      className={cn(
        'focus-ring tap group/image relative grid place-items-center overflow-hidden rounded-md bg-ink/5 text-ink-faint [&_svg]:size-4',
        small ? 'size-8' : 'size-10',
      )}
    >
      {url ? <img src={url} alt="" loading="lazy" className="size-full object-cover" /> : <ImageIcon />}
      <span
        className={cn(
          'absolute inset-0 grid place-items-center bg-ink/50 text-white',
          !uploading && 'opacity-0 group-hover/image:opacity-100',
        )}
      >
        {uploading ? <Spinner /> : <ImageUp />}
      </span>
    </button>
  )
}

interface NameCellProps {
  label: string
  placeholder: string
  value: string
  isInvalid?: boolean
  onChange: (typed: string) => void
  className?: string
}

/** Shows the whole name in the narrow column: many products differ only at its end, by their size. */
export function NameCell({ label, isInvalid, onChange, className, ...rest }: NameCellProps) {
  return (
    <Textarea
      {...rest}
      rows={1}
      aria-label={label}
      aria-invalid={isInvalid}
      data-no-code
      // It leads to the next line of the grid. Pasted line breaks become spaces.
      onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      onValueChange={(typed) => onChange(typed.replace(/\s*\n\s*/g, ' '))}
      className={cn('resize-none px-2.5 py-[5px]', className)}
      style={{ minHeight: '2rem' }}
    />
  )
}

/**
 * No padding at the start: the columns are narrow, and a figure that is cut off reads as another one. Phones have larger
 * digits, which stand closer to leave room for eight.
 */
const FIGURE = 'pl-0 text-right tabular-nums pointer-coarse:pr-0.5 pointer-coarse:tracking-tighter'

interface NumberCellProps {
  field: 'price' | 'cost_price' | 'threshold'
  label: string
  variant: BulkVariantRow
  onChange: (typed: string) => void
}

const HINT = {
  price: undefined,
  cost_price: undefined,
  threshold: "Low-stock alert threshold — you're warned when stock drops to this level",
}

/**
 * The threshold asks phones for a numeric keypad, prices for a decimal one. A counted variant's
 * threshold can't be edited, like its stock.
 */
export function NumberCell({ field, label, variant, onChange }: NumberCellProps) {
  const isThreshold = field === 'threshold'
  return (
    <Input
      {...useMarkedNumber({})}
      size="sm"
      aria-label={label}
      aria-invalid={problemWith(field, variant[field]) !== null}
      title={problemWith(field, variant[field]) ?? HINT[field]}
      inputMode={isThreshold ? 'numeric' : 'decimal'}
      // A scanned code is no figure.
      data-scanner-input="true"
      placeholder="0"
      disabled={isThreshold && variant.isCounted}
      className={FIGURE}
      value={variant[field]}
      onValueChange={onChange}
    />
  )
}

export interface StockCellProps {
  variant: BulkVariantRow
  /** The newest stock, unless one was typed. */
  stockNow: number | undefined
  label: string
  /** `counts` is how often it was counted here. */
  onChange: (typed: string, counts: number) => void
}

export function StockCell({ variant, stockNow, label, onChange }: StockCellProps) {
  const { threshold, isCounted } = variant
  // A known newest stock wins; undefined means that the row's own text is shown.
  const stock = stockNow === undefined ? variant.stock : String(stockNow)
  // A threshold that can't be read gives 0, which switches the warning off.
  const level = parseMoney(threshold, 6) ?? 0
  // Equal counts as low: with a threshold of 5, a stock of 5 warns and 6 does not. An empty stock
  // is read as 0, while an unreadable one becomes Infinity and gives no warning.
  const isLow = !isCounted && level > 0 && (parseMoney(stock || '0', 6) ?? Infinity) <= level
  const hint = isCounted
    ? 'Stock is auto-calculated from scanned barcodes'
    : isLow
      ? `Low stock — at or below the ${threshold} threshold`
      : undefined
  // Holds the shown text and the row as they were at focus. It is a ref because no render depends
  // on it.
  const atFocus = useRef({ shown: stock, variant })
  const marked = useMarkedNumber({
    onFocus() {
      atFocus.current = { shown: stock, variant }
    },
    // A change event is not fired for the number that was there.
    onInput({ currentTarget: { value }, nativeEvent }) {
      // Put back after a scan, it wasn't counted.
      const { shown, variant: before } = atFocus.current
      // An untrusted event comes from a script, not the keyboard. If it brings back the text shown
      // at focus, the row gets its former stock and counts: digits scanned into a row at 2 counts
      // raise that number one by one, and this sets it to 2 again. The former stock is passed
      // rather than the shown text, which may have been the newest stock. Any other input adds one
      // count.
      if (!nativeEvent.isTrusted && value === shown) onChange(before.stock, before.counts)
      else onChange(value, variant.counts + 1)
    },
  })
  return (
    <span className="relative block">
      <Input
        {...marked}
        size="sm"
        aria-label={label}
        aria-invalid={problemWith('stock', stock) !== null}
        title={problemWith('stock', stock) ?? hint}
        inputMode="numeric"
        data-scanner-input="true"
        disabled={isCounted}
        {...{ [STOCK_OF]: variant.variant_id }}
        className={cn(FIGURE, isLow && 'bg-warning-surface! text-warning-ink')}
        value={stock}
      />
      {isLow && (
        <span className="-top-1.5 -left-1 pointer-events-none absolute rounded-sm bg-warning-line px-1 font-medium text-[0.625rem] text-warning-ink leading-3.5">
          Low
        </span>
      )}
    </span>
  )
}

interface PillProps {
  on: boolean
  label: string
  title: string
  /** What is switched, for screen readers. */
  name: string
  onToggle: () => void
}

/**
 * The accessible name stays the same in both states, which aria-checked tells apart; the visible
 * label changes with the state.
 */
function Pill({ on, label, title, name, onToggle }: PillProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={on}
      aria-label={name}
      title={title}
      onClick={onToggle}
      className={cn(
        'focus-ring tap-around relative inline-flex h-5 w-16 items-center gap-1.5 rounded-full px-2 font-medium text-xs before:size-1.5 before:shrink-0 before:rounded-full pointer-coarse:h-9',
        on
          ? 'bg-success-surface text-success-ink before:bg-success'
          : 'bg-ink/6 text-ink-soft before:bg-ink-faint',
      )}
    >
      {label}
    </button>
  )
}

export interface ToggleProps {
  on: boolean
  productName: string
  /**
   * Asks for the change. The switch shows the old state until the caller passes another value.
   */
  onToggle: () => void
}

export function ActiveToggle({ on, productName, onToggle }: ToggleProps) {
  return (
    <Pill
      on={on}
      label={on ? 'Active' : 'Inactive'}
      title="What is inactive is not sold online. The till still sells it."
      name={`${productName} is active`}
      onToggle={onToggle}
    />
  )
}

/**
 * Unlike that of the active switch, its title says what a click will do, so it depends on the
 * state.
 */
export function OnlineToggle({ on, productName, onToggle }: ToggleProps) {
  return (
    <Pill
      on={on}
      label={on ? 'Online' : 'Offline'}
      title={on ? 'Published online — click to unpublish' : 'Not online — click to publish'}
      name={`${productName} is online`}
      onToggle={onToggle}
    />
  )
}
