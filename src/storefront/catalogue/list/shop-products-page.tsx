/*
 * Draws the marketplace page with its search field, sort menu, filters, products and page buttons.
 * They share one `list` from `useProductList`: a control calls `list.go`, the list's filters
 * change, and the product query follows them. Only the view mode and whether the filter dialog is
 * open are kept as state of the page itself. The same filter panel appears beside the products on
 * a wide screen and in a dialog on a narrow one.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronDown, LayoutGrid, List, PackageSearch, Search, SlidersHorizontal, X } from 'lucide-react'
import { useRef, useState } from 'react'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { Input } from '@/ui/input'
import { Menu, MenuCheckItem } from '@/ui/menu'
import { SkipLink } from '@/ui/skip-link'
import { useMediaQuery } from '@/ui/use-media-query'
import { ViewSwitch } from '@/ui/view-switch'
import { PAGE_TITLE, PAGE_WIDTH } from '../../frame/shop-styles'
import { useShopTitle } from '../../frame/use-shop-title'
import type { ViewMode } from '../product-card'
import { ProductGrid } from '../product-grid'
import { PRODUCTS_PER_PAGE, productsQuery } from '../product-service'
import { FilterPanel } from './filter-panel'
import { ShopPagination } from './shop-pagination'
import { useDraft } from './use-draft'
import { type ProductList, useProductList } from './use-product-list'

/**
 * The keys are the values of `sort` in the list, and the menu shows them in this order.
 */
const SORTS = new Map([
  ['popular', 'Most Popular'],
  ['newest', 'Newest First'],
  ['price_asc', 'Price: Low to High'],
  ['price_desc', 'Price: High to Low'],
  ['distance', 'Nearest First'],
])
/**
 * `as const` keeps the values as the literals `grid` and `list` instead of widening them to
 * string, so they can serve as a view mode.
 */
const VIEWS = [
  { value: 'grid', label: 'Grid view', icon: <LayoutGrid /> },
  { value: 'list', label: 'List view', icon: <List /> },
] as const

/**
 * The sort may come from an edited URL, so an unknown one is labelled as the popular order.
 * Sorting by distance is offered only while `list.isNear` holds.
 */
function SortMenu({ list }: { list: ProductList }) {
  return (
    <Menu
      trigger={
        <Button variant="ghost" className="-mr-3.5 ml-auto">
          Sort by: <span className="text-ink">{SORTS.get(list.sort) ?? SORTS.get('popular')}</span>
          <ChevronDown aria-hidden="true" />
        </Button>
      }
    >
      {[...SORTS]
        .filter(([sort]) => sort !== 'distance' || list.isNear)
        .map(([sort, label]) => (
          <MenuCheckItem key={sort} checked={sort === list.sort} onSelect={() => list.go({ sort })}>
            {label}
          </MenuCheckItem>
        ))}
    </Menu>
  )
}

/**
 * The field shows a draft that changes at once, while the list's own search text follows through
 * `go`. When that text changes from elsewhere, such as by Back, the draft takes it over.
 */
function ListSearch({ list }: { list: ProductList }) {
  const [text, setText] = useDraft(list.search)
  // Typing `tea` into an empty search passes false for `t`, then true for `te` and `tea`, which
  // replace the first entry. The clear button comes through here too, so that the draft and the
  // list are emptied together.
  function search(typed: string) {
    setText(typed)
    // One history entry for a search, not one for each letter.
    list.go({ search: typed }, list.search !== '')
  }
  return (
    <Input
      aria-label="Search for products"
      placeholder="Search for products..."
      className="min-w-0 flex-1 md:w-72 md:flex-none"
      value={text}
      onValueChange={search}
      leading={<Search />}
      trailing={
        text && (
          <IconButton
            label="Clear search"
            size="sm"
            className="-mr-2.5"
            icon={<X />}
            onClick={() => search('')}
          />
        )
      }
    />
  )
}

