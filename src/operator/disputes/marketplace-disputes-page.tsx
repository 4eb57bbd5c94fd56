/*
 * Lists disputes by status and opens one in a drawer for a decision. The selected tab is also the
 * query's argument, so changing tabs loads a separately cached list, capped by the query and not
 * paged. Clicking a row or its Review button stores that dispute, which mounts the drawer; closing
 * clears it. The cells adapt to narrower screens by folding hidden columns into the ones that
 * remain.
 */
import { useQuery } from '@tanstack/react-query'
import { Scale } from 'lucide-react'
import { useState } from 'react'
import { useDeploymentConfig } from '@/foundation/deployment/use-deployment-config'
import { formatStoreDate } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { Notice } from '@/ui/notice'
import { ON_TABLETS } from '@/ui/on-tablets'
import { PageHeader } from '@/ui/page-header'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { StatusTabs } from '../filters/status-tabs'
import { DISPUTE_STATUS_TABS, DisputeStatusBadge, resolutionOf } from './dispute-labels'
import { DisputeResolutionDrawer } from './dispute-resolution-drawer'
import { disputesQuery, type MarketplaceDispute } from './disputes-service'

/**
 * Used in the Reason column and as the list's primary content, which is why that column can be
 * hidden on mobile.
 */
const reasonOf = (row: MarketplaceDispute) => (
  <span className="font-medium text-ink capitalize">{humanizeSnakeCase(row.reason)}</span>
)
/**
 * Makes the same test as the drawer: a dispute with an escrow id is a sourcing one, and one
 * without it belongs to an order.
 */
const typeOf = (row: MarketplaceDispute) => (row.sourcing_escrow_id ? 'Sourcing' : 'Order')
const badgeOf = (row: MarketplaceDispute) => <DisputeStatusBadge status={row.status} className="capitalize" />

/**
 * A function and not a constant, because the dates need the store's time zone, which only a hook
 * inside the component can supply.
 */
const columnsIn = (zone: string): DataListColumn<MarketplaceDispute>[] => [
  {
    key: 'reason',
    header: 'Reason',
    mobile: 'hidden',
    // Type and Opened are hidden as columns on tablets, so their values are repeated here under
    // the ON_TABLETS class. A change to either column's tablet setting needs a matching change
    // here.
    cell: (row) => (
      <>
        {reasonOf(row)}
        <p className={ON_TABLETS}>{typeOf(row)}</p>
        <p className={ON_TABLETS}>{formatStoreDate(row.created_at, zone)}</p>
      </>
    ),
  },
  { key: 'type', header: 'Type', tablet: 'hidden', cell: typeOf },
  { key: 'order', header: 'Order', cell: (row) => row.order_number ?? '—' },
  { key: 'merchant', header: 'Merchant', wraps: true, cell: (row) => row.merchant_name ?? '—' },
  {
    key: 'status',
    header: 'Status',
    mobile: 'hidden',
    // Stands in for the Resolution column on tablets. An unresolved dispute shows nothing here,
    // whereas the column itself shows a dash.
    cell: (row) => (
      <>
        {badgeOf(row)}
        <p className={ON_TABLETS}>{row.resolution && resolutionOf(row)}</p>
      </>
    ),
  },
  { key: 'resolution', header: 'Resolution', tablet: 'hidden', cell: resolutionOf },
  { key: 'opened', header: 'Opened', tablet: 'hidden', cell: (row) => formatStoreDate(row.created_at, zone) },
]

export default function MarketplaceDisputesPage() {
  const columns = columnsIn(useStoreTimezone())
  // The tab values are passed unchanged to disputesQuery, so each must be a dispute status or all.
  // For example, open is sent as the status, while all is sent as null.
  const [status, setStatus] = useTabParam(DISPUTE_STATUS_TABS)
  const { flags } = useDeploymentConfig()
  // Keeps the row as it was when clicked. It may be out of date by then, which the drawer makes up
  // for by reading the dispute again.
  const [openedDispute, setOpenedDispute] = useState<MarketplaceDispute | null>(null)
  // The notice depends on the marketplace flag, but the list does not, so disputes stay reachable
  // when the flag is off. The useQuery call inside the StatusTabs props runs on every render, as a
  // hook must; moving it into a condition or into the row callback would break React's hook order.
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Disputes"
        description="Buyer disputes on marketplace orders, and on sourcing orders paid into escrow. Review each one and apply a resolution."
      />
      {flags['storefront.marketplace_enabled'] && (
        <Notice>
          Shoppers can’t open a dispute themselves: they write to the store, or to you. Ask the store to
          refund the order, all or in part: what to send is then under Payouts. If you refund one at the
          payment provider without the store, take that off the merchant by an adjustment under Payouts, and
          tell the store: the order still counts as paid there, and could be refunded again.
        </Notice>
      )}
      <StatusTabs
        label="Dispute status"
        items={DISPUTE_STATUS_TABS}
        value={status}
        onValueChange={setStatus}
        query={useQuery(disputesQuery(status))}
        errorTitle="Failed to load disputes"
        empty={
          <EmptyState
            icon={<Scale />}
            title="No disputes"
            description="There are no disputes in this state."
          />
        }
      >
        {(disputes) => (
          <ResponsiveDataList
            label="Disputes"
            items={disputes}
            columns={columns}
            rowKey={(row) => row.id}
            primary={reasonOf}
            trailing={badgeOf}
            actions={(row) => (
              <Button size="sm" variant="ghost" onClick={() => setOpenedDispute(row)}>
                Review
              </Button>
            )}
            onRowClick={setOpenedDispute}
          />
        )}
      </StatusTabs>
      {openedDispute && (
        <DisputeResolutionDrawer dispute={openedDispute} onClose={() => setOpenedDispute(null)} />
      )}
    </div>
  )
}
