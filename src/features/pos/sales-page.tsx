/*
 * Shows today's sales figures above the product catalogue, with links to the other sales pages.
 * The figures and the catalogue are separate reads with separate failure panels, so one can fail
 * while the other is shown. A user who may not create sales gets no link to a new sale and can
 * only browse the catalogue. The page holds no cart: a picked product is passed on to the new-sale
 * page in the address.
 */
import { History, PackageCheck, Plus } from 'lucide-react'
import { Link, useNavigate } from 'react-router'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { TODAYS_FIGURES } from '@/services/reports/todays-figures'
import { getTodaySalesStats } from '@/services/sales/sales-service'
import { buttonStyles } from '@/ui/button'
import { FailedState } from '@/ui/failed-state'
import { Notice } from '@/ui/notice'
import { PageHeader } from '@/ui/page-header'
import { PageSkeleton } from '@/ui/page-skeleton'
import { StatCard, StatGrid } from '@/ui/stat-card'
import { NEW_SALE } from './navigation-state'
import { ProductCatalog } from './product-catalog'
import { useProducts } from './use-products'

/**
 * `to` is also the React key and is compared with `NEW_SALE` for the permission and the button
 * style, so each path must occur once.
 */
const LINKS = [
  { to: '/sales/sold-items', icon: PackageCheck, text: 'Sold Items', short: 'Sold' },
  { to: '/sales/history', icon: History, text: 'Transaction History', short: 'History' },
  { to: NEW_SALE, icon: Plus, text: 'New Transaction', short: 'New Sale' },
]

export default function SalesPage() {
  const navigate = useNavigate()
  const { hasStore, isInitialized } = useCurrentStore()
  const { formatPrice } = useCurrency()
  const maySell = usePermissions().hasPermission(PERMISSIONS.CREATE_SALES)
  const { catalogue } = useProducts()
  const stats = useStoreQuery(['sales-today'], getTodaySalesStats, TODAYS_FIGURES)

  // Pending reads count only when there is a store. Without one the page goes on to its "No store
  // selected" texts, even if a query still says that it is pending.
  if (!isInitialized || (hasStore && (catalogue.isPending || stats.isPending))) {
    return <PageSkeleton statCards={4} body="table" />
  }
  // Undefined when nothing could be read. If a later refetch fails, the query keeps its earlier
  // data, and those figures stay on the page instead of the notice.
  const figures = stats.data
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Sales & Transactions"
        actions={LINKS.filter(({ to }) => maySell || to !== NEW_SALE).map(
          ({ to, icon: Icon, text, short }) => (
            <Link
              key={to}
              to={to}
              className={buttonStyles({ variant: to === NEW_SALE ? 'primary' : 'secondary' })}
            >
              <Icon aria-hidden="true" />
              <span className="sm:hidden">{short}</span>
              <span className="hidden sm:inline">{text}</span>
            </Link>
          ),
        )}
      />
      {figures ? (
        <StatGrid>
          <StatCard label="Today's Sales" value={formatPrice(figures.todaysSales)} />
          <StatCard label="Transactions" value={figures.transactions} />
          <StatCard label="Average Sale" value={formatPrice(figures.averageSale)} />
          <StatCard label="Items Sold" value={figures.itemsSold} />
        </StatGrid>
      ) : (
        <Notice tone="danger">{hasStore ? 'Failed to load sales stats.' : 'No store selected'}</Notice>
      )}
      {catalogue.data ? (
        <ProductCatalog
          products={catalogue.data}
          cartItems={[]}
          browseOnly={!maySell}
          onAddToCart={async ({ id, variant_id }) => {
            // Only the ids travel, as in `?product=mug&variant=mug-red`, and `URLSearchParams`
            // escapes them. The new-sale page has to find the row by them.
            navigate(`${NEW_SALE}?${new URLSearchParams({ product: id, variant: variant_id })}`)
            return 'added'
          }}
        />
      ) : (
        <FailedState
          title={
            hasStore
              ? 'Failed to load products. Please try again.'
              : 'No store selected. Please select a store to continue.'
          }
          onRetry={hasStore ? () => void catalogue.refetch() : undefined}
          retrying={catalogue.isFetching}
          className="rounded-xl border border-line bg-surface"
        />
      )}
    </div>
  )
}
