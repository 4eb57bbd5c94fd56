/*
 * Draws a product's own row in the bulk grid, where its name, brand, category, condition and
 * visibility are edited. A product with a single variant gets that variant's cells in the same
 * row; otherwise placeholders fill those columns and a button unfolds the variants. The row holds
 * no state: each edit is dispatched with the product's id, the reducer works out whether the
 * product still differs from what is stored, and the result returns through props such as
 * `isChanged` and `problem`.
 */
import { ChevronRight } from 'lucide-react'
import { memo } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { SearchableSelect, type SelectOption } from '@/ui/searchable-select'
import { Select } from '@/ui/select'
import { TableCell } from '@/ui/table'
import { ActiveToggle, ImageCell, NameCell, OnlineToggle } from './bulk-cells'
import { CELL, CHANGED, CONDITION_VALUES, type LineProps, NAME_COLUMN, PICTURE_COLUMN } from './bulk-line'
import { type BulkProductGroup, isSingle } from './bulk-products'
import { VariantCells } from './bulk-variant-line'

/**
 * One shared array, so a product without subcategories hands the select the same list on each
 * render and not a new one.
 */
const NO_SUBCATEGORY: SelectOption[] = []

export interface ProductGroupRowProps extends LineProps {
  /** The validation or save error. */
  problem: string | null
  /** The merchant has chosen another category. */
  isMoved: boolean
  /**
   * Only turns the arrow and sets the button's label and state; this row doesn't draw the
   * variants' rows itself.
   */
  isExpanded: boolean
  /**
   * Takes the id so that one function can serve all rows. A separate closure for each row would be
   * a new prop on each render and defeat `memo`.
   */
  onToggleExpand: (productId: string) => void
}

