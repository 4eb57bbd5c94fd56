/*
 * Shows the filters, notices, table and pages of the customer list, and the statistics that the
 * page places above the tabs. The state comes from the page through props and none is kept here.
 * Loaded rows are filtered in the browser, the matches decide between an empty state and the
 * table, and the current page is cut from them last. The deleted view has its own messages and
 * fewer filters.
 */
import { Plus, Users } from 'lucide-react'
import { useCurrency } from '@/foundation/money/use-currency'
import { RFM_SEGMENT_NAMES } from '@/services/customers/rfm-segments'
import { DeletedEmptyState, DeletedFilterSelect } from '@/shared/deleted/recently-deleted'
import { WhileDeleted } from '@/shared/deleted/while-deleted'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { PaginationFooter } from '@/ui/pagination-footer'
import { SearchField } from '@/ui/search-field'
import { Select } from '@/ui/select'
import { Toolbar } from '@/ui/toolbar'
import { StatCardsGrid } from '../stat-cards-grid'
import { filterCustomers } from './customer-rules'
import { CustomerTable } from './customer-table'
import type { CustomerActions } from './use-customer-actions'
import type { CustomerList } from './use-customer-list'

/**
 * The value all is what filterCustomers reads as no restriction. The others are compared with the
 * status of the row as they stand.
 */
const STATUSES = [
  { value: 'all', label: 'All Status' },
  { value: 'active', label: 'Active Only' },
  { value: 'inactive', label: 'Inactive Only' },
]
const SEGMENTS = [
  { value: 'all', label: 'All Segments' },
  ...RFM_SEGMENT_NAMES.map((name) => ({ value: name, label: name })),
]

/**
 * Without data the values stay undefined, not zero, so missing figures can't pass for an empty
 * store. The average is rounded to a whole number before it is formatted.
 */
export function CustomerListSummary({ statistics: { data, isLoading } }: Pick<CustomerList, 'statistics'>) {
  const { formatPrice } = useCurrency()
  return (
    <StatCardsGrid
      loading={isLoading}
      metrics={[
        { label: 'Total Customers', value: data?.totalCustomers },
        { label: 'Active Customers', value: data?.activeCustomers },
        { label: 'Total Sales', value: data && formatPrice(data.totalSales) },
        { label: 'Avg. Purchase Value', value: data && formatPrice(Math.round(data.averagePurchaseValue)) },
      ]}
    />
  )
}

export function CustomerListTab({
  customers,
  actions,
}: {
  customers: CustomerList
  actions: CustomerActions
}) {
  const { list, query, statistics, isDeletedView } = customers
  const { search, view, status, segment } = list.filters
  // Empty while loading as well as for a store without customers. Where that difference matters,
  // as in isNew, query.data is asked instead.
  const loadedCustomers = query.data ?? []
  /** No customers yet; deleted ones can still be looked for. */
  const isNew = query.data?.length === 0 && !list.isFiltered
  // All loaded rows are filtered before paging, so a search also finds customers on other pages,
  // and the footer counts the matches.
  const matches = filterCustomers(loadedCustomers, list.filters)
  const loadError = `Failed to load ${isDeletedView ? 'deleted customers' : 'data'}. Please try again.`
  // Try again repeats only the queries that failed. The notice needs loaded rows to stand above;
  // without them the failure is left to QueryState, which gets the same text.
  const failedQueries = [query, statistics].filter(({ isError }) => isError)
  // Kept apart because it has two places: alone in the toolbar of a store without customers, or
  // next to the search field.
  const viewFilter = <DeletedFilterSelect value={view} onChange={(view) => list.setFilters({ view })} />

  // The note on preliminary segments counts the loaded rows, not the matches: it shows for 1 to 9
  // and is gone at 10, however far a search narrows them. In the deleted view, loaded rows without
  // a match mean that the search left them out, hence the isFiltered there. The Clear filters
  // button likewise appears only if there is a filter to clear, and otherwise those who may add a
  // customer are offered that.
  return (
    <div ref={list.topRef} className="flex scroll-mt-4 flex-col gap-4">
      {query.data && failedQueries.length > 0 && (
        <Notice
          tone="danger"
          action={
            <Button size="sm" onClick={() => failedQueries.map((one) => one.refetch())}>
              Try again
            </Button>
          }
        >
          {loadError}
        </Notice>
      )}
      {loadedCustomers.length > 0 && loadedCustomers.length < 10 && (
        <Notice>
          <strong>Note:</strong> RFM segments shown are preliminary. For accurate segmentation, add more
          customers and encourage repeat purchases.
        </Notice>
      )}
      {isNew ? (
        actions.mayChange && (
          <WhileDeleted table="customers">
            <Toolbar end={viewFilter} />
          </WhileDeleted>
        )
      ) : (
        <Toolbar filtered={list.isNarrowed}>
          <SearchField
            label="Search customers"
            placeholder="Search customers..."
            value={search}
            onValueChange={(search) => list.setFilters({ search })}
          />
          {actions.mayChange && viewFilter}
          {!isDeletedView && (
            <>
              <Select
                aria-label="Status"
                className="w-auto"
                options={STATUSES}
                value={status}
                onValueChange={(status) => list.setFilters({ status })}
              />
              <Select
                aria-label="Segment"
                className="w-auto"
                options={SEGMENTS}
                value={segment}
                onValueChange={(segment) => list.setFilters({ segment })}
              />
            </>
          )}
        </Toolbar>
      )}
      <QueryState
        query={query}
        errorTitle={loadError}
        errorDescription=""
        isEmpty={matches.length === 0}
        empty={
          isDeletedView ? (
            <DeletedEmptyState noun="customers" isFiltered={loadedCustomers.length > 0} />
          ) : (
            <EmptyState
              icon={<Users />}
              title="No customers found"
              description={
                list.isFiltered
                  ? 'No customers found matching your search.'
                  : 'No customers found. Add your first customer!'
              }
              action={
                list.isFiltered ? (
                  <Button onClick={list.resetFilters}>Clear filters</Button>
                ) : (
                  actions.mayAdd && (
                    <Button variant="primary" icon={<Plus />} onClick={actions.add}>
                      Add your first customer
                    </Button>
                  )
                )
              }
            />
          )
        }
      >
        {() => (
          <div>
            <CustomerTable customers={list.pageOf(matches)} actions={actions} />
            <PaginationFooter label="customers" {...list.pagination(matches.length)} />
          </div>
        )}
      </QueryState>
    </div>
  )
}