export default function ShopProductsPage() {
  const list = useProductList()
  const query = useQuery(productsQuery(list.filters))
  const [viewMode, setViewMode] = useState<ViewMode>('grid')
  // Matters only on a narrow screen. Widening the window hides the dialog but keeps this value, so
  // the dialog returns if the window shrinks again.
  const [showsFilters, setShowsFilters] = useState(false)
  // Where the skip link leads, past all the filters. The element has a `tabIndex` of -1 so that it
  // can take focus without becoming a tab stop.
  const products = useRef<HTMLDivElement>(null)
  // With several categories chosen, the first one names the page.
  useShopTitle(list.categories[0] ?? 'Marketplace')
  // Equals Tailwind's default `lg` width, at which the Filters button disappears and the grid
  // gains its second column. Change them together, or some widths would have no way to reach the
  // filters.
  const isWide = useMediaQuery('(min-width: 64rem)')
  // Undefined until the first answer, which is not the same as 0: the status line stays empty and
  // the dialog's button says just "Show Items", whereas a known 0 is shown as a count.
  const total = query.data?.total
  // Built once for both places, so the sidebar and the dialog can't come to differ. At most one of
  // them is mounted, as their conditions on `isWide` exclude each other.
  const filterPanel = (
    <FilterPanel
      list={list}
      isListLoading={query.isPending}
      onUpdatePrice={() => {
        // Closes the dialog so that the products can be seen; in the sidebar it changes nothing.
        setShowsFilters(false)
        // The prices reached the list while they were typed, so there is nothing to hand over
        // here. On page 1 the products are fetched again with the same filters, and `void` marks
        // the promise as not awaited.
        if (list.page > 1) list.go({})
        else void query.refetch()
      }}
    />
  )
  return (
    <div className={cn(PAGE_WIDTH, 'py-6 sm:py-10')}>
      <div className="flex flex-wrap items-center justify-between gap-4">
        <h1 className={PAGE_TITLE}>Marketplace</h1>
        <ViewSwitch
          label="View"
          views={VIEWS}
          value={viewMode}
          onValueChange={setViewMode}
          className="md:order-last"
        />
        <div className="flex w-full gap-2 md:ml-auto md:w-auto">
          <ListSearch list={list} />
          <Button
            icon={<SlidersHorizontal />}
            aria-haspopup="dialog"
            className="lg:hidden"
            onClick={() => setShowsFilters(true)}
          >
            Filters
          </Button>
        </div>
      </div>
      <div className="mt-3 mb-6 flex flex-wrap items-center gap-x-3 border-line border-b pb-2 text-ink-soft">
        <span role="status">{total !== undefined && formatCount(total, 'Item')}</span>
        {list.activeCount > 0 && (
          <>
            <span>· {formatCount(list.activeCount, 'Active Filter')}</span>
            <Button variant="ghost" size="sm" onClick={list.clearAll}>
              Clear All
            </Button>
          </>
        )}
        <SortMenu list={list} />
      </div>
      <div className="grid gap-10 lg:grid-cols-[16rem_1fr]">
        {isWide && (
          <aside aria-label="Filters">
            <SkipLink to={products} label="Skip to the products" />
            {filterPanel}
          </aside>
        )}
        {!isWide && showsFilters && (
          <Dialog
            title="Filters"
            onClose={() => setShowsFilters(false)}
            footer={
              <Button variant="primary" size="lg" className="w-full" onClick={() => setShowsFilters(false)}>
                Show {total === undefined ? 'Items' : formatCount(total, 'Item')}
              </Button>
            }
          >
            {filterPanel}
          </Dialog>
        )}
        <div ref={products} tabIndex={-1} className="min-w-0 scroll-mt-40 outline-none">
          <h2 className="sr-only">Products</h2>
          <ProductGrid
            query={query}
            products={query.data?.products}
            isPartial={query.data?.is_partial}
            viewMode={viewMode}
            placeholders={viewMode === 'grid' ? 12 : 6}
            className="lg:grid-cols-3"
            empty={
              <EmptyState
                icon={<PackageSearch />}
                title="No products found"
                description="We couldn't find any products matching your criteria. Try adjusting your filters."
                action={<Button onClick={list.clearAll}>Clear all filters</Button>}
              />
            }
          />
          <ShopPagination
            currentPage={list.page}
            totalItems={total ?? 0}
            itemsPerPage={PRODUCTS_PER_PAGE}
            onPageChange={(page, replace) => list.go({ page }, replace)}
          />
        </div>
      </div>
    </div>
  )
}
