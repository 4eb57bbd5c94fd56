/*
 * Brings a buyer's wholesale purchasing together on one page: key figures, warnings about closed
 * suppliers, and tabs for sourcing, suppliers, orders and payables. One query, keyed by the store,
 * loads the suppliers, orders and payables; PageFrame receives it and passes the loaded data to
 * the render function, which shares it out among the tabs. The page itself keeps just the chosen
 * tab and whether the quick order dialog is open. Child components change the tab through
 * callbacks, such as a placed order leading to the order list.
 */
import { useQuery } from '@tanstack/react-query'
import { ClipboardCheck, Plus, Truck } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { balanceOf, isOpenInvoice } from '@/services/wholesale/invoice-rules'
import { paymentTermsLabel } from '@/services/wholesale/payment-terms'
import {
  type B2BPlacedPurchaseOrder,
  type B2BSupplierAccount,
  procurementQuery,
  supplierLabel,
} from '@/services/wholesale/procurement-service'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { AccountStatusBadge, B2bStatusBadge } from '@/shared/wholesale/b2b-status-badge'
import { OrderGoods } from '@/shared/wholesale/order-goods'
import { OrderNumber } from '@/shared/wholesale/order-number'
import { Figures, heightFor, PageFrame } from '@/shared/wholesale/page-frame'
import { useMoneyIn } from '@/shared/wholesale/use-money-in'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ClosedSuppliersNotice } from './closed-suppliers-notice'
import { PayableList } from './payable-list'
import { QuickOrderDialog } from './quick-order-dialog'
import { SourcingPanel } from './sourcing/sourcing-panel'

/**
 * The values tie three places together: the TabPanel values, the setTab calls and the tab
 * parameter. The const assertion keeps them as literal types, so a misspelt setTab value can be
 * caught by the type checker.
 */
const TABS = [
  { value: 'sourcing', label: 'Sourcing' },
  { value: 'suppliers', label: 'My Suppliers' },
  { value: 'orders', label: 'Purchase Orders' },
  { value: 'payables', label: 'Payables' },
] as const

