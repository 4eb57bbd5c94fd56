import { ChevronRight } from 'lucide-react'
import { type Dispatch, memo, type Ref } from 'react'
import {
  ActiveToggle,
  ImageCell,
  NumberCell,
  OnlineToggle,
  StockCell,
} from '@/features/inventory/bulk/bulk-cells'
import {
  type BulkProductGroup,
  type BulkVariantRow,
  isSingle,
  problemWith,
} from '@/features/inventory/bulk/bulk-products'
import type { BulkAction } from '@/features/inventory/bulk/bulk-state'
import type { ImageTarget } from '@/features/inventory/bulk/use-row-images'
import { counted } from '@/features/inventory/counted'
import type { Condition } from '@/services/product-records'
import { cn } from '@/ui/cn'
import { Input } from '@/ui/input'
import { SearchableSelect, type SelectOption } from '@/ui/searchable-select'
import { Select } from '@/ui/select'
import { TableCell } from '@/ui/table'

const CONDITIONS: { value: Condition; label: string }[] = [
  { value: 'new', label: 'New' },
  { value: 'refurbished', label: 'Refurbished' },
  { value: 'used', label: 'Used' },
]
const NO_SUBCATEGORY: SelectOption[] = []

export interface BulkChoices {
  categories: readonly SelectOption[]
  /** By their category. */
  subcategories: ReadonlyMap<string, SelectOption[]>
  inactiveCategories: ReadonlySet<string>
}

interface LineProps {
  group: BulkProductGroup
  isChanged: boolean
  choices: BulkChoices
  uploadingKey: string | null
  dispatch: Dispatch<BulkAction>
  onPickImage: (target: ImageTarget) => void
  rowRef: Ref<HTMLTableRowElement>
  index: number
}

/** Who is meant stays in sight while the grid scrolls sideways; a phone is too narrow for that. */
export const PICTURE_COLUMN = 'md:sticky md:left-0 md:z-1 bg-inherit'
export const NAME_COLUMN = 'md:sticky md:left-[60px] md:z-1 bg-inherit'

const CELL = 'px-1 py-1.5 first:pl-3 last:pr-3'
const CHANGED = 'shadow-[inset_3px_0_0_rgb(var(--brand-600))]'
const labelOf = (options: readonly SelectOption[] | undefined, id: string | null) =>
  options?.find(({ value }) => value === id)?.label ?? '—'

export interface ProductGroupRowProps extends LineProps {
  /** Why the product can't be saved, or was not. */
  problem: string | null
  isExpanded: boolean
  onToggleExpand: (productId: string) => void
}

