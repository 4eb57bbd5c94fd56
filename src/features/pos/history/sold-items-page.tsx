/*
 * Shows what a store sold in a chosen period, with totals, a searchable and sortable list, and
 * exports to CSV and Excel. The period is part of the query key, so changing it loads new rows,
 * while search and sort only rework the rows already loaded. The result, items, feeds the figures,
 * the list and as a rule the exports, so all of them follow the search. While another period
 * loads, the rows of the previous one stay on screen and are marked as placeholder data, which the
 * exports must not take.
 */
import { keepPreviousData } from '@tanstack/react-query'
import { Download, FileSpreadsheet, PackageSearch } from 'lucide-react'
import { useMemo } from 'react'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { useListState } from '@/shared/lists/use-list-state'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { EmptyState } from '@/ui/empty-state'
import { FailedState } from '@/ui/failed-state'
import { Notice } from '@/ui/notice'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { PaginationFooter } from '@/ui/pagination-footer'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { Toolbar } from '@/ui/toolbar'
import { BackToSales } from './back-to-sales'
import { csvOf, downloadCsv, downloadWorkbook, sheetOf } from './export-files'
import { NoSalesYet } from './no-sales-yet'
import { Outdated } from './outdated'
import { type PeriodChoice, periodFileLabel } from './period'
import { PeriodFilter } from './period-filter'
import {
  CSV_COLUMNS,
  loadSoldItems,
  type SoldItemSummary,
  type SoldItemsSort,
  shownSoldItems,
  WORKBOOK_COLUMNS,
} from './sold-items'
import { useExport } from './use-export'
import { useIsUnsold } from './use-is-unsold'

/**
 * Limits only the rows on screen. The figures and the exports use all the items that match.
 */
const PAGE_SIZE = 25
/**
 * Kept outside the component because the toolbar compares the period by identity: an equal object
 * built on each render would count as a changed filter.
 */
const INITIAL_FILTERS: { period: PeriodChoice; search: string; sort: SoldItemsSort } = {
  period: { period: '30days', customStart: '', customEnd: '' },
  search: '',
  sort: 'quantity',
}

/**
 * Adds up one figure over the items given, and gives 0 for none. Quantities can be negative, so a
 * sum can be smaller than one of its parts: 3, 0, -1 and -2 give 0.
 */
const sumOf = (items: readonly SoldItemSummary[], figure: 'total_quantity_sold' | 'total_revenue') =>
  items.reduce((sum, item) => sum + item[figure], 0)

