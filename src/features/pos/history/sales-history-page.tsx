/*
 * Shows a store's sales in tabs: as lists, added up by user or with their marketing, next to a tab
 * for unclaimed payments. The tab and the filters feed one history hook, whose queries supply the
 * toolbar, the lists and the summaries. What a tab shows is decided in order: the payments, a
 * failed query, a store without sales, then the view itself. Opening a sale stores it in state,
 * and a dialog beside the tabs reads it from there.
 */
import { List, Receipt } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { saleNumber } from '@/services/sales/sale-number'
import { useListState } from '@/shared/lists/use-list-state'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { paymentMethodLabel } from '@/shared/receipts/receipt-rules'
import { Badge } from '@/ui/badge'
import { FailedState } from '@/ui/failed-state'
import { PageHeader } from '@/ui/page-header'
import type { DataListColumn } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { useDebouncedValue } from '@/ui/use-debounced-value'
import { BackToSales } from './back-to-sales'
import { type HistoryView, INITIAL_FILTER } from './history-filter'
import { HistoryToolbar } from './history-toolbar'
import { LoadFailure } from './load-failure'
import { MarketingSummaryPanel } from './marketing-summary-panel'
import { NoSalesYet } from './no-sales-yet'
import { Outdated } from './outdated'
import { RowAction } from './row-action'
import { MarketingDialog, SaleItemsDialog } from './sale-dialogs'
import { countMarketing, customerLabel, sellerOf } from './sale-figures'
import { SaleList } from './sale-list'
import { type ListedSale, PAGE_SIZE } from './sales-history-service'
import { UnclaimedPayments } from './unclaimed-payments'
import { useIsUnsold } from './use-is-unsold'
import { useReceiptDownload } from './use-receipt-download'
import { useSalesHistory } from './use-sales-history'
import { UserAnalyticsTab } from './user-analytics-tab'

/**
 * The values identify the tabs and, except for "payments", also pick an entry of the views record
 * below. A new history view therefore needs an entry in both places.
 */
const VIEWS = [
  { value: 'all', label: 'All Transactions', shortLabel: 'All' },
  { value: 'by-user', label: 'By User' },
  { value: 'analytics', label: 'User Analytics', shortLabel: 'Users' },
  { value: 'marketing', label: 'Marketing Analytics', shortLabel: 'Marketing' },
  { value: 'payments', label: 'Unclaimed Payments', shortLabel: 'Payments' },
] as const

/**
 * Kinds that were not applied render nothing. Two promotions and one campaign give "🎁 Promo (+2)"
 * and "🎯 Campaign (+1)".
 */
function MarketingBadges({ sale }: { sale: ListedSale }) {
  const counts = countMarketing(sale)
  const badges = [
    ['🎁 Promo', counts.promotions],
    ['🎯 Campaign', counts.campaigns],
    ['💳 Gift Card', counts.giftCards],
    ['⚙️ Auto', counts.automation],
  ] as const
  return (
    <span className="inline-flex flex-wrap justify-end gap-1 md:justify-start">
      {badges.map(([kind, count]) => count > 0 && <Badge key={kind}>{`${kind} (+${count})`}</Badge>)}
    </span>
  )
}

/**
 * sellerOf falls back to "System", so there is always a first letter for the circle. The circle is
 * hidden from screen readers because the full name follows it.
 */
function Seller({ sale }: { sale: ListedSale }) {
  const name = sellerOf(sale)
  return (
    <span className="inline-flex items-center gap-2 text-left">
      <span
        aria-hidden="true"
        className="grid size-7 shrink-0 place-items-center rounded-full bg-brand-50 font-medium text-brand-700 text-xs"
      >
        {name.charAt(0).toUpperCase()}
      </span>
      <span className="leading-tight">
        <span className="text-ink">{name}</span>
        {sale.user_store_role && (
          <span className="block text-ink-faint text-xs capitalize">{sale.user_store_role}</span>
        )}
      </span>
    </span>
  )
}

/** How a sale was paid, as the provider's own list names it. */
function Payment({ sale }: { sale: ListedSale }) {
  // Takes the first payment that names a picker. If several do, the others' pickers are not shown,
  // though each payment's reference is.
  const picker = sale.payments.find(({ picked_by }) => picked_by)?.picked_by
  return (
    <>
      {paymentMethodLabel(sale.payment_method ?? '')}
      {sale.payments.map(({ reference }) => (
        <span key={reference} className="wrap-anywhere block text-ink-faint text-xs">
          {reference}
        </span>
      ))}
      {picker && <span className="block text-warning-ink text-xs">{`Picked by ${picker}`}</span>}
    </>
  )
}

