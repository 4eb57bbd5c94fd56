/*
 * Renders a product's variants as an editable table with a heading that selects all rows, a bar
 * for changing the selected ones together and a details row below the open variant. The row keys,
 * the open row and the actions come from the parent; only the ticked keys are state of this
 * component. A key's position in `keys` is also the index used for the form's errors and for
 * `renderDetails`, so both orders have to agree. Ticks, removals and expansions travel from a row
 * through callbacks that take its key, which stays valid when positions shift.
 */
import { Fragment, type ReactNode, useCallback, useState } from 'react'
import type { FieldErrors } from 'react-hook-form'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getTaxSettings, keptShare } from '@/services/settings/tax-settings-service'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { RequiredMark } from '@/ui/field'
import { moveBetweenLines } from '@/ui/move-between-lines'
import { TableHeading } from '@/ui/table'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useMediaQuery } from '@/ui/use-media-query'
import { variantNames } from './option-axes'
import type { RowActions } from './use-variant-rows'
import { VariantBulkBar } from './variant-bulk-bar'
import { VariantTableRow } from './variant-table-row'
import type { VariantRow, VariantsForm } from './variants-form'

type RowErrors = FieldErrors<VariantRow>

const HEADING = 'px-1.5 first:pl-1.5 last:pr-1.5'

/**
 * Reduces a row's error objects to plain strings for the row component. Threshold, image, typed
 * code and barcode have no column in this table, so they share one message, the first in the
 * listed order: if both threshold and barcode are wrong, the threshold's message is shown.
 */
const messagesOf = (errors: RowErrors | undefined) => ({
  skuError: errors?.sku?.message,
  nameError: errors?.name?.message,
  priceError: errors?.price?.message,
  costError: errors?.cost_price?.message,
  stockError: errors?.stock?.message,
  hiddenError: [errors?.threshold, errors?.image, errors?.typedCode, errors?.barcode].find(Boolean)?.message,
})

export interface VariantTableProps {
  form: VariantsForm
  /** The rows' keys, in their order. */
  keys: readonly string[]
  pricesOfOthers?: ReadonlySet<unknown>
  storeId: string | null
  actions: RowActions
  /** The row whose details are open. */
  expanded: string | null
  onExpand: (key: string) => void
  /**
   * Receives the row's position rather than its key, because the form addresses its fields by
   * index.
   */
  renderDetails: (at: number) => ReactNode
}

