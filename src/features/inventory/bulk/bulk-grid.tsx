/*
 * Renders the bulk-editing table and keeps two things to itself: the scrolling element and the set
 * of expanded products. Typed values and their stored counterparts come in through `state`, and
 * edits go out as actions through `dispatch`. Each render flattens the groups into a list of
 * lines, where an expanded product is followed by its variants, and hands that list to the
 * virtualiser. For each line it renders, it compares the row with its stored version to decide
 * whether it is marked as changed, which problem it shows and whether a fresh stock may appear in
 * it.
 */
import { type Dispatch, useCallback, useState } from 'react'
import { cn } from '@/ui/cn'
import { moveBetweenLines } from '@/ui/move-between-lines'
import { TableHeading } from '@/ui/table'
import { useScannerEnter } from '@/ui/use-scanner-enter'
import { VirtualRows } from '@/ui/virtual-rows'
import { type BulkChoices, NAME_COLUMN, PICTURE_COLUMN } from './bulk-line'
import { type BulkProductGroup, type BulkVariantRow, problemOf } from './bulk-products'
import type { BulkAction, BulkState } from './bulk-state'
import { BulkVariantLine } from './bulk-variant-line'
import { ProductGroupRow } from './product-group-row'
import { useCurrentStocks } from './use-current-stocks'
import { useRowImages } from './use-row-images'

/**
 * The table has a fixed layout, so the column without a width, Product, takes whatever the others
 * leave. The header also serves as the React key and must stay unique; the one empty header gets a
 * screen-reader label instead.
 */
const COLUMNS: { header: string; width?: number | string; numeric?: boolean; className?: string }[] = [
  { header: '', width: 60, className: PICTURE_COLUMN },
  { header: 'Product', className: NAME_COLUMN },
  { header: 'Brand', width: '8%' },
  { header: 'Category', width: '12%' },
  { header: 'Subcategory', width: '10%' },
  { header: 'SKU', width: 124 },
  { header: 'Price', width: 88, numeric: true },
  { header: 'Cost', width: 88, numeric: true },
  { header: 'Stock', width: 72, numeric: true },
  { header: 'Low Stock', width: 76, numeric: true },
  { header: 'Condition', width: 116 },
  { header: 'Status', width: 84 },
]

/**
 * Without a variant, the line is the product's own row; with one, it is a row beneath an expanded
 * product.
 */
interface Line {
  group: BulkProductGroup
  variant?: BulkVariantRow
}

export interface BulkGridProps {
  /** The products to show. */
  groups: readonly BulkProductGroup[]
  state: BulkState
  dispatch: Dispatch<BulkAction>
  storeId: string
  isSaving: boolean
  choices: BulkChoices
}

/** Every product as a row of fields; only the visible rows are rendered. */
export function BulkGrid({ groups, state, dispatch, storeId, isSaving, choices }: BulkGridProps) {
  // State instead of a ref: the element exists only after the first mount, and setting it renders
  // again, so that the virtual rows and the stock hook receive it.
  const [scroller, setScroller] = useState<HTMLElement | null>(null)
  const [expanded, setExpanded] = useState<ReadonlySet<string>>(new Set())
  const onScannerKey = useScannerEnter()
  const { uploadingKey, onPickImage, chooser } = useRowImages(storeId, dispatch)
  // The updater reads the current set itself, so the callback needs no dependencies and keeps its
  // identity between renders.
  const onToggleExpand = useCallback(
    (productId: string) =>
      setExpanded((now) => {
        const next = new Set(now)
        // `delete` returns false when the id was not in the set, and only then is it added. The
        // set is copied first because React ignores an update that returns the same object.
        if (!next.delete(productId)) next.add(productId)
        return next
      }),
    [],
  )
  useCurrentStocks(scroller, storeId, isSaving, dispatch)
  // A closed product gives one line. An expanded one with 3 variants gives 4, its own row first,
  // and that also raises the row count announced by the table.
  const lines = groups.flatMap((group): Line[] =>
    expanded.has(group.product_id)
      ? [{ group }, ...group.variants.map((variant) => ({ group, variant }))]
      : [{ group }],
  )

  return (
    <div
      ref={setScroller}
      className="min-w-0 overflow-auto rounded-xl border border-line bg-surface"
      style={{ maxHeight: 'max(24rem, calc(100dvh - 20rem))' }}
    >
      {chooser}
      <table
        aria-label="Products"
        aria-rowcount={lines.length + 1}
        onKeyDown={(event) => {
          onScannerKey(event)
          moveBetweenLines(event)
        }}
        className="w-full min-w-[1240px] table-fixed border-separate border-spacing-0 text-left text-sm [&_input]:text-ellipsis [&_:where(input,textarea,select,button[role=combobox])]:border-transparent [&_:where(input,textarea,select,button[role=combobox])]:bg-transparent"
      >
        <colgroup>
          {COLUMNS.map(({ header, width }) => (
            <col key={header} style={{ width }} />
          ))}
        </colgroup>
        <thead className="sticky top-0 z-10">
          <tr className="bg-surface">
            {COLUMNS.map(({ header, numeric, className }) => (
              <TableHeading key={header} numeric={numeric} className={cn('bg-inherit px-3.5', className)}>
                {header || <span className="sr-only">Picture</span>}
              </TableHeading>
            ))}
          </tr>
        </thead>
        <tbody>
          <VirtualRows
            items={lines}
            scroller={scroller}
            rowHeight={65}
            spacer={(gap) => (
              <tr>
                <td colSpan={COLUMNS.length} {...gap} />
              </tr>
            )}
          >
            {({ group, variant }, index, measure) => {
              const storedGroup = state.stored.get(group.product_id)
              // The product's own row stands for its first variant, which is the default one if
              // there is any. It stays undefined for a group without variants.
              const row = variant ?? group.variants[0]
              // A product with no stored copy is compared with itself, so it never counts as
              // typed.
              const before =
                storedGroup?.variants.find(({ variant_id }) => variant_id === row?.variant_id) ?? row
              // Compares how often the stock was typed and not its text: typing 8 over 8 is still
              // a count, and a newer stock must not be shown in its place.
              const isTyped = row?.counts !== before?.counts
              const cellProps = {
                ...{ group, choices, uploadingKey, dispatch, onPickImage, index },
                rowRef: measure.ref,
                isChanged: storedGroup !== undefined,
                stockNow: row && !isTyped ? state.stocks.get(row.variant_id) : undefined,
              }
              return variant ? (
                <BulkVariantLine key={variant.variant_id} variant={variant} {...cellProps} />
              ) : (
                <ProductGroupRow
                  key={group.product_id}
                  {...cellProps}
                  problem={
                    (storedGroup && problemOf({ now: group, stored: storedGroup })) ??
                    state.refusals.get(group.product_id) ??
                    null
                  }
                  isMoved={storedGroup !== undefined && storedGroup.category_id !== group.category_id}
                  isExpanded={expanded.has(group.product_id)}
                  onToggleExpand={onToggleExpand}
                />
              )
            }}
          </VirtualRows>
        </tbody>
      </table>
    </div>
  )
}
