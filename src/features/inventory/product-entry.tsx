import { ListPlus, Pencil, Trash2 } from 'lucide-react'
import { IconButton, type IconButtonProps } from '@/ui/icon-button'
import { type CatalogueEntry, variantNameOf } from './catalogue'

/** A row's actions. A control is hidden when its callback is missing. */
export interface ProductActions {
  onEdit?: (entry: CatalogueEntry) => void
  onDelete?: (entry: CatalogueEntry) => void
  onAddVariants?: (entry: CatalogueEntry) => void
}

export interface ProductActionButtonsProps extends ProductActions {
  entry: CatalogueEntry
  addVariantsTitle?: string
  look?: Pick<IconButtonProps, 'variant' | 'size' | 'className'>
}

export function ProductActionButtons(props: ProductActionButtonsProps) {
  const { entry, onEdit, onDelete, onAddVariants, addVariantsTitle = 'Add variants', look } = props
  const { name } = entry.item
  return (
    <>
      {onEdit && (
        <IconButton
          size="sm"
          {...look}
          title="Edit product"
          label={`Edit ${name}`}
          icon={<Pencil />}
          onClick={() => onEdit(entry)}
        />
      )}
      {onAddVariants && !entry.hasVariants && (
        <IconButton
          size="sm"
          {...look}
          title={addVariantsTitle}
          label={`Add variants to ${name}`}
          icon={<ListPlus />}
          onClick={() => onAddVariants(entry)}
        />
      )}
      {onDelete && (
        <IconButton
          size="sm"
          {...look}
          title="Delete product"
          label={`Delete ${name}`}
          icon={<Trash2 />}
          onClick={() => onDelete(entry)}
        />
      )}
    </>
  )
}

/**
 * The variant's name wraps onto its own line instead of being truncated. On phones, which show no titles, the product's
 * does too: the buttons beside it change the stock at once.
 */
export function ProductName({ entry }: { entry: CatalogueEntry }) {
  const variant = variantNameOf(entry)
  return (
    <span className="flex flex-wrap gap-x-2">
      <span
        className="wrap-anywhere whitespace-normal font-medium text-ink sm:line-clamp-1"
        title={entry.item.name}
      >
        {entry.item.name}
      </span>{' '}
      {variant && (
        <span className="wrap-anywhere text-ink-soft sm:truncate" title={variant}>
          {variant}
        </span>
      )}
    </span>
  )
}
