/*
 * Shows a searchable catalogue in a dialog and hands the chosen products back to the caller.
 * Typing changes the search at once, but the query sees the text after a 300 ms pause. Clicks on
 * the rows and on the chips below them go through one toggle, which edits a local draft of the
 * selection. The draft reaches the caller through the confirm button, and closing any other way
 * drops it.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { CircleCheck, Package, Plus, ShoppingBag, X } from 'lucide-react'
import { useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { SearchField } from '@/ui/search-field'
import { Spinner } from '@/ui/spinner'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { type PickerProduct, pickerProductsQuery } from './catalogue-service'

interface ProductPickerModalProps {
  /**
   * Seeds the draft when the modal mounts. A later change to this prop doesn't reach a modal that
   * is already open.
   */
  selectedProducts?: PickerProduct[]
  /**
   * Also picks the wording: embedding a counted number of products, or selecting one.
   */
  multiple?: boolean
  /**
   * Gets the whole selection, earlier choices included, so the caller should replace its list with
   * it and not append.
   */
  onSelect: (products: PickerProduct[]) => void
  onClose: () => void
}

/** Lists variants, with stock and storefront link; what is chosen is their product. */
export function ProductPickerModal({
  selectedProducts = [],
  multiple = true,
  onSelect,
  onClose,
}: ProductPickerModalProps) {
  const { formatPrice } = useCurrency()
  const [search, setSearch] = useState('')
  // A draft of its own, so that Cancel can leave the caller's products as they were.
  const [selection, setSelection] = useState(selectedProducts)
  // Each store and search text is a query of its own. Keeping the previous result as placeholder
  // leaves the old rows on screen while the next search loads, where the loading state would
  // otherwise flash after each pause in typing.
  const query = useQuery({
    ...pickerProductsQuery(useStoreId(), useDebouncedValue(search, 300)),
    placeholderData: keepPreviousData,
  })
  // Compares product ids and not SKUs, so rows of one product light up together. With SKUs A and B
  // under one id, clicking A marks both rows, and clicking B then takes the product out again.
  const isSelected = ({ id }: PickerProduct) => selection.some((chosen) => chosen.id === id)
  const toggle = (product: PickerProduct) => {
    // A single choice replaces the one before it, so the selection can't grow past one product.
    if (!multiple) return setSelection([product])
    // Removes by id and appends at the end, so products keep the order in which they were picked.
    // It adds no id twice, which the chips rely on, as their React key is the id alone.
    setSelection(
      isSelected(product) ? selection.filter(({ id }) => id !== product.id) : [...selection, product],
    )
  }
  // Runs from a button that is disabled while the selection is empty, so onSelect gets at least
  // one product. The products are handed over before the dialog is told to close.
  const confirm = () => {
    onSelect(selection)
    onClose()
  }
  // The row key joins id and SKU because variants of one product share the id.
  return (
    <Dialog
      title={multiple ? 'Embed Products' : 'Select Product'}
      icon={<ShoppingBag aria-hidden="true" className="mt-1.5 size-5 text-ink-soft" />}
      onClose={onClose}
      className="h-[92dvh] sm:h-160"
      bodyClassName="flex flex-col gap-3"
      footer={
        <>
          <Button onClick={onClose}>Cancel</Button>
          <Button variant="primary" disabled={selection.length === 0} onClick={confirm}>
            {multiple ? `Embed ${formatCount(selection.length, 'Product')}` : 'Select Product'}
          </Button>
        </>
      }
    >
      <div>
        <SearchField
          label="Search products"
          placeholder="Search products by name or SKU..."
          className="sm:w-full"
          value={search}
          onValueChange={setSearch}
        />
      </div>
      <div className="min-h-0 flex-1 overflow-y-auto">
        <QueryState
          query={query}
          loading={<EmptyState icon={<Spinner />} title="Loading products..." />}
          errorTitle="Failed to load products"
          empty={
            <EmptyState
              icon={<Package />}
              title={search ? 'No products found matching your search' : 'No products available'}
            />
          }
        >
          {(products) =>
            products.map((product) => (
              <button
                key={`${product.id} ${product.sku}`}
                type="button"
                aria-pressed={isSelected(product)}
                onClick={() => toggle(product)}
                className="focus-ring-inside flex w-full items-center gap-3 rounded-lg p-2 text-left text-sm hover:bg-canvas aria-pressed:bg-brand-50"
              >
                <ProductPicture url={product.image_url} className="w-12" />
                <span className="grid flex-1 *:truncate">
                  <span className="font-medium">{product.product_name}</span>
                  <span className="whitespace-normal! text-ink-soft text-xs tabular-nums">
                    {product.sku && <span className="mr-2">{`SKU: ${product.sku}`}</span>}
                    {`${formatPrice(product.price)} • ${product.stock} in stock`}
                  </span>
                  <span className="font-mono text-ink-soft text-xs">{product.url}</span>
                </span>
                {isSelected(product) ? (
                  <CircleCheck className="size-5 shrink-0 fill-brand-600 text-white" />
                ) : (
                  <Plus className="size-5 shrink-0 text-ink-faint" />
                )}
              </button>
            ))
          }
        </QueryState>
      </div>
      {selection.length > 0 && (
        <div className="flex max-h-28 shrink-0 flex-wrap items-center gap-2 overflow-y-auto">
          <p className="w-full text-ink-soft text-sm">{`${formatCount(selection.length, 'product')} selected`}</p>
          {selection.map((product) => (
            <Button
              key={product.id}
              size="sm"
              className="max-w-full"
              aria-label={`Deselect ${product.product_name}`}
              onClick={() => toggle(product)}
            >
              <span className="truncate">{product.product_name}</span>
              {multiple && <X />}
            </Button>
          ))}
        </div>
      )}
    </Dialog>
  )
}
