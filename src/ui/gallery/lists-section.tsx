/*
 * Shows one set of made-up products as a paged table and as a single long one, under two tabs.
 * Both tables spread the same `list` object, so sort order, selection and row clicks are shared
 * and carry over from tab to tab. The selection also decides what stands above the tabs: the
 * search toolbar, or a bar for the selected rows once there are at least two.
 */
import { Pencil, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Section } from '@/ui/gallery/section'
import { IconButton } from '@/ui/icon-button'
import { pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList, type SortOrder } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { SelectionBar } from '@/ui/selection-bar'
import { TabPanel, Tabs } from '@/ui/tabs'
import { toast } from '@/ui/toast'
import { Toolbar } from '@/ui/toolbar'

/**
 * `price` is finished text with its dollar sign, while `stock` stays a number because the status
 * is worked out from it.
 */
interface Product {
  id: string
  name: string
  sku: string
  stock: number
  price: string
}

/**
 * All fields follow from the index, so the rows are the same on each load. Index 1 gives "Espresso
 * beans", "MV-00002", a stock of 7 and 37 / 100 + 1 = "$1.37". Names repeat every four rows, which
 * leaves `id` to tell rows apart. Stock runs from 0 to 39.
 */
const PRODUCTS: Product[] = Array.from({ length: 10_000 }, (_, index) => ({
  id: String(index),
  name: ['Green tea, loose', 'Espresso beans', 'Stoneware cup', 'Filter papers'][index % 4] ?? '',
  sku: `MV-${String(index + 1).padStart(5, '0')}`,
  stock: (index * 7) % 40,
  price: `$${(((index * 37) % 9000) / 100 + 1).toFixed(2)}`,
}))

/**
 * The columns hidden on mobile are those that `list` also passes as `primary`, `secondary` and
 * `trailing`. Whoever changes one of the two should look at the other.
 */
const COLUMNS: DataListColumn<Product>[] = [
  {
    key: 'name',
    header: 'Product',
    cell: (row) => row.name,
    className: 'font-medium text-ink',
    mobile: 'hidden',
    sortable: true,
  },
  {
    key: 'sku',
    header: 'SKU',
    cell: (row) => row.sku,
    className: 'font-mono text-ink-soft text-xs',
    mobile: 'hidden',
  },
  {
    key: 'status',
    header: 'Status',
    // Worked out from the stock: 4 is "Low", 5 is "Active". The limit stands twice, for the tone
    // and for the text, and both must change together.
    cell: (row) => (
      <StatusBadge tone={row.stock < 5 ? 'warning' : 'success'}>
        {row.stock < 5 ? 'Low' : 'Active'}
      </StatusBadge>
    ),
  },
  { key: 'stock', header: 'In stock', cell: (row) => row.stock, numeric: true, sortable: true },
  {
    key: 'price',
    header: 'Price',
    cell: (row) => row.price,
    numeric: true,
    className: 'text-ink',
    mobile: 'hidden',
  },
]

export function ListsSection() {
  const [tab, setTab] = useState<'paged' | 'long'>('paged')
  const [search, setSearch] = useState('')
  // Counts from 1. With 8 rows to a page, 95 products make 12 pages, the last with 7 rows.
  const [page, setPage] = useState(1)
  const [sort, setSort] = useState<SortOrder | null>(null)
  // Holds row ids, which are strings: a set would not find '1' if it held the number 1. One row is
  // selected at first, so the toolbar shows until a second is added. Clearing sets a new set
  // instead of emptying this one, because React renders again only for a new object.
  const [selected, setSelected] = useState<ReadonlySet<string | number>>(new Set(['1']))
  // What the two tables have in common; they differ in their items, the row actions and the height
  // limit.
  const list = {
    columns: COLUMNS,
    rowKey: (row: Product) => row.id,
    primary: (row: Product) => row.name,
    secondary: (row: Product) => row.sku,
    trailing: (row: Product) => row.price,
    onRowClick: (row: Product) => toast({ title: row.name }),
    sort,
    onSortChange: setSort,
    selected,
    onSelectedChange: setSelected,
    label: 'Products',
  }
  // The paged tab shows the first 95 products. That number stands in the slice, the tab's count
  // and the footer, and the page size of 8 in both `pageRows` and the footer; each has to agree
  // everywhere.
  return (
    <Section title="Lists">
      {selected.size > 1 ? (
        <SelectionBar count={selected.size} onClear={() => setSelected(new Set())}>
          <Button size="sm">Export</Button>
        </SelectionBar>
      ) : (
        <Toolbar end={<Button>Export</Button>}>
          <SearchField label="Search products" value={search} onValueChange={setSearch} />
          <Select
            aria-label="Status"
            className="w-36"
            value="all"
            onValueChange={() => undefined}
            options={[{ value: 'all', label: 'All products' }]}
          />
        </Toolbar>
      )}
      <Tabs
        label="Kind of list"
        items={[
          { value: 'paged', label: 'In pages', count: 95 },
          { value: 'long', label: 'Ten thousand rows', shortLabel: 'Long' },
        ]}
        value={tab}
        onValueChange={setTab}
      >
        <TabPanel value="paged">
          <ResponsiveDataList
            {...list}
            items={pageRows(PRODUCTS.slice(0, 95), page, 8)}
            actions={(row) => (
              <>
                <IconButton size="sm" label={`Edit ${row.name}`} icon={<Pencil />} />
                <IconButton size="sm" label={`Delete ${row.name}`} icon={<Trash2 />} />
              </>
            )}
          />
          <PaginationFooter
            currentPage={page}
            totalItems={95}
            itemsPerPage={8}
            onPageChange={setPage}
            label="products"
          />
        </TabPanel>
        <TabPanel value="long">
          <ResponsiveDataList {...list} items={PRODUCTS} maxHeight="24rem" />
        </TabPanel>
      </Tabs>
    </Section>
  )
}
