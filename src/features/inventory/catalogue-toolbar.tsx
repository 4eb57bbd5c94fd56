/*
 * Draws the filters and view options above the product list and keeps no state of its own. The
 * current view comes in as `shown`, and every control reports its change through `onChange`, so
 * what is displayed follows what the owner passes back. With no products at all, the search and
 * the selects give way to a bar that holds just the filter for deleted products. Otherwise the
 * search stays in place, while the category, stock, variant and view controls appear only as long
 * as active products are listed.
 */
import { Layers, LayoutGrid, List } from 'lucide-react'
import type { ReactNode } from 'react'
import type { Category } from '@/services/taxonomy/category-service'
import { type DeletedFilter, DeletedFilterSelect } from '@/shared/deleted/recently-deleted'
import { WhileDeleted } from '@/shared/deleted/while-deleted'
import { Button } from '@/ui/button'
import { SearchField } from '@/ui/search-field'
import { SearchableSelect } from '@/ui/searchable-select'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { ViewSwitch } from '@/ui/view-switch'
import type { CatalogueFilter, StockFilter } from './catalogue'

/**
 * The stock select passes on a plain value, so its handler looks that value up here to get a
 * `StockFilter` and falls back to 'all' when nothing matches. In the catalogue's filter the
 * choices overlap: with 0 pieces at a level of 4, an item passes both 'low' and 'out'.
 */
export const STOCK_CHOICES: { value: StockFilter; label: string }[] = [
  { value: 'all', label: 'All Stock' },
  { value: 'in', label: 'In Stock' },
  { value: 'low', label: 'Low Stock' },
  { value: 'out', label: 'Out of Stock' },
]

const VIEWS = [
  { value: 'grid', label: 'Grid', icon: <LayoutGrid /> },
  { value: 'list', label: 'List', icon: <List /> },
] as const

export interface CatalogueView extends CatalogueFilter {
  /**
   * Choosing a view also resets `showVariants`, to true for the list and false for the grid. The
   * variants button then flips `showVariants` alone, so a grid of single variants is possible
   * until the view is chosen again.
   */
  view: 'grid' | 'list'
  /** Whether each variant has a line of its own. */
  showVariants: boolean
  records: DeletedFilter
}

export interface CatalogueToolbarProps {
  shown: CatalogueView
  /**
   * Gets just the keys that change, such as `{ search }`, so the receiver has to keep the rest.
   */
  onChange: (changes: Partial<CatalogueView>) => void
  categories: readonly Category[]
  /** Whether the filter offers deleted products. */
  withDeleted: boolean
  /** There are no products at all. */
  isEmpty: boolean
  /** Import and export. */
  end: ReactNode
}

/** The list's filters and view options. */
export function CatalogueToolbar({
  shown: shownView,
  onChange,
  categories,
  withDeleted,
  isEmpty,
  end,
}: CatalogueToolbarProps) {
  const isActive = shownView.records === 'active'
  // This is `false` without `withDeleted`, which React renders as nothing. Both returns below use
  // it.
  const deletedFilter = withDeleted && (
    <DeletedFilterSelect value={shownView.records} onChange={(records) => onChange({ records })} />
  )
  // Nothing to search yet, but perhaps something to restore.
  if (isEmpty)
    return (
      <WhileDeleted table="products">
        <Toolbar end={deletedFilter} />
      </WhileDeleted>
    )
  // A search alone doesn't mark the bar as filtered; a category, a stock choice or a look at
  // deleted products does.
  return (
    <Toolbar filtered={shownView.category !== 'all' || shownView.stock !== 'all' || !isActive}>
      <SearchField
        label="Search products"
        placeholder="Search by name or SKU..."
        className="min-w-40 flex-1 sm:w-auto sm:max-w-80"
        value={shownView.search}
        onValueChange={(search) => onChange({ search })}
      />
      {isActive && (
        <>
          <SearchableSelect
            aria-label="Category"
            className="max-sm:grow max-sm:basis-2/5 sm:w-44"
            placeholder="All Categories"
            searchPlaceholder="Search categories…"
            value={shownView.category}
            onChange={(category) => onChange({ category: category || 'all' })}
            options={[
              { value: 'all', label: 'All Categories' },
              ...categories.map(({ id, name }) => ({ value: id, label: name })),
            ]}
          />
          <Select
            aria-label="Stock"
            className="max-sm:grow max-sm:basis-2/5 sm:w-auto"
            value={shownView.stock}
            onValueChange={(value) =>
              onChange({ stock: STOCK_CHOICES.find((choice) => choice.value === value)?.value ?? 'all' })
            }
            options={STOCK_CHOICES}
          />
        </>
      )}
      {deletedFilter}
      <div className="flex flex-wrap items-center gap-2 sm:ml-auto">
        {isActive && (
          <>
            <Button
              icon={<Layers className="max-sm:hidden" />}
              title={shownView.showVariants ? 'Hide individual variants' : 'Show individual variants'}
              onClick={() => onChange({ showVariants: !shownView.showVariants })}
            >
              {shownView.showVariants ? (
                <span>
                  Group<span className="max-2xl:sr-only"> Variants</span>
                </span>
              ) : (
                'Variants'
              )}
            </Button>
            <ViewSwitch
              label="View"
              views={VIEWS}
              value={shownView.view}
              onValueChange={(view) => onChange({ view, showVariants: view === 'list' })}
            />
          </>
        )}
        {end}
      </div>
    </Toolbar>
  )
}
