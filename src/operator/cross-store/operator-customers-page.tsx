/*
 * Shows the end customers of all stores in a paged, searchable table with summary counters above
 * it. The list state holds the filters and the page, and `usePagedQuery` combines it with
 * `customersQuery` to fetch the rows from the server. The store picker, the search box and the
 * type and source filters all write to that one state. The counters come from a separate query
 * that follows only the chosen store, so they can differ from the number of rows a search leaves.
 */
import { useQuery } from '@tanstack/react-query'
import { Mail, Repeat, UserPlus, Users } from 'lucide-react'
import type { Row } from '@/foundation/backend/records'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { EmptyState } from '@/ui/empty-state'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { PagedRows } from '../filters/paged-rows'
import { StoreFilterSelect } from '../filters/store-filter-select'
import { EVERY_STORE } from '../filters/store-scope'
import { StoreTypeSourceFilters } from '../filters/store-type-source-filters'
import { CounterRow } from '../statistics/counter-row'
import { customerStatsQuery } from '../statistics/statistics-service'
import { CROSS_STORE_PAGE_SIZE, customersQuery } from './cross-store-service'
import { storeLabel } from './store-label'

type Customer = Row<'operator_customers'>

/**
 * Used for the name column and for the `primary` slot of the list, so a nameless customer shows
 * the same dash in both.
 */
const nameOf = (customer: Customer) => customer.name || '—'

/** Breaks before the @, where the column is too narrow for the address. */
function emailOf({ email }: Customer) {
  const [name, host] = (email || '—').split('@')
  return (
    <>
      {name}
      <wbr />
      {host && `@${host}`}
    </>
  )
}

/**
 * A function of the time zone, because the zone comes from a hook and the two date columns need
 * it. Name and store are hidden on mobile, where the list receives them as `primary` and
 * `secondary`.
 */
const columnsIn = (zone: string): DataListColumn<Customer>[] => [
  {
    key: 'name',
    header: 'Name',
    mobile: 'hidden',
    className: 'whitespace-normal font-medium text-ink',
    cell: nameOf,
  },
  {
    key: 'store',
    header: 'Store',
    mobile: 'hidden',
    className: 'whitespace-normal text-ink-soft',
    cell: storeLabel,
  },
  {
    key: 'email',
    header: 'Email',
    className: 'whitespace-normal text-ink-soft',
    // The phone column is hidden on tablets, so the number is repeated here in a paragraph styled
    // with `ON_TABLETS`. It has no dash for a missing number, unlike the column.
    cell: (customer) => (
      <>
        {emailOf(customer)}
        <p className={ON_TABLETS}>{customer.phone}</p>
      </>
    ),
  },
  { key: 'phone', header: 'Phone', tablet: 'hidden', cell: (customer) => customer.phone || '—' },
  { key: 'orders', header: 'Orders', numeric: true, cell: (customer) => customer.total_purchases ?? 0 },
  { key: 'last', header: 'Last purchase', cell: (customer) => formatStoreDate(customer.last_purchase, zone) },
  { key: 'joined', header: 'Joined', cell: (customer) => formatStoreDate(customer.created_at, zone) },
]

export default function OperatorCustomersPage() {
  const columns = columnsIn(useStoreTimezone())
  // Starts from the unrestricted store scope and adds an empty search. The page size is the shared
  // constant, so this list is cut into pages of 25.
  const list = useListState({ filters: { ...EVERY_STORE, search: '' }, pageSize: CROSS_STORE_PAGE_SIZE })
  // The filter controls pass just the keys they change, as the store picker does with `storeId`.
  const { filters, setFilters } = list

  // With no store chosen, the counters are asked for `all`. The search, type and source filters
  // are not passed to them. The empty message looks at the search text alone: a type filter that
  // leaves no rows shows the general wording, not the one about the search.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Customers"
        description="End customers across every merchant"
        actions={
          <StoreFilterSelect value={filters.storeId} onChange={(storeId) => setFilters({ storeId })} />
        }
      />
      <CounterRow
        query={useQuery(customerStatsQuery(filters.storeId ?? 'all'))}
        counters={(stats) => [
          { title: 'Total customers', value: stats.total_customers, icon: Users },
          {
            title: 'New this month',
            value: stats.new_this_month,
            icon: UserPlus,
            hint: 'Joined since the 1st',
          },
          { title: 'With email', value: stats.with_email, icon: Mail, hint: 'Reachable via email' },
          {
            title: 'Repeat buyers',
            value: stats.repeat_buyers,
            icon: Repeat,
            tone: 'success',
            hint: '2+ purchases',
          },
        ]}
      />
      <ListToolbar list={list} label="Search customers" placeholder="Search by name, email, or phone">
        <StoreTypeSourceFilters filters={filters} onChange={setFilters} />
      </ListToolbar>
      <PagedRows
        query={usePagedQuery(list, customersQuery)}
        list={list}
        label="customers"
        empty={
          <EmptyState
            icon={<Users />}
            title="No customers found"
            description={
              filters.search
                ? 'No customers match your search.'
                : 'End customers across your merchants will appear here.'
            }
          />
        }
      >
        {(customers) => (
          <ResponsiveDataList
            label="Customers"
            items={customers}
            columns={columns}
            rowKey={(customer) => customer.id}
            primary={nameOf}
            secondary={storeLabel}
          />
        )}
      </PagedRows>
    </div>
  )
}
