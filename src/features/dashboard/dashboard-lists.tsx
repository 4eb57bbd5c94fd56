/*
 * Shows two paginated tables of the dashboard: the products sold in the chosen range, and the
 * items to restock. Both pass undefined items to PaginatedList until data is there, and hand it
 * the failure to show instead. The server may send fewer rows than it counted, which a note above
 * the table then tells.
 */
import { Link } from 'react-router'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useCurrency } from '@/foundation/money/use-currency'
import type {
  DashboardCatalog,
  DashboardProducts,
  DashboardRange,
} from '@/services/reports/dashboard-service'
import { PaginatedList } from '@/shared/reports/paginated-list'
import { Badge } from '@/ui/badge'
import type { LoadState } from './load-state'

/**
 * Being a Record over DashboardRange, it makes a new range a type error until it has a title here.
 */
const SOLD_TITLES: Record<DashboardRange, string> = {
  today: 'Products Sold Today',
  '7d': 'Products Sold Last 7 Days',
  '30d': 'Products Sold Last 30 Days',
  '3m': 'Products Sold Last 3 Months',
}

/**
 * Long names are cut off on screen, so the title attribute holds the full one.
 */
const nameCell = (name: string) => (
  <p title={name} className="truncate">
    {name}
  </p>
)

/**
 * With 100 rows of 250 it reads `The first 100 of 250`; when nothing is left out it is false,
 * which React doesn't render.
 */
const cutNote = (shown: number, total: number) =>
  total > shown && `The first ${shown.toLocaleString()} of ${total.toLocaleString()}`

export function ProductsSoldList({
  load,
  range,
}: {
  load: LoadState<DashboardProducts>
  range: DashboardRange
}) {
  const { formatPrice } = useCurrency()
  const { data, failure } = load
  return (
    <PaginatedList
      title={SOLD_TITLES[range]}
      description={data && cutNote(data.sold.length, data.soldCount)}
      items={data?.sold}
      failure={failure}
      columns={['Product', 'Quantity', 'Total']}
      renderItem={({ name, quantity, revenue }) => [
        nameCell(name),
        quantity.toLocaleString(),
        formatPrice(revenue),
      ]}
    />
  )
}

export function LowStockList({ load: { data, failure } }: { load: LoadState<DashboardCatalog> }) {
  const mayOpenInventory = usePermissions().mayOpen('/inventory')
  // `name` is what the link searches for, and `text` is what is read: `Shirt – Red` leads to a
  // search for `Shirt`, without the variant.
  const productCell = (name: string, text: string) =>
    mayOpenInventory ? (
      <Link
        to={`/inventory?${new URLSearchParams({ stock: 'low', search: name })}`}
        title={text}
        className="focus-ring-inside block truncate rounded-sm hover:text-brand-700 hover:underline"
      >
        {text}
      </Link>
    ) : (
      nameCell(text)
    )
  return (
    <PaginatedList
      title="Low Stock Items"
      description={data && cutNote(data.toRestock.length, data.toRestockCount)}
      items={data?.toRestock}
      failure={failure}
      columns={['Product', 'Current Stock', 'Threshold']}
      renderItem={({ name, variant, stock, threshold }) => [
        productCell(name, variant ? `${name} – ${variant}` : name),
        <Badge key="stock" tone={stock > 0 ? 'warning' : 'danger'} className="-my-1">
          {stock}
        </Badge>,
        threshold,
      ]}
    />
  )
}