export function VariantTable({
  form,
  keys,
  pricesOfOthers,
  storeId,
  actions,
  expanded,
  onExpand,
  renderDetails,
}: VariantTableProps) {
  const { currencySymbol } = useCurrency()
  // Null stands for settings that are not there yet, so the rows are rendered without waiting for
  // them.
  const taxes = useStoreQuery(['tax-settings'], getTaxSettings).data ?? null
  const errors = form.formState.errors.variants
  // Decides only whether the checkbox in the heading has a visible label. The rest of the narrow
  // layout is done by the `max-lg` classes.
  const isNarrow = useMediaQuery('(width < 64rem)')
  // Removing a row does not take its key out of this set, so everything below reads the filtered
  // `selected`. With the keys a and c, and a and b chosen, one of two rows is selected and the
  // heading's box is indeterminate.
  const [chosenKeys, setChosenKeys] = useState<ReadonlySet<string>>(new Set())
  // Some of the selected rows may have been removed.
  const selected = new Set(keys.filter((key) => chosenKeys.has(key)))
  // Works on the latest set through the updater function, so it needs no dependencies and stays
  // the same function between renders.
  const select = useCallback(
    (key: string, isSelected: boolean) =>
      setChosenKeys((now) => {
        // A copy is needed because React skips the update when it gets the same set back.
        const next = new Set(now)
        if (isSelected) next.add(key)
        else next.delete(key)
        return next
      }),
    [],
  )
  const { confirm, dialog } = useConfirmDialog()
  const { getValues } = form
  const remove = useCallback(
    async (key: string) => {
      // Looks the row up at the moment of the click. Only a row with an id is found, so one that
      // has never been saved goes without a question.
      const stored = getValues('variants').find((row) => row.key === key && row.id)
      const isConfirmed =
        !stored ||
        (await confirm({
          title: `Remove ${variantNames([stored])}?`,
          message: 'Saving the product deletes this variant for good and writes off its stock.',
          confirmLabel: 'Remove',
          tone: 'danger',
          undo: 'Nothing is deleted before you save the product.',
        }))
      // Declining the dialog leaves the row and its selection as they were.
      if (isConfirmed) actions.remove(key)
    },
    [getValues, confirm, actions],
  )
  // On wide screens the bulk bar sticks at -0.5 and is 12 high, so it ends at 11.5, where the
  // heading sticks while rows are selected. Change these numbers together. The details cell spans
  // 11 columns: checkbox, default, four required fields, markup, stock, active and two for the
  // actions. An empty table needs its own check in the heading, as 0 selected of 0 rows would
  // otherwise tick the box.
  return (
    <div>
      {dialog}
      {selected.size > 0 && (
        <div className="bg-surface lg:sticky lg:-top-0.5 lg:z-20 lg:h-12">
          <VariantBulkBar
            form={form}
            selected={selected}
            onClear={() => setChosenKeys(new Set())}
            changeMany={actions.changeMany}
          />
        </div>
      )}
      <table
        onKeyDown={(event) => {
          // Gets the key press before Enter is cancelled below. Cancelling is limited to input
          // elements, so Enter still presses a focused button.
          moveBetweenLines(event)
          // Below the last price there may be empty stocks: only its button saves the product.
          if (event.key === 'Enter' && event.target instanceof HTMLInputElement) event.preventDefault()
        }}
        className="w-full border-collapse text-left text-sm max-lg:block [&>tbody]:max-lg:block"
      >
        <thead
          className={cn(
            'bg-surface max-lg:block lg:sticky lg:z-10 [&_th:not(:first-child)]:max-lg:hidden [&_tr]:max-lg:block',
            selected.size > 0 ? 'lg:top-11.5' : 'lg:-top-0.5',
          )}
        >
          <tr>
            <TableHeading className={cn(HEADING, 'max-lg:border-b-0 max-lg:first:pl-0')}>
              <Checkbox
                label={isNarrow ? 'Select all variants' : undefined}
                aria-label="Select all variants"
                checked={keys.length > 0 && selected.size === keys.length}
                indeterminate={selected.size > 0 && selected.size < keys.length}
                onCheckedChange={(all) => setChosenKeys(new Set(all ? keys : []))}
              />
            </TableHeading>
            <TableHeading className={HEADING} title="Default variant">
              Default
            </TableHeading>
            {['SKU', 'Name', 'Price', 'Cost'].map((name) => (
              <TableHeading key={name} className={HEADING}>
                {name}
                <RequiredMark />
              </TableHeading>
            ))}
            <TableHeading className={HEADING} numeric>
              Markup
            </TableHeading>
            <TableHeading className={HEADING}>Stock</TableHeading>
            <TableHeading className={HEADING}>Active</TableHeading>
            <TableHeading className={HEADING} colSpan={2}>
              <span className="sr-only">Actions</span>
            </TableHeading>
          </tr>
        </thead>
        <tbody>
          {keys.map((key, at) => (
            <Fragment key={key}>
              <VariantTableRow
                control={form.control}
                at={at}
                {...messagesOf(errors?.[at])}
                pricesOfOthers={pricesOfOthers}
                storeId={storeId}
                currencySymbol={currencySymbol}
                keptShare={keptShare(taxes)}
                isSelected={selected.has(key)}
                isExpanded={expanded === key}
                isOnly={keys.length === 1}
                onSelect={select}
                onExpand={onExpand}
                onRemove={remove}
                actions={actions}
              />
              {expanded === key && (
                <tr className="max-lg:block">
                  <td colSpan={11} className="border-line-soft border-b pb-4 max-lg:block">
                    {renderDetails(at)}
                  </td>
                </tr>
              )}
            </Fragment>
          ))}
        </tbody>
      </table>
    </div>
  )
}
