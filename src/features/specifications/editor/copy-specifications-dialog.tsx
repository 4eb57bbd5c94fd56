/*
 * Lets the user pick another product as the source for copying specifications. The catalogue is
 * loaded once and then filtered and paged in the browser, with the category choices derived from
 * the same rows. Picking a row only hands it to `onSelect`; copying the values and closing the
 * dialog are left to the caller.
 */
import { useMemo } from 'react'
import type { InventoryItem } from '@/services/products/product-records'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { ProductPicture } from '@/shared/products/product-picture'
import { Badge } from '@/ui/badge'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { LoadingState } from '@/ui/loading-state'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ALL_CATEGORIES, filterCatalogue, pictureOf, useCatalogueRows } from '../catalogue'
import { CategoryFilter } from '../category-filter'

interface CopySpecificationsDialogProps {
  target: InventoryItem
  onSelect: (source: InventoryItem) => void
  onClose: () => void
}

/**
 * Collects the distinct categories that occur in the rows, sorted by name. The map removes
 * duplicates by id, and if one id comes with different names the last one read is kept. Rows
 * lacking an id or a name are skipped, as they could not form an option.
 */
function categoriesOf(rows: InventoryItem[]) {
  const names = new Map<string, string>()
  for (const row of rows)
    if (row.category_id && row.category_name) names.set(row.category_id, row.category_name)
  return [...names].map(([id, name]) => ({ id, name })).sort((a, b) => a.name.localeCompare(b.name))
}

export function CopySpecificationsDialog({ target, onSelect, onClose }: CopySpecificationsDialogProps) {
  const catalogue = useCatalogueRows()
  // Starts in the target's own category, where comparable products are likeliest, or with all
  // categories if it has none. The user can widen the choice at any time.
  const list = useListState({
    filters: { search: '', category: target.category_id ?? ALL_CATEGORIES },
    pageSize: 50,
  })
  // Built from the whole catalogue rather than from `matches`, so choosing one category does not
  // remove the others from the picker. The dependency is `catalogue.data` itself, because the `[]`
  // fallback is a new array on each render.
  const categories = useMemo(() => categoriesOf(catalogue.data ?? []), [catalogue.data])
  const { search, category } = list.filters
  // Compares variant ids, so only the target itself is left out; other variants of the same
  // product can still serve as a source. While the catalogue is loading this is simply an empty
  // list.
  const matches = filterCatalogue(catalogue.data ?? [], list.filters).filter(
    (row) => row.variant_id !== target.variant_id,
  )

  // The empty text depends on the search field alone: with text typed it blames the search,
  // otherwise it says there are no other products, even if a category is selected. Paging uses
  // `matches`, so the target is not counted.
  return (
    <Dialog
      title="Copy Specifications From Product"
      onClose={onClose}
      footer={
        <p className="mr-auto text-ink-faint text-xs">
          Select a product to copy its specifications. You can edit the copied values before saving.
        </p>
      }
    >
      <div ref={list.topRef} className="flex flex-col gap-3">
        <ListToolbar list={list} label="Search products" placeholder="Search products by name or SKU...">
          <CategoryFilter
            allLabel="All categories"
            categories={categories}
            value={category}
            onChange={(category) => list.setFilters({ category })}
          />
        </ListToolbar>
        <QueryState
          query={catalogue}
          loading={<LoadingState>Loading products...</LoadingState>}
          isEmpty={matches.length === 0}
          empty={
            <EmptyState
              title={search ? 'No products found matching your search' : 'No other products available'}
            />
          }
        >
          {() => (
            <>
              <ul>
                {list.pageOf(matches).map((row) => (
                  <li key={row.variant_id}>
                    <button
                      type="button"
                      onClick={() => onSelect(row)}
                      className="flex w-full items-center gap-3 rounded-lg p-2 text-left text-sm hover:bg-canvas"
                    >
                      <ProductPicture url={pictureOf(row)} />
                      <span className="min-w-0 flex-1">
                        <span className="wrap-anywhere block font-medium text-ink">{row.name}</span>
                        <span className="block truncate text-ink-faint text-xs">SKU: {row.sku}</span>
                      </span>
                      {row.category_name && <Badge>{row.category_name}</Badge>}
                    </button>
                  </li>
                ))}
              </ul>
              <PaginationFooter label="products" {...list.pagination(matches.length)} />
            </>
          )}
        </QueryState>
      </div>
    </Dialog>
  )
}