/** A product's line of the grid, with the fields of its variant where there is only one. */
export const ProductGroupRow = memo(function ProductGroupRow(props: ProductGroupRowProps) {
  const { group, isChanged, problem, isExpanded, choices, uploadingKey, rowRef, index } = props
  const { dispatch, onToggleExpand, onPickImage } = props
  const { product_id: productId, name, category_id, subcategory_id, variants } = group
  const count = variants.length
  const only = isSingle(group) ? variants[0] : undefined
  const change = (changes: Partial<BulkProductGroup>) =>
    dispatch({ type: 'change', productId, change: (now) => ({ ...now, ...changes }) })
  const subcategories = choices.subcategories.get(category_id ?? '') ?? NO_SUBCATEGORY

  return (
    <tr ref={rowRef} data-index={index} className={cn('align-top', isChanged ? 'bg-brand-50' : 'bg-surface')}>
      <TableCell className={cn(CELL, PICTURE_COLUMN, isChanged && CHANGED)}>
        <ImageCell
          url={group.primary_media_url}
          name={name}
          uploading={uploadingKey === `p:${productId}`}
          onClick={() => onPickImage({ productId })}
        />
      </TableCell>
      <TableCell className={cn(CELL, NAME_COLUMN)}>
        <span className="flex items-center">
          {!only && (
            <button
              type="button"
              title={isExpanded ? 'Collapse variants' : 'Expand variants'}
              aria-label={`Variants of ${name}`}
              aria-expanded={isExpanded}
              onClick={() => onToggleExpand(productId)}
              className="focus-ring grid size-6 shrink-0 place-items-center rounded-md text-ink-faint hover:text-ink"
            >
              <ChevronRight className={cn('size-4 transition-transform', isExpanded && 'rotate-90')} />
            </button>
          )}
          <Input
            size="sm"
            aria-label={`Name of ${name}`}
            aria-invalid={name.trim() === ''}
            placeholder="Product name"
            className="font-medium"
            value={name}
            onValueChange={(next) => change({ name: next })}
          />
        </span>
        <span className="flex flex-wrap gap-x-2 px-2.5 text-ink-faint text-xs">
          {!only && <span>{counted(count, 'variant')}</span>}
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
          choices.inactiveCategories.has(category_id ?? '')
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
      {only ? (
        <VariantCells productId={productId} variant={only} name={name} dispatch={dispatch} />
      ) : (
        <>
          <TableCell className={CELL}>
            <button
              type="button"
              title="SKUs are set per variant"
              onClick={() => onToggleExpand(productId)}
              className="focus-ring h-8 rounded-md px-2.5 text-brand-700 text-sm hover:underline"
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
          options={CONDITIONS}
          value={group.condition}
          onValueChange={(value) =>
            change({ condition: CONDITIONS.find((one) => one.value === value)?.value ?? 'new' })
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

export interface BulkVariantLineProps extends LineProps {
  variant: BulkVariantRow
}

/** The line of one of several variants, below its product's. */
export const BulkVariantLine = memo(function BulkVariantLine(props: BulkVariantLineProps) {
  const { group, variant, isChanged, choices, uploadingKey, dispatch, onPickImage, rowRef, index } = props
  const { product_id: productId, category_id } = group
  const name = `${group.name} ${variant.variant_name || variant.sku}`
  const inherited = [
    { key: 'brand', text: group.brand || '—' },
    { key: 'category', text: labelOf(choices.categories, category_id) },
    {
      key: 'subcategory',
      text: labelOf(choices.subcategories.get(category_id ?? ''), group.subcategory_id),
    },
  ]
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
        <Input
          size="sm"
          aria-label={`Variant name of ${name}`}
          placeholder={variant.is_default ? 'Default variant' : 'Variant name'}
          value={variant.variant_name}
          onValueChange={(variant_name) =>
            dispatch(changeVariant(productId, variant.variant_id, { variant_name }))
          }
        />
      </TableCell>
      {inherited.map(({ key, text }) => (
        <TableCell
          key={key}
          title="Inherited from the product"
          className={cn(CELL, 'truncate px-3.5 text-ink-faint')}
        >
          {text}
        </TableCell>
      ))}
      <VariantCells productId={productId} variant={variant} name={name} dispatch={dispatch} />
      <TableCell title="Set at the product level" className={cn(CELL, 'px-3.5 text-ink-faint')}>
        {CONDITIONS.find(({ value }) => value === group.condition)?.label}
      </TableCell>
      <TableCell className={cn(CELL, 'text-ink-faint text-xs')}>{variant.is_default && 'Default'}</TableCell>
    </tr>
  )
})

const changeVariant = (
  productId: string,
  variantId: string,
  changes: Partial<BulkVariantRow>,
): BulkAction => ({
  type: 'change',
  productId,
  change: (now) => ({
    ...now,
    variants: now.variants.map((one) => (one.variant_id === variantId ? { ...one, ...changes } : one)),
  }),
})

interface VariantCellsProps {
  productId: string
  variant: BulkVariantRow
  name: string
  dispatch: Dispatch<BulkAction>
}

function VariantCells({ productId, variant, name, dispatch }: VariantCellsProps) {
  const change = (changes: Partial<BulkVariantRow>) =>
    dispatch(changeVariant(productId, variant.variant_id, changes))
  return (
    <>
      <TableCell className={CELL}>
        <Input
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
        <StockCell label={`Stock of ${name}`} variant={variant} onChange={(stock) => change({ stock })} />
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