/** Items sold in a period, by product. */
export default function SoldItemsPage() {
  // Until isInitialized is true, a missing store only means that it is not known yet, so no error
  // is shown for it.
  const { hasStore, isInitialized } = useCurrentStore()
  const { formatPrice } = useCurrency()
  const list = useListState({ filters: INITIAL_FILTERS, pageSize: PAGE_SIZE })
  const { period, search, sort } = list.filters
  // With a staleTime of 0, rows from the cache count as outdated at once and are fetched again
  // when the page opens. If a new period fails to load, data is undefined; if only a refetch of
  // the same period fails, the rows loaded before remain beside the error.
  const { data, isLoading, isError, isFetching, isPlaceholderData, refetch } = useStoreQuery(
    ['sold-items', period],
    (storeId) => loadSoldItems(storeId, period),
    { staleTime: 0, placeholderData: keepPreviousData },
  )
  // Memoized so that turning a page does not filter and sort again. The fallback array is made
  // inside, as a new one among the dependencies would defeat that.
  const items = useMemo(() => shownSoldItems(data ?? [], search, sort), [data, search, sort])
  // Before the first answer data is undefined, so the comparison is false and loading is not taken
  // for an empty period.
  const isUnsold = useIsUnsold(data?.length === 0)
  const revenue = sumOf(items, 'total_revenue')
  // A missing store goes before a failed query, since trying again cannot help without a store.
  const error =
    isInitialized && !hasStore
      ? 'No store selected. Please select a store to continue.'
      : isError
        ? 'Failed to load sold items. Please try again.'
        : null

  /** After a failure nothing is known: that is not 0. */
  const figureOrDash = (figure: string) => (data ? figure : '—')

  /** A file is named after the period chosen, so it never takes rows that are still those of another, or missing. */
  const itemsToExport = async (storeId: string) =>
    data && !isPlaceholderData && !isError
      ? items
      : shownSoldItems(await loadSoldItems(storeId, period), search, sort)
  const fileName = `sold-items-${periodFileLabel(period)}`
  // The rows on screen are used if they belong to the chosen period and the query has not failed.
  // Otherwise they are loaded anew, with the same search and sort.
  const exportSoldItemsCsv = useExport(async (storeId) => {
    const rows = await itemsToExport(storeId)
    // Without rows the file gets an empty text, with no call to csvOf.
    downloadCsv(rows.length ? csvOf(rows, CSV_COLUMNS) : '', `${fileName}.csv`)
    return `${rows.length} sold items exported to CSV`
  })
  const exportSoldItemsWorkbook = useExport(async (storeId) => {
    const rows = await itemsToExport(storeId)
    // Unlike the CSV, this is awaited, so a failure while the workbook is made rejects the export
    // instead of reporting success. Without rows the workbook is still made from its one sheet.
    await downloadWorkbook([sheetOf('Sold Items', rows, WORKBOOK_COLUMNS)], `${fileName}.xlsx`)
    return `${rows.length} sold items exported to Excel`
  })

  // The name, the SKU and the revenue are hidden on mobile because the list gets them there as
  // primary, secondary and trailing. The others keep their columns, some with a label of their own
  // for mobile.
  const columns: DataListColumn<SoldItemSummary>[] = [
    {
      key: 'name',
      header: 'Product Name',
      cell: (item) => item.product_name,
      className: 'whitespace-normal font-medium text-ink',
      mobile: 'hidden',
    },
    {
      key: 'sku',
      header: 'SKU',
      // The category column is hidden on tablets, so the category is repeated here under the SKU
      // for that width.
      cell: (item) => (
        <>
          {item.product_sku}
          <p className={cn(ON_TABLETS, 'font-sans')}>{item.category_name}</p>
        </>
      ),
      className: 'font-mono text-ink-soft text-xs',
      mobile: 'hidden',
    },
    { key: 'category', header: 'Category', tablet: 'hidden', cell: (item) => item.category_name },
    {
      key: 'quantity',
      header: 'Qty Sold',
      mobileLabel: 'Qty sold',
      cell: (item) => item.total_quantity_sold.toLocaleString(),
      numeric: true,
    },
    {
      key: 'revenue',
      header: 'Revenue',
      cell: (item) => formatPrice(item.total_revenue),
      numeric: true,
      className: 'font-medium text-ink',
      mobile: 'hidden',
    },
    {
      key: 'price',
      header: 'Avg Price',
      mobileLabel: 'Avg price',
      // The average is not rounded before this point: 10 in revenue over 3 pieces arrives as
      // 3.333…, and only formatPrice decides what is shown.
      cell: (item) => formatPrice(item.average_price),
      numeric: true,
    },
    {
      key: 'times',
      header: 'Times Sold',
      mobileLabel: 'Times sold',
      cell: (item) => item.times_sold.toLocaleString(),
      numeric: true,
    },
  ]

  // Shared by both returns below, so the title and the way back stay the same with or without
  // sales.
  const header = (
    <PageHeader
      back={<BackToSales />}
      title="Sold Items Report"
      description="In-store sales at the prices charged, before discounts on the whole sale and before returns."
    />
  )
  // This return has to stay below all the hooks, because React needs the same hooks in the same
  // order on each render.
  if (isUnsold) {
    return (
      <div className="flex flex-col gap-4">
        {header}
        <NoSalesYet />
      </div>
    )
  }
  // An error with rows at hand is shown as a notice above them, while an error without rows takes
  // the place of the list. Trying again is offered only if there is a store. The average per
  // product is guarded against an empty list: 32 in revenue over 2 items gives 16, and no items
  // give 0. Rows without a product have an empty id, so their key falls back to the name, without
  // which they would all share one key.
  return (
    <div className="flex flex-col gap-4">
      {header}
      <Outdated when={isPlaceholderData}>
        <StatGrid>
          <StatCard
            loading={isLoading}
            label="Total Items Sold"
            value={figureOrDash(sumOf(items, 'total_quantity_sold').toLocaleString())}
          />
          <StatCard loading={isLoading} label="Total Revenue" value={figureOrDash(formatPrice(revenue))} />
          <StatCard
            loading={isLoading}
            label="Unique Products"
            value={figureOrDash(items.length.toLocaleString())}
          />
          <StatCard
            loading={isLoading}
            label="Avg Revenue/Product"
            value={figureOrDash(formatPrice(items.length ? revenue / items.length : 0, { decimals: 0 }))}
          />
        </StatGrid>
      </Outdated>
      <Toolbar
        filtered={period !== INITIAL_FILTERS.period || sort !== INITIAL_FILTERS.sort}
        end={
          <>
            <Button
              icon={<Download />}
              busy={exportSoldItemsCsv.isRunning}
              onClick={exportSoldItemsCsv.start}
            >
              CSV
            </Button>
            <Button
              icon={<FileSpreadsheet />}
              busy={exportSoldItemsWorkbook.isRunning}
              onClick={exportSoldItemsWorkbook.start}
            >
              Excel
            </Button>
          </>
        }
      >
        <SearchField
          label="Search sold items"
          placeholder="Search by product name, SKU, or category..."
          className="sm:w-72"
          value={search}
          onValueChange={(text) => list.setFilters({ search: text })}
        />
        <PeriodFilter value={period} onChange={(choice) => list.setFilters({ period: choice })} />
        <Select
          aria-label="Sort"
          className="sm:w-auto"
          value={sort}
          onValueChange={(value) => list.setFilters({ sort: value === 'revenue' ? 'revenue' : 'quantity' })}
          options={[
            { value: 'quantity', label: 'Sort by Quantity' },
            { value: 'revenue', label: 'Sort by Revenue' },
          ]}
        />
      </Toolbar>
      {error && data && <Notice tone="danger">{error}</Notice>}
      {error && !data ? (
        <FailedState
          title={error}
          onRetry={hasStore ? () => void refetch() : undefined}
          retrying={isFetching}
        />
      ) : (
        <Outdated when={isPlaceholderData}>
          {isLoading && (
            <p role="status" className="sr-only">
              Loading sold items...
            </p>
          )}
          <ResponsiveDataList
            label="Sold items"
            items={list.pageOf(items)}
            columns={columns}
            rowKey={(item) => item.product_id || item.product_name}
            primary={(item) => item.product_name}
            secondary={(item) => item.product_sku}
            trailing={(item) => formatPrice(item.total_revenue)}
            loading={isLoading}
            empty={
              <EmptyState icon={<PackageSearch />} title="No sold items found for the selected period." />
            }
          />
          <PaginationFooter label="items" {...list.pagination(items.length)} />
        </Outdated>
      )}
    </div>
  )
}
