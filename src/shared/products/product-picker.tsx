/*
 * Shows a searchable, paged list of a store's products with a checkbox on each row, and reports
 * what is ticked to its parent. The selection lives in the parent's `value`, while search and page
 * come from `useListState`. Both feed the product query together with the ids that were picked on
 * opening, and `QueryState` shows the rows or a loading, error or empty view. A tick goes out
 * through `onPick` and `onValueChange`, and shows once the parent passes the new `value` back in.
 */
import { useId, useState } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { productSearchQuery } from '@/services/products/product-search'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { ProductPicture } from '@/shared/products/product-picture'
import { Checkbox } from '@/ui/checkbox'
import { EmptyState } from '@/ui/empty-state'
import { ListRowsSkeleton } from '@/ui/list-rows-skeleton'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'

export interface ProductPickerProps {
  /** Product ids, in the order in which they were picked. */
  value: string[]
  /**
   * Gets the whole new selection, not just the id that changed.
   */
  onValueChange?: (ids: string[]) => void
  /** Called when a product is ticked, for callers that need more than its id. */
  onPick?: (product: { id: string; price: number | null }) => void
  /** Only what the online store sells, at its online price. */
  onlineOnly?: boolean
  /** Shows each product's SKU and id, and searches SKUs too. */
  withCodes?: boolean
  /**
   * Replaces both default messages, also the one for a search without matches.
   */
  emptyText?: string
}

/** Picks products from a catalogue of any size: the server searches and pages. Fits in a `ControlField`. */
export function ProductPicker({
  value,
  onValueChange,
  onPick,
  onlineOnly = false,
  withCodes = false,
  emptyText,
}: ProductPickerProps) {
  const storeId = useStoreId()
  // Prefix for the checkbox ids: two pickers on one page may list the same product, and each label
  // must tick its own box.
  const id = useId()
  const { formatPrice } = useCurrency()
  // What was picked on opening comes first; later picks stay where they are, so that rows don't jump.
  const [first] = useState(value)
  const list = useListState({ filters: { search: '' }, pageSize: 25 })
  // The request takes `first`, not `value`, so a tick doesn't change what is asked of the server.
  const query = usePagedQuery(list, (request) =>
    productSearchQuery(storeId, request, { onlineOnly, first, bySku: withCodes }),
  )
  // With `onlineOnly` and no search this reads "No online products found for this store.";
  // otherwise the word drops out together with its space.
  const none = list.isFiltered
    ? 'No products match your search.'
    : `No ${onlineOnly ? 'online ' : ''}products found for this store.`

  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-3">
      <SearchField
        label="Search products"
        placeholder={withCodes ? 'Search products by name or SKU...' : 'Search products by name'}
        className="w-full"
        value={list.filters.search}
        onValueChange={(search) => list.setFilters({ search })}
        // Enter would submit the form around the picker.
        onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      />
      <QueryState
        query={query}
        loading={<ListRowsSkeleton />}
        errorTitle="Failed to load products"
        empty={<EmptyState title={emptyText ?? none} />}
      >
        {({ rows, total }) => (
          <>
            <p className="flex justify-between gap-2 text-ink-soft text-sm tabular-nums">
              <span>{`Showing ${rows.length} of ${total} products`}</span>
              <span>{`${value.length} selected`}</span>
            </p>
            <ul className="divide-y divide-line-soft rounded-xl border border-line">
              {rows.map((product) => (
                <li key={product.id} className="flex items-center gap-3 pl-3 text-sm hover:bg-canvas">
                  <Checkbox
                    id={`${id}-${product.id}`}
                    aria-label={product.name || 'Untitled product'}
                    checked={value.includes(product.id)}
                    onCheckedChange={(checked) => {
                      // Runs on ticking only, and before `onValueChange`, so a caller can note the
                      // price before the id joins the selection.
                      if (checked) onPick?.(product)
                      // Built from `value` and not from the rows in view, so picks on other pages
                      // or outside the search are kept. With ['a', 'b'], ticking c gives ['a',
                      // 'b', 'c'], and unticking a then gives ['b', 'c']. Adding at the end keeps
                      // the order of picking.
                      onValueChange?.(
                        checked ? [...value, product.id] : value.filter((one) => one !== product.id),
                      )
                    }}
                  />
                  <label
                    htmlFor={`${id}-${product.id}`}
                    className="flex min-w-0 flex-1 cursor-pointer items-center gap-3 py-2 pr-3"
                  >
                    <ProductPicture url={product.image} />
                    <span className="wrap-anywhere min-w-0 flex-1 font-medium">
                      {product.name || 'Untitled product'}
                      {withCodes && (
                        <span className="flex flex-col font-normal text-ink-faint text-xs">
                          <span>{`SKU: ${product.sku ?? 'N/A'}`}</span>
                          <span>{`ID: ${product.id}`}</span>
                        </span>
                      )}
                    </span>
                    {product.price !== null && (
                      <span className="text-ink-soft tabular-nums">{formatPrice(product.price)}</span>
                    )}
                  </label>
                </li>
              ))}
            </ul>
            <PaginationFooter label="products" {...list.pagination(total)} />
          </>
        )}
      </QueryState>
    </div>
  )
}