export default function ProcurementPage() {
  // The store's id goes into the query, so each store has its own procurement data.
  const query = useQuery(procurementQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  const moneyIn = useMoneyIn()
  const [tab, setTab] = useTabParam(TABS)
  // The dialog is mounted only while this is true. Each opening therefore starts with an empty
  // form and a new order key, and closing throws both away.
  const [isOrdering, setIsOrdering] = useState(false)
  // This runs on every render, also before the data has arrived, hence the fallback to an empty
  // list.
  const open = query.data?.payables.filter(isOpenInvoice) ?? []
  // Suppliers bill in their own currencies, which don't add up.
  const owedAmounts = new Map<string, number>()
  // Keeps one running sum for each currency, starting from 0 at its first invoice. Open balances
  // of USD 100, EUR 50 and USD 20 give USD 120 and EUR 50, which the Outstanding card joins with a
  // plus sign. Each map entry is a pair of currency and sum, spread below as the two arguments of
  // moneyIn. With no open invoices the joined text is empty, so the card shows zero in the store's
  // own format.
  for (const payable of open)
    owedAmounts.set(payable.currency, (owedAmounts.get(payable.currency) ?? 0) + balanceOf(payable))
  // One element used in two places, the page header and the empty order list, so both open the
  // same dialog.
  const quickOrder = (
    <Button variant="primary" icon={<Plus />} onClick={() => setIsOrdering(true)}>
      Quick order
    </Button>
  )
  return (
    <PageFrame
      query={query}
      statCards={4}
      title="Procurement"
      description="Source stock, manage suppliers, and pay for wholesale orders."
      errorTitle="Failed to load procurement"
      action={quickOrder}
    >
      {({ suppliers, orders, payables }) => (
        <>
          <Figures
            cards={[
              { label: 'Suppliers', value: suppliers.length, detail: 'Wholesale accounts' },
              { label: 'Purchase Orders', value: orders.length, detail: 'Placed as buyer' },
              { label: 'Open Payables', value: open.length, detail: 'Awaiting settlement' },
              {
                label: 'Outstanding',
                value: [...owedAmounts].map((sum) => moneyIn(...sum)).join(' + ') || formatPrice(0),
                detail: 'Owed to suppliers',
              },
            ]}
          />
          <ClosedSuppliersNotice suppliers={suppliers} orders={orders} payables={payables} />
          <Tabs label="Procurement" items={TABS} value={tab} onValueChange={setTab}>
            <TabPanel value="sourcing">
              <SourcingPanel />
            </TabPanel>
            <TabPanel value="suppliers">
              <SupplierList suppliers={suppliers} onBrowse={() => setTab('sourcing')} />
            </TabPanel>
            <TabPanel value="orders">
              <PlacedOrderList orders={orders} quickOrder={quickOrder} />
            </TabPanel>
            <TabPanel value="payables">
              <PayableList payables={payables} />
            </TabPanel>
          </Tabs>
          {isOrdering && (
            <QuickOrderDialog
              suppliers={suppliers}
              onPlaced={() => setTab('orders')}
              onClose={() => setIsOrdering(false)}
            />
          )}
        </>
      )}
    </PageFrame>
  )
}

/**
 * The empty state sends the buyer to the sourcing tab through onBrowse, because this list has no
 * way to add a supplier itself.
 */
function SupplierList({ suppliers, onBrowse }: { suppliers: B2BSupplierAccount[]; onBrowse: () => void }) {
  const moneyIn = useMoneyIn()
  // Shared by the status column and the trailing slot. The column is hidden on mobile, as is the
  // name column, whose content is also given as primary.
  const statusOf = (row: B2BSupplierAccount) => <AccountStatusBadge isOnHold={row.on_hold} />
  return (
    <ResponsiveDataList
      label="Suppliers"
      items={suppliers}
      rowKey={(row) => row.buyer_account_id}
      primary={supplierLabel}
      trailing={statusOf}
      columns={[
        {
          key: 'name',
          header: 'Supplier',
          mobile: 'hidden',
          className: 'font-medium text-ink',
          cell: supplierLabel,
        },
        { key: 'terms', header: 'Terms', cell: (row) => paymentTermsLabel(row.payment_terms) },
        {
          key: 'limit',
          header: 'Credit limit',
          numeric: true,
          // Limit and credit used are both in the account's currency, so the two columns can be
          // compared directly within a row, but not always between rows.
          cell: (row) => moneyIn(row.currency, row.credit_limit),
        },
        {
          key: 'used',
          header: 'Credit used',
          numeric: true,
          cell: (row) => moneyIn(row.currency, row.credit_used),
        },
        { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
      ]}
      empty={
        <EmptyState
          icon={<Truck />}
          title="No supplier accounts yet"
          description="When a wholesale supplier sets you up as a buyer, they'll appear here with your credit terms."
          action={<Button onClick={onBrowse}>Browse suppliers</Button>}
        />
      }
    />
  )
}

/**
 * Shows the orders that this store has placed as a buyer. The quick order button comes from the
 * page, which owns the dialog's open state, and appears here only when the list is empty.
 */
function PlacedOrderList({
  orders,
  quickOrder,
}: {
  orders: B2BPlacedPurchaseOrder[]
  quickOrder: ReactNode
}) {
  const moneyIn = useMoneyIn()
  // created_at is shown as a day in the store's time zone, so that an order placed near midnight
  // gets the store's date and not that of the viewer's device.
  const zone = useStoreTimezone()
  // A pending approval takes precedence over the order's own status, which would otherwise hide
  // that the order is still held up.
  const statusOf = ({ awaits_approval, status }: B2BPlacedPurchaseOrder) => (
    <B2bStatusBadge status={awaits_approval ? 'awaiting_approval' : status} />
  )
  return (
    <ResponsiveDataList
      label="Purchase orders"
      items={orders}
      maxHeight={heightFor(orders)}
      rowKey={(row) => row.id}
      primary={OrderNumber}
      secondary={(row) => row.supplier_name}
      trailing={statusOf}
      columns={[
        {
          key: 'number',
          header: 'PO #',
          mobile: 'hidden',
          className: 'font-medium text-ink',
          cell: OrderNumber,
        },
        { key: 'supplier', header: 'Supplier', mobile: 'hidden', cell: (row) => row.supplier_name },
        { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
        {
          key: 'goods',
          header: 'Goods',
          className: 'min-w-40 whitespace-normal',
          // The shipped count is added only for partly fulfilled orders, where it differs from
          // line to line in a useful way. In other states that entry is false, and the filter
          // drops it, along with an empty SKU, before joining. A line with SKU A-1 and 3 units
          // shipped reads as the SKU, the unit price and "3 shipped".
          cell: ({ currency, status, line_items }) => (
            <OrderGoods
              lines={line_items}
              // Ordering the same again takes the supplier's SKU.
              detailOf={({ sku, unit_price, shipped }) =>
                [
                  sku,
                  `${moneyIn(currency, unit_price)} each`,
                  status === 'partially_fulfilled' && `${shipped.toLocaleString()} shipped`,
                ]
                  .filter(Boolean)
                  .join(', ')
              }
            />
          ),
        },
        { key: 'total', header: 'Total', numeric: true, cell: (row) => moneyIn(row.currency, row.total) },
        { key: 'terms', header: 'Terms', cell: (row) => paymentTermsLabel(row.payment_terms) },
        {
          key: 'tracking',
          header: 'Tracking',
          className: 'whitespace-normal text-ink-soft',
          // Only null or undefined becomes a dash.
          cell: (row) => row.tracking_numbers ?? '—',
        },
        { key: 'created', header: 'Created', cell: (row) => formatStoreDate(row.created_at, zone) },
      ]}
      empty={
        <EmptyState
          icon={<ClipboardCheck />}
          title="No purchase orders yet"
          description="Place a wholesale order from a supplier — use Quick order, or accept a sourcing quote."
          action={quickOrder}
        />
      }
    />
  )
}
