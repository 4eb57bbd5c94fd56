/*
 * Lists the stores with counters on top, filters, paging and a link to each merchant's page. The
 * filters live in `useListState`, which the paged query reads, so changing a filter changes what
 * is fetched. A status in the URL can preset the status filter, which lets other pages link to a
 * filtered list. The counters come from a query of their own and don't follow the filters.
 */
import { useQuery } from '@tanstack/react-query'
import { Ban, CalendarPlus, CircleCheck, Store } from 'lucide-react'
import { Link, useNavigate, useSearchParams } from 'react-router'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { FROM_LIST } from '@/shared/lists/back-to-list'
import { useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { VENDOR_TYPE_LABELS, VENDOR_TYPES } from '@/shared/options/vendor-types'
import { ChoiceSelect } from '@/shared/reports/choice-select'
import { EmptyState } from '@/ui/empty-state'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { SearchField } from '@/ui/search-field'
import { Toolbar } from '@/ui/toolbar'
import { PagedRows } from '../filters/paged-rows'
import { StoreTypeSourceFilters } from '../filters/store-type-source-filters'
import { CounterRow } from '../statistics/counter-row'
import { storeStatsQuery } from '../statistics/statistics-service'
import { MerchantStatusBadge, StoreSourceBadge, StoreTypeBadge } from './merchant-badges'
import { type Merchant, type MerchantListFilters, merchantsQuery } from './merchants-service'

/**
 * `as const` keeps the values as literals, so both the status found in the URL and the one picked
 * in the select fit the filter's type. Rejected stores have no entry here, although their badge
 * can appear in the list.
 */
const STATUSES = [
  { value: 'all', label: 'All statuses' },
  { value: 'active', label: 'Active' },
  { value: 'suspended', label: 'Suspended' },
  { value: 'pending_approval', label: 'Pending approval' },
] as const

/**
 * The empty value stands for no restriction and matches the fallback that the select uses when no
 * position is set.
 */
const POSITIONS = [
  { value: '', label: 'All positions' } as const,
  ...VENDOR_TYPES.map((value) => ({ value, label: VENDOR_TYPE_LABELS[value] })),
]

/**
 * Used by both the store link and the row click, so the two can't lead to different places.
 */
const pathOf = (store: Merchant) => `/super/merchants/${store.id}`
/**
 * Uses `||` so that an empty owner email also falls back to the store's own. The result can still
 * be empty, which the column shows as a dash and the mobile row leaves out.
 */
const emailOf = (store: Merchant) => store.owner_email || store.email

/**
 * A function because the creation date has to be formatted in the store time zone, which is known
 * only inside a component. Of the columns hidden on mobile, store, code, email and status return
 * there as the primary, secondary and trailing parts of the row, while the source is left out.
 */
const columnsIn = (zone: string): DataListColumn<Merchant>[] => [
  {
    key: 'store',
    header: 'Store',
    mobile: 'hidden',
    className: 'whitespace-normal',
    // A real link beside the row click, so the store can be reached by keyboard or opened in a new
    // tab. It passes `FROM_LIST` just as the row click does, so that both ways of opening a
    // merchant carry the same navigation data.
    cell: (store) => (
      <Link
        to={pathOf(store)}
        {...FROM_LIST}
        className="focus-ring rounded-sm font-medium text-ink hover:underline"
      >
        {store.store_name}
      </Link>
    ),
  },
  { key: 'code', header: 'Code', mobile: 'hidden', cell: (store) => store.store_code },
  { key: 'email', header: 'Owner email', mobile: 'hidden', cell: (store) => emailOf(store) || '—' },
  { key: 'type', header: 'Type', cell: (store) => <StoreTypeBadge store={store} /> },
  { key: 'country', header: 'Country', tablet: 'hidden', cell: (store) => store.country || '—' },
  {
    key: 'source',
    header: 'Source',
    mobile: 'hidden',
    tablet: 'hidden',
    cell: (store) => <StoreSourceBadge store={store} />,
  },
  {
    key: 'status',
    header: 'Status',
    mobile: 'hidden',
    cell: (store) => <MerchantStatusBadge store={store} />,
  },
  { key: 'created', header: 'Created', cell: (store) => formatStoreDate(store.created_at, zone) },
]

export default function MerchantsPage() {
  const navigate = useNavigate()
  // The hook runs during render and only its result is passed on, because `columnsIn` is a plain
  // function and may not call hooks itself.
  const columns = columnsIn(useStoreTimezone())
  const [parameters] = useSearchParams()
  // Accepts only a status from the list above: `?status=suspended` gives `suspended`, while a
  // missing or unknown value gives undefined, which the select shows as "All statuses". Text from
  // the URL thus doesn't reach the query unchecked.
  const linkedStatus = STATUSES.find(({ value }) => value === parameters.get('status'))?.value
  // The linked status is handed over as part of the initial filters. Later changes go through
  // `setFilters` and aren't written back to the URL by this component.
  const list = useListState<MerchantListFilters>({
    filters: { search: '', status: linkedStatus },
    pageSize: 25,
    isKept: true,
  })
  const { filters, setFilters } = list

  // The position select is shown only for wholesale stores. Choosing a store type therefore also
  // clears `vendorType`; otherwise a position picked under wholesale would go on narrowing the
  // list for retail, with no control on screen to remove it. A change that carries no store type
  // is passed on as it is and leaves the position alone.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader title="Merchants" description="Every store in this Deployment" />
      <CounterRow
        query={useQuery(storeStatsQuery)}
        counters={(stats) => [
          { title: 'Total stores', value: stats.total_stores, icon: Store },
          { title: 'Active', value: stats.active_stores, icon: CircleCheck, tone: 'success' },
          {
            title: 'Suspended',
            value: stats.suspended_stores,
            icon: Ban,
            tone: stats.suspended_stores ? 'warning' : 'default',
          },
          {
            title: 'Joined this month',
            value: stats.joined_this_month,
            icon: CalendarPlus,
            hint: 'Since the 1st',
          },
        ]}
      />
      <Toolbar>
        <SearchField
          label="Search merchants"
          placeholder="Search by name, code, or email"
          value={filters.search ?? ''}
          onValueChange={(search) => setFilters({ search })}
        />
        <StoreTypeSourceFilters
          filters={filters}
          onChange={(changes) => setFilters(changes.storeType ? { ...changes, vendorType: '' } : changes)}
        >
          {filters.storeType === 'wholesale' && (
            <ChoiceSelect
              label="Supply-chain position"
              options={POSITIONS}
              value={filters.vendorType ?? ''}
              onValueChange={(vendorType) => setFilters({ vendorType })}
            />
          )}
          <ChoiceSelect
            label="Status"
            options={STATUSES}
            value={filters.status ?? 'all'}
            onValueChange={(status) => setFilters({ status })}
          />
        </StoreTypeSourceFilters>
      </Toolbar>
      <PagedRows
        query={usePagedQuery(list, merchantsQuery)}
        list={list}
        label="merchants"
        empty={
          <EmptyState icon={<Store />} title="No merchants found" description="Try adjusting your filters." />
        }
      >
        {(stores) => (
          <ResponsiveDataList
            label="Merchants"
            items={stores}
            columns={columns}
            rowKey={(store) => store.id}
            primary={(store) => store.store_name}
            secondary={(store) => [store.store_code, emailOf(store)].filter(Boolean).join(' · ')}
            trailing={(store) => <MerchantStatusBadge store={store} />}
            onRowClick={(store) => navigate(pathOf(store), FROM_LIST)}
          />
        )}
      </PagedRows>
    </div>
  )
}
