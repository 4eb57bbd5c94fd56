/*
 * Draws the table row of one variant and the editable cells from SKU to low-stock level, which the
 * product's row also uses when the product has a single variant. Nothing is kept here: values come
 * in as props, and each edit is dispatched as a change to the product that holds the variant. The
 * reducer applies it and the new values come back as props. What belongs to the product, such as
 * brand, category and condition, is shown as plain text.
 */
import { type Dispatch, memo } from 'react'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import type { SelectOption } from '@/ui/searchable-select'
import { TableCell } from '@/ui/table'
import { ImageCell, NameCell, NumberCell, StockCell } from './bulk-cells'
import { CELL, CHANGED, CONDITION_VALUES, type LineProps, NAME_COLUMN, PICTURE_COLUMN } from './bulk-line'
import { type BulkVariantRow, problemWith } from './bulk-products'
import type { BulkAction } from './bulk-state'

/**
 * Gives a dash when there is no list, no id, or an id that the list doesn't have.
 */
const labelOf = (options: readonly SelectOption[] | undefined, id: string | null) =>
  options?.find(({ value }) => value === id)?.label ?? '—'

export interface BulkVariantLineProps extends LineProps {
  /**
   * Must be one of the group's own variants, since edits are matched by its id within that
   * product.
   */
  variant: BulkVariantRow
}

/** A variant's row, below its product's. */
export const BulkVariantLine = memo(function BulkVariantLine(props: BulkVariantLineProps) {
  const { group, variant, stockNow, isChanged, choices, uploadingKey, dispatch, onPickImage, rowRef, index } =
    props
  const { product_id: productId, category_id } = group
  // Names the row's controls for screen readers. The SKU stands in for a missing variant name,
  // which keeps unnamed variants apart: "Shirt M" or else "Shirt TEE-M".
  const name = `${group.name} ${variant.variant_name || variant.sku}`
  // Read from the product as it is now, so an unsaved edit to its brand or category shows here
  // too. The order has to match the columns of the product's row.
  const inheritedValues = [
    { key: 'brand', text: group.brand || '—' },
    { key: 'category', text: labelOf(choices.categories, category_id) },
    {
      key: 'subcategory',
      text: labelOf(choices.subcategories.get(category_id ?? ''), group.subcategory_id),
    },
  ]
  // The image cell compares `uploadingKey` with `v:` and the variant's id, the form in which
  // `useRowImages` builds it; both have to change together. Picking an image passes the variant's
  // id as well, or the picture would become the product's own.
  return (
    <tr ref={rowRef} data-index={index} className="bg-canvas">
      <TableCell className={cn(CELL, PICTURE_COLUMN, 'text-right', isChanged && CHANGED)}>
        <ImageCell
          small
          url={variant.image}
          name={name}
          uploading={uploadingKey === `v:${variant.variant_id}`}
          onClick={() => onPickImage({ productId, variantId: variant.variant_id })}
        />
      </TableCell>
      <TableCell className={cn(CELL, NAME_COLUMN, 'pl-7')}>
        <NameCell
          label={`Variant name of ${name}`}
          placeholder={variant.is_default ? 'Default variant' : 'Variant name'}
          value={variant.variant_name}
          onChange={(variant_name) =>
            dispatch(changeVariant(productId, variant.variant_id, { variant_name }))
          }
        />
      </TableCell>
      {inheritedValues.map(({ key, text }) => (
        <TableCell
          key={key}
          title="Inherited from the product"
          className={cn(CELL, 'truncate px-3.5 text-ink-faint')}
        >
          {text}
        </TableCell>
      ))}
      <VariantCells {...{ productId, variant, stockNow, name, dispatch }} />
      <TableCell title="Set at the product level" className={cn(CELL, 'px-3.5 text-ink-faint')}>
        {CONDITION_VALUES.find(({ value }) => value === group.condition)?.label}
      </TableCell>
      <TableCell className={cn(CELL, 'text-ink-faint text-xs')}>{variant.is_default && 'Default'}</TableCell>
    </tr>
  )
})

/**
 * Builds the action without dispatching it, so the name cell and the cells of `VariantCells` share
 * one way to edit a variant.
 */
const changeVariant = (
  productId: string,
  variantId: string,
  changes: Partial<BulkVariantRow>,
): BulkAction => ({
  type: 'change',
  productId,
  // Runs in the reducer on the product as it is then, not as it was drawn, so two quick edits
  // don't overwrite each other. With `{ price: '12' }` only that variant's price changes; the
  // other variants stay the same objects.
  change: (now) => ({
    ...now,
    variants: now.variants.map((one) => (one.variant_id === variantId ? { ...one, ...changes } : one)),
  }),
})

interface VariantCellsProps {
  productId: string
  variant: BulkVariantRow
  stockNow: number | undefined
  /**
   * Goes into the labels only: the product's name for a single variant, or the product's and
   * variant's names together.
   */
  name: string
  dispatch: Dispatch<BulkAction>
}

/** From the SKU to the low-stock level. */
export function VariantCells({ productId, variant, stockNow, name, dispatch }: VariantCellsProps) {
  // Takes just the fields that differ; the rest of the variant is filled in by the reducer.
  const change = (changes: Partial<BulkVariantRow>) =>
    dispatch(changeVariant(productId, variant.variant_id, changes))
  // These five cells need the same order as the placeholders that `ProductGroupRow` draws for a
  // product with several variants. A stock is dispatched together with its `counts`, because a
  // save tells by `counts`, not by the text, whether somebody has counted. The SKU is marked
  // invalid by its current text alone, so a blank one that was already stored is marked too, even
  // though it doesn't hold up other changes.
  return (
    <>
      <TableCell className={CELL}>
        <Input
          data-code
          size="sm"
          aria-label={`SKU of ${name}`}
          aria-invalid={problemWith('sku', variant.sku) !== null}
          placeholder="SKU"
          value={variant.sku}
          onValueChange={(sku) => change({ sku })}
        />
      </TableCell>
      <TableCell className={CELL}>
        <NumberCell
          field="price"
          label={`Price of ${name}`}
          variant={variant}
          onChange={(price) => change({ price })}
        />
      </TableCell>
      <TableCell className={CELL}>
        <NumberCell
          field="cost_price"
          label={`Cost of ${name}`}
          variant={variant}
          onChange={(cost_price) => change({ cost_price })}
        />
      </TableCell>
      <TableCell className={CELL}>
        <StockCell
          label={`Stock of ${name}`}
          variant={variant}
          stockNow={stockNow}
          onChange={(stock, counts) => change({ stock, counts })}
        />
      </TableCell>
      <TableCell className={CELL}>
        <NumberCell
          field="threshold"
          label={`Low-stock level of ${name}`}
          variant={variant}
          onChange={(threshold) => change({ threshold })}
        />
      </TableCell>
    </>
  )
}