/** What the store's tills sold, sale by sale and added up. */
export default function SalesHistoryPage() {
  // Having no store counts as final only once isInitialized is true; otherwise the notice would
  // show while the store is still being determined.
  const { hasStore, isInitialized } = useCurrentStore()
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const [tab, setTab] = useTabParam(VIEWS)
  // Hooks must run on each render, so the history needs a valid view even on the payments tab,
  // which is none. "all" stands in there, and its results are not displayed.
  const view = tab === 'payments' ? 'all' : tab
  const list = useListState({ filters: INITIAL_FILTER, pageSize: PAGE_SIZE })
  const { filters: filter, page } = list
  // Holds the whole sale rather than its id, so an open dialog keeps its data when the list below
  // moves to another page or filter.
  const [itemsOf, setItemsOf] = useState<ListedSale | null>(null)
  const [marketingOf, setMarketingOf] = useState<ListedSale | null>(null)
  // The toolbar gets the filter's own search text and so follows the typing at once; the queries
  // get this delayed copy.
  const search = useDebouncedValue(filter.search)
  // search comes after the spread so that it replaces the undelayed text in the filter.
  const history = useSalesHistory({ ...filter, search }, view, page)
  // Analytics is judged by its list of people, the other views by the count of sales. Until the
  // data arrives the value is undefined, which is not equal to 0, so a loading view is not taken
  // for an empty one.
  const isUnsold = useIsUnsold(
    (view === 'analytics' ? history.people.data?.length : history.count.data) === 0,
  )
  const { downloading, downloadSaleReceipt } = useReceiptDownload()

  // Going to "all" also sets userId back to "all", so that a seller chosen in another view doesn't
  // go on narrowing this list. The other tabs pass no filter values of their own.
  const show = (next: (typeof VIEWS)[number]['value']) => {
    setTab(next)
    list.setFilters(next === 'all' ? { userId: 'all' } : {})
  }

  const dateTime = (sale: ListedSale) => formatStoreDateTime(sale.created_at, timeZone)
  const numberOf = (sale: ListedSale) => saleNumber(sale.id)
  const total = (sale: ListedSale) => formatPrice(sale.total)
  // Already shown in the card's header.
  const inHead = { mobile: 'hidden' } as const
  // Long numbers and names wrap rather than push the buttons out of view.
  const number = { className: 'whitespace-normal font-mono text-ink text-xs tracking-tighter', ...inHead }
  // Shared by two column sets. The marketing list spreads it and adds its own rules for when it is
  // hidden.
  const customer = {
    key: 'customer',
    header: 'Customer',
    cell: customerLabel,
    className: 'whitespace-normal text-ink-soft',
  }
  // Spread last into each total column, so its settings would win over any of the same name
  // written before it.
  const amount = { numeric: true, className: 'font-medium text-ink', ...inHead }
  const columns: DataListColumn<ListedSale>[] = [
    { key: 'number', header: 'Txn #', cell: numberOf, ...number },
    { key: 'date', header: 'Date & Time', cell: dateTime, ...inHead },
    customer,
    { key: 'total', header: 'Total', cell: total, ...amount },
    { key: 'change', header: 'Change', cell: (sale) => (sale.change ?? 0).toLocaleString(), numeric: true },
    {
      key: 'payment',
      header: 'Payment',
      cell: (sale) => <Payment sale={sale} />,
      className: 'whitespace-normal',
    },
  ]
  // Names the seller in place of the customer and omits change and payment.
  const byUserColumns: DataListColumn<ListedSale>[] = [
    { key: 'number', header: 'Txn #', cell: numberOf, ...number },
    { key: 'date', header: 'Date & Time', cell: dateTime, ...inHead },
    {
      key: 'seller',
      header: 'Processed By',
      mobileLabel: 'Processed by',
      cell: (sale) => <Seller sale={sale} />,
    },
    { key: 'total', header: 'Total', cell: total, ...amount },
  ]
  // The cards of this list carry the customer in their header instead of the date. Hence the date
  // stays visible on mobile here and the customer is hidden, the reverse of the other lists.
  // Customer and subtotal also give way at tablet width.
  const marketingColumns: DataListColumn<ListedSale>[] = [
    { key: 'number', header: 'Txn #', cell: numberOf, ...number },
    { key: 'date', header: 'Date & Time', mobileLabel: 'Date', cell: dateTime },
    { ...customer, ...inHead, tablet: 'hidden' },
    {
      key: 'subtotal',
      header: 'Subtotal',
      // A sale without a breakdown shows a subtotal of 0.
      cell: (sale) => formatPrice(sale.discount_breakdown?.subtotal ?? 0),
      numeric: true,
      tablet: 'hidden',
    },
    {
      key: 'marketing',
      header: 'Marketing Applied',
      mobileLabel: 'Marketing',
      cell: (sale) => <MarketingBadges sale={sale} />,
      className: 'whitespace-normal',
    },
    {
      key: 'discounts',
      header: 'Discounts',
      cell: (sale) => `-${formatPrice(sale.discount_breakdown?.total_discounts ?? 0)}`,
      numeric: true,
      className: 'text-success-ink',
    },
    { key: 'total', header: 'Final Total', cell: total, ...amount },
  ]

  // downloading holds the ids of sales, so each row shows its own progress and several can run at
  // once. RowAction uses the label as the tooltip unless a title is given; the explicit title
  // keeps the tooltip the same while the label changes to "Downloading...".
  const saleActions = (sale: ListedSale) => {
    const isDownloading = downloading.has(sale.id)
    return (
      <>
        <RowAction label="View Items" icon={<List />} onClick={() => setItemsOf(sale)} />
        <RowAction
          label={isDownloading ? 'Downloading...' : 'Receipt'}
          title="Download Receipt"
          icon={<Receipt />}
          busy={isDownloading}
          onClick={() => downloadSaleReceipt(sale)}
        />
      </>
    )
  }
  const paging = { history, pagination: list.pagination }
  // Typed as a Record so that the compiler demands an entry for each HistoryView. The elements are
  // all created on each render, but only the chosen one is mounted, so the others run no code of
  // their own.
  const views: Record<HistoryView, ReactNode> = {
    all: (
      <SaleList
        {...paging}
        columns={columns}
        primary={numberOf}
        secondary={dateTime}
        trailing={total}
        actions={saleActions}
        onRowClick={setItemsOf}
        emptyText="No transactions found."
      />
    ),
    'by-user': (
      <SaleList
        {...paging}
        columns={byUserColumns}
        primary={numberOf}
        secondary={dateTime}
        trailing={total}
        actions={saleActions}
        onRowClick={setItemsOf}
        emptyText="No transactions found."
      />
    ),
    analytics: (
      <Outdated when={history.people.isPlaceholderData}>
        <UserAnalyticsTab userStatsData={history.people.data ?? []} isLoading={history.people.isLoading} />
      </Outdated>
    ),
    marketing: (
      <>
        <Outdated when={history.marketing.isPlaceholderData}>
          <MarketingSummaryPanel summary={history.marketing.data} />
        </Outdated>
        <SaleList
          {...paging}
          columns={marketingColumns}
          primary={numberOf}
          secondary={customerLabel}
          trailing={total}
          actions={(sale) => (
            <RowAction label="View Details" icon={<List />} onClick={() => setMarketingOf(sale)} />
          )}
          emptyText="No transactions with marketing found."
        />
      </>
    ),
  }

  // The toolbar stays in place when a query fails, so the filter can still be changed, but is left
  // out for a store without sales. Failures are tested before emptiness, as a failed read says
  // nothing about whether there are sales. History failures don't affect the payments tab, which
  // is tested first. The dialogs stand outside the tabs, so replacing a tab's content doesn't
  // close them.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader back={<BackToSales />} title="Transaction History" />
      {isInitialized && !hasStore ? (
        <FailedState title="No store selected. Please select a store to continue." />
      ) : (
        <Tabs label="Views" items={VIEWS} value={tab} onValueChange={show}>
          {tab !== 'payments' && !isUnsold && (
            <HistoryToolbar
              filter={filter}
              view={view}
              sellers={history.sellers.data}
              onChange={list.setFilters}
            />
          )}
          <TabPanel value={tab} className="flex flex-col gap-4">
            {tab === 'payments' ? (
              <UnclaimedPayments />
            ) : history.failed.length > 0 ? (
              <LoadFailure reads={history.failed} />
            ) : isUnsold ? (
              <NoSalesYet />
            ) : (
              views[view]
            )}
          </TabPanel>
        </Tabs>
      )}
      {itemsOf && <SaleItemsDialog sale={itemsOf} onClose={() => setItemsOf(null)} />}
      {marketingOf && <MarketingDialog sale={marketingOf} onClose={() => setMarketingOf(null)} />}
    </div>
  )
}
