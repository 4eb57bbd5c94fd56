/*
 * Draws one variant as a table row on wide screens and as a wrapping block on narrow ones. The row
 * watches its own values in the form, while errors, selection and expansion come in as props from
 * its parent. Edits leave through the actions by key, reach the form and come back through the
 * watch, so the inputs hold no values of their own here. Stock is typed for quantity tracking and
 * counted for barcode tracking; the markup is worked out anew from price and cost at each render.
 */
import { ChevronDown, ChevronUp, Trash2, TriangleAlert } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import { useWatch } from 'react-hook-form'
import { isSoldForOther, ONE_ONLINE_PRICE } from '@/services/products/online-price'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Field } from '@/ui/field'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { NumberInput } from '@/ui/number-input'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { PRICE_DIGITS } from '../product-form'
import { useKnownUnitCount } from '../stock/use-units'
import type { RowActions } from './use-variant-rows'
import { type VariantRow, type VariantsForm, variantMarkup } from './variants-form'

/**
 * Borders and padding apply from the lg width on; below it, the table row is a flex container and
 * its gap does the spacing.
 */
const CELL = 'lg:border-line-soft lg:border-b lg:px-1.5 lg:py-2 lg:align-top'
/**
 * Two such cells fill a line: each gives up 0.25rem, half of the row's gap of 0.5rem. The order
 * puts them after the small controls, which come first on narrow screens though they are spread
 * over the row in the markup.
 */
const HALF = 'max-lg:order-2 max-lg:w-[calc(50%-0.25rem)]'
/** Aligns small controls with the inputs beside them. */
const SMALL = 'max-lg:order-1 lg:[&>*]:mt-1.5'

/**
 * Shared by price and cost, so that both read and round their figures alike.
 */
const PRICE = { size: 'sm', min: 0, digits: PRICE_DIGITS, placeholder: '0.00' } as const

interface CellProps {
  label: string
  /** In the table. */
  width: string
  /**
   * Given to the field around the input, which has to connect the two.
   */
  error?: string
  required?: boolean
  children: ReactNode
}

/** The label is visible only on narrow screens, where the table has no header. */
function Cell({ label, width, error, required, children }: CellProps) {
  // On wide screens the label is hidden from sight but stays readable for screen readers, which
  // would otherwise meet an unnamed input.
  return (
    <td className={cn(CELL, HALF, 'max-lg:self-start', width)}>
      <Field label={label} error={error} required={required} className="lg:[&>div:first-child]:sr-only">
        {children}
      </Field>
    </td>
  )
}

/**
 * Advice beside an input; unlike an error, it isn't passed to the field.
 */
const Warning = ({ children }: { children: ReactNode }) => (
  <p className="flex gap-1 text-warning-ink text-xs">
    <TriangleAlert aria-hidden="true" className="mt-0.5 size-3 shrink-0" />
    {children}
  </p>
)

function Markup({ row, keptShare }: { row: VariantRow; keptShare: number }) {
  // The tax is taken off before the comparison with the cost: a price of 12 with a kept share of
  // 0.75 counts as 9. An empty price or 0 is passed on as it is, since null times a share would
  // become 0.
  const markup = variantMarkup(row.price && row.price * keptShare, row.cost_price)
  return (
    <td className={cn(CELL, HALF, 'text-sm tabular-nums lg:pt-3.5 lg:text-right')}>
      <span className="text-ink-faint lg:hidden">{'Markup '}</span>
      {markup ? (
        <span className={markup.isPositive ? 'text-success-ink' : 'text-danger-ink'}>
          {`${markup.percent.toFixed(1)}%`}
        </span>
      ) : (
        '—'
      )}
    </td>
  )
}

function UnitStock({ row, storeId }: { row: VariantRow; storeId: string | null }) {
  // Called for unsaved rows too, as hooks must run in the same order at each render; its result is
  // then not used.
  const unitCount = useKnownUnitCount(storeId, row.id)
  // A saved variant shows its counted units, or the row's stock as long as the count isn't known,
  // so 7 in stock shows as 7 until then. An unsaved one has just the codes scanned in this form.
  return (
    <p
      title="Auto-calculated from scanned barcodes"
      className="flex h-8 items-center gap-1.5 text-sm tabular-nums"
    >
      {row.id ? (unitCount ?? row.stock ?? 0) : row.scannedBarcodes.length}
      <span className="text-ink-faint text-xs">auto</span>
    </p>
  )
}

/**
 * The component is memoized, so it skips a render only if each prop is identical to the last one.
 * Sets, callbacks and actions must therefore keep their identity between the parent's renders.
 */
export interface VariantTableRowProps {
  control: VariantsForm['control']
  /** The row's place in the field array. */
  at: number
  /** What is wrong with its fields; texts, so that an unchanged row doesn't re-render. */
  skuError?: string
  nameError?: string
  priceError?: string
  costError?: string
  stockError?: string
  /** Of a field that only its details show. */
  hiddenError?: string
  /** Of the product's saved sizes, if its online price is that of all. */
  pricesOfOthers?: ReadonlySet<unknown>
  storeId: string | null
  currencySymbol: string
  /** Of a price, without the tax in it. */
  keptShare: number
  isSelected: boolean
  isExpanded: boolean
  /**
   * The last row can't be removed, so its button is left out.
   */
  isOnly: boolean
  /**
   * The three callbacks take the key, so one function can serve all rows instead of a new one for
   * each.
   */
  onSelect: (key: string, isSelected: boolean) => void
  onExpand: (key: string) => void
  onRemove: (key: string) => void
  actions: RowActions
}

/**
 * Subscribes to its own values. Its cells are plain inputs: with a subscription each, as the form kit's fields have, five
 * hundred rows take almost twice as long to appear.
 */