/** A product's row in the grid, including the variant's fields if it has only one. */
export const ProductGroupRow = memo(function ProductGroupRow(props: ProductGroupRowProps) {
  const { group, stockNow, isChanged, problem, isMoved, isExpanded, choices, uploadingKey, rowRef, index } =
    props
  const { dispatch, onToggleExpand, onPickImage } = props
  // `name` is the text as it is being typed, so the labels built from it change with each key.
  const { product_id: productId, name, category_id, subcategory_id, variants } = group
  const count = variants.length
  // Decides the layout of the whole row. If it is set, the variant's cells are editable here and
  // there is nothing to unfold; if it is undefined, the arrow, the variant count and the
  // placeholders appear.
  const onlyVariant = isSingle(group) ? variants[0] : undefined
  // Merges the fields into the product as the reducer holds it at that moment, so an edit can't
  // bring back older values of other fields. The variants' cells don't use this: they dispatch
  // their own changes.
  const change = (changes: Partial<BulkProductGroup>) =>
    dispatch({ type: 'change', productId, change: (now) => ({ ...now, ...changes }) })
  // Follows the category chosen in the grid, saved or not. Without a category, or for one that has
  // no entry, the list is empty.
  const subcategories = choices.subcategories.get(category_id ?? '') ?? NO_SUBCATEGORY

  // A new category clears the subcategory, which belongs to the old one, but choosing the same
  // category again keeps it. An emptied select gives null. A condition that isn't in the list
  // falls back to 'new'. An error takes the place of the "Edited" mark, so the two are never shown
  // together. The warning about a disabled category needs both `isMoved` and an inactive category,
  // so a product that was already in one shows none. For several variants, the SKU button and the
  // four "per variant" cells fill the five columns of `VariantCells`.
  return (
    <tr
      ref={rowRef}
      data-index={index}
      // Faint text has too little contrast on the tinted background.
      className={cn(
        'align-top',
        isChanged ? 'bg-brand-50 [--mv-ink-faint:var(--mv-ink-soft)]' : 'bg-surface',
      )}
    >
      <TableCell className={cn(CELL, PICTURE_COLUMN, isChanged && CHANGED)}>
        <ImageCell
          url={group.primary_media_url}
          name={name}
          uploading={uploadingKey === `p:${productId}`}
          onClick={() => onPickImage({ productId })}
        />
      </TableCell>
      <TableCell className={cn(CELL, NAME_COLUMN)}>
        <span className="flex items-start">
          {!onlyVariant && (
            <button
              type="button"
              title={isExpanded ? 'Collapse variants' : 'Expand variants'}
              aria-label={`Variants of ${name}`}
              aria-expanded={isExpanded}
              onClick={() => onToggleExpand(productId)}
              className="focus-ring tap-around relative mt-1 grid size-6 shrink-0 place-items-center rounded-md text-ink-faint hover:text-ink"
            >
              <ChevronRight className={cn('size-4 transition-transform', isExpanded && 'rotate-90')} />
            </button>
          )}
          <NameCell
            label={`Name of ${name}`}
            isInvalid={name.trim() === ''}
            placeholder="Product name"
            className="font-medium"
            value={name}
            onChange={(next) => change({ name: next })}
          />
        </span>
        <span className="flex flex-wrap gap-x-2 px-2.5 text-ink-faint text-xs">
          {!onlyVariant && <span>{formatCount(count, 'variant')}</span>}
          {problem ? (
            <span role="alert" className="text-danger-ink">
              {problem}
            </span>
          ) : (
            isChanged && (
              <span className="inline-flex items-center gap-1 text-brand-700 before:size-1.5 before:rounded-full before:bg-brand-600">
                Edited
              </span>
            )
          )}
        </span>
      </TableCell>
      <TableCell className={CELL}>
        <Input
          data-no-code
          size="sm"
          aria-label={`Brand of ${name}`}
          placeholder="—"
          value={group.brand}
          onValueChange={(brand) => change({ brand })}
        />
      </TableCell>
      <TableCell
        className={CELL}
        title={
          isMoved && choices.inactiveCategories.has(category_id ?? '')
            ? 'This category is currently disabled — saving will re-enable it'
            : undefined
        }
      >
        <SearchableSelect
          size="sm"
          aria-label={`Category of ${name}`}
          placeholder="No category selected"
          searchPlaceholder="Search categories…"
          emptyText="No categories found"
          options={choices.categories}
          value={category_id}
          onChange={(next) =>
            change({
              category_id: next || null,
              subcategory_id: next === category_id ? subcategory_id : null,
            })
          }
        />
      </TableCell>
      <TableCell className={CELL} title={category_id ? undefined : 'Choose a category first'}>
        <SearchableSelect
          size="sm"
          aria-label={`Subcategory of ${name}`}
          placeholder={category_id ? 'None' : 'Select a category first'}
          searchPlaceholder="Search subcategories…"
          emptyText="No subcategories"
          disabled={!category_id}
          options={subcategories}
          value={subcategory_id}
          onChange={(next) => change({ subcategory_id: next || null })}
        />
      </TableCell>
      {onlyVariant ? (
        <VariantCells variant={onlyVariant} {...{ productId, stockNow, name, dispatch }} />
      ) : (
        <>
          <TableCell className={CELL}>
            <button
              type="button"
              title="SKUs are set per variant"
              onClick={() => onToggleExpand(productId)}
              className="focus-ring tap-height h-8 rounded-md px-2.5 text-brand-700 text-sm hover:underline"
            >
              {`${count} SKUs`}
            </button>
          </TableCell>
          {['price', 'cost', 'stock', 'threshold'].map((field) => (
            <TableCell
              key={field}
              title="Set per variant"
              className={cn(CELL, 'text-right text-ink-faint text-xs leading-8')}
            >
              per variant
            </TableCell>
          ))}
        </>
      )}
      <TableCell className={CELL}>
        <Select
          size="sm"
          aria-label={`Condition of ${name}`}
          options={CONDITION_VALUES}
          value={group.condition}
          onValueChange={(value) =>
            change({ condition: CONDITION_VALUES.find((one) => one.value === value)?.value ?? 'new' })
          }
        />
      </TableCell>
      <TableCell className={CELL}>
        <span className="flex flex-col gap-1">
          <ActiveToggle
            on={group.is_active}
            productName={name}
            onToggle={() => change({ is_active: !group.is_active })}
          />
          <OnlineToggle
            on={group.is_online_enabled}
            productName={name}
            onToggle={() => change({ is_online_enabled: !group.is_online_enabled })}
          />
        </span>
      </TableCell>
    </tr>
  )
})