export const VariantTableRow = memo(function VariantTableRow({
  control,
  at,
  skuError,
  nameError,
  priceError,
  costError,
  stockError,
  hiddenError,
  pricesOfOthers,
  storeId,
  currencySymbol,
  keptShare,
  isSelected,
  isExpanded,
  isOnly,
  onSelect,
  onExpand,
  onRemove,
  actions,
}: VariantTableRowProps) {
  // A copy, as the form edits its values in place, and `compute` compares the new ones with the last.
  const row = useWatch({ control, name: `variants.${at}`, compute: (values) => ({ ...values }) })
  // Stays with the variant when its position changes, which is why each edit is sent with it.
  const { key } = row
  // Names the controls for screen readers. Without a name and SKU, the row at position 0 is called
  // "variant 1".
  const name = row.name || row.sku || `variant ${at + 1}`
  // Just a typed 0 is warned about; an empty cost isn't, and an error on the cost takes the place
  // of the warning.
  const hasNoCost = row.cost_price === 0 && !costError
  // The radio buttons of all rows share one name and form a group. The scroll margins keep a
  // focused input clear of the edges when it is scrolled into view. The warning about the online
  // price is for variants not saved yet that have a price. Typing in the stock box sets hasCount
  // even if the number ends up the same, so that a confirmed count can be told from an untouched
  // one. An error in the hidden details colours the button that opens them and becomes its
  // tooltip.
  return (
    <tr
      className={cn(
        '[&_input]:scroll-mt-28 [&_input]:scroll-mb-24 max-lg:flex max-lg:flex-wrap max-lg:items-center max-lg:gap-2 max-lg:border-line-soft max-lg:border-t max-lg:py-3',
        isSelected && 'bg-brand-50/60',
      )}
    >
      <td className={cn(CELL, SMALL)}>
        <Checkbox
          aria-label={`Select ${name}`}
          checked={isSelected}
          onCheckedChange={(checked) => onSelect(key, checked)}
        />
      </td>
      <td className={cn(CELL, SMALL, 'sm:max-lg:w-1/2 lg:text-center')}>
        <label className="tap inline-flex h-6 items-center gap-2 text-sm" title="Set as default variant">
          <input
            type="radio"
            name="default-variant"
            aria-label={`Set ${name} as default variant`}
            checked={row.is_default}
            onChange={() => actions.makeDefault(key)}
            className="focus-ring size-4 appearance-none rounded-full border border-ink-faint bg-surface checked:border-5 checked:border-brand-600"
          />
          <span className="lg:hidden">Default</span>
        </label>
      </td>
      <Cell required label="SKU" width="lg:w-[18%]" error={skuError}>
        <Input
          size="sm"
          data-sku
          data-code
          value={row.sku}
          placeholder="SKU"
          autoComplete="off"
          onValueChange={(sku) => actions.change(key, { sku })}
        />
      </Cell>
      <Cell required label="Name" width="lg:w-[21%]" error={nameError}>
        <Input
          size="sm"
          value={row.name}
          placeholder="Name"
          data-no-code
          autoComplete="off"
          onValueChange={(text) => actions.change(key, { name: text })}
        />
      </Cell>
      <Cell required label="Price" width="lg:w-40 lg:min-w-34" error={priceError}>
        <NumberInput
          {...PRICE}
          leading={currencySymbol}
          value={row.price}
          onValueChange={(price) => actions.change(key, { price })}
        />
        {!row.id && row.price !== null && isSoldForOther(row.price, pricesOfOthers) && (
          <Warning>{`Would be sold online at the price of the others. ${ONE_ONLINE_PRICE}`}</Warning>
        )}
      </Cell>
      <Cell required label="Cost" width="lg:w-40 lg:min-w-34" error={costError}>
        <NumberInput
          {...PRICE}
          leading={currencySymbol}
          value={row.cost_price}
          onValueChange={(cost_price) => actions.change(key, { cost_price })}
          className={cn(hasNoCost && 'border-warning')}
        />
        {hasNoCost && <Warning>Zero cost</Warning>}
      </Cell>
      <Markup row={row} keptShare={keptShare} />
      <Cell label="Stock" width="lg:w-24 lg:min-w-18" error={stockError}>
        {row.tracking_mode === 'barcode' ? (
          <UnitStock row={row} storeId={storeId} />
        ) : (
          <NumberInput
            size="sm"
            min={0}
            placeholder="0"
            value={row.stock}
            // A change event is not fired for the number that was there.
            onInput={() => actions.change(key, { hasCount: true })}
            onValueChange={(stock) => actions.change(key, { stock })}
          />
        )}
      </Cell>
      <td
        className={cn(CELL, SMALL, 'max-lg:ml-auto')}
        title={row.is_active ? 'Active' : 'Inactive: sold at the till, but not online'}
      >
        <ToggleSwitch
          aria-label={`${name} is active`}
          checked={row.is_active}
          onCheckedChange={(is_active) => actions.change(key, { is_active })}
        />
      </td>
      <td className={cn(CELL, 'max-lg:order-1 lg:pr-0')}>
        <IconButton
          size="sm"
          label={`Details of ${name}`}
          title={hiddenError ?? 'Details (tracking, barcodes, media, attributes)'}
          aria-expanded={isExpanded}
          icon={isExpanded ? <ChevronUp /> : <ChevronDown />}
          onClick={() => onExpand(key)}
          className={cn(hiddenError && 'text-danger')}
        />
      </td>
      <td className={cn(CELL, 'max-lg:order-1 lg:pl-0')}>
        {!isOnly && (
          <IconButton
            size="sm"
            label={`Remove ${name}`}
            title="Remove variant"
            icon={<Trash2 />}
            onClick={() => onRemove(key)}
          />
        )}
      </td>
    </tr>
  )
})
