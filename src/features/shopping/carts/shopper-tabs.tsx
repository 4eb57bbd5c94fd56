/*
 * Renders three lists of shopper activity for a store: abandoned checkouts, carts and wishlists.
 * Each tab builds its query from the current store id, lets QueryState deal with loading and
 * failure, and hands the loaded groups to the shared ShopperList with its own columns. Grouping
 * happens at a different point in each tab: checkouts in the query's select, carts before the data
 * enters the cache, wishlists during render. The carts tab also keeps the cart whose details
 * dialog is open.
 */
import { useQuery } from '@tanstack/react-query'
import { Eye, Heart } from 'lucide-react'
import { useState } from 'react'
import { formatTimeAgo } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { type CartGroup, groupCheckouts, groupWishlists, mostWishlisted } from './shopper-groups'
import { RecoverButton, ShopperList } from './shopper-list'
import { cartsQuery, checkoutsQuery, wishlistsQuery } from './shopping-carts-service'

/**
 * Each group gets a recover button here without a check, unlike the carts tab, where the button
 * depends on is_abandoned.
 */
export function CheckoutsTab() {
  // The cache keeps the ungrouped checkouts, and select turns them into groups for this component.
  // groupCheckouts has a stable reference, so React Query can skip regrouping on renders where the
  // data has not changed.
  const query = useQuery({ ...checkoutsQuery(useStoreId()), select: groupCheckouts })
  // Asks for nothing but item_count, so the same function serves as the trailing content and as
  // the cell of the column hidden on mobile.
  const units = ({ item_count }: { item_count: number }) => formatCount(item_count, 'unit')
  return (
    <QueryState query={query} errorTitle="Failed to load abandoned checkouts">
      {(groups) => (
        <ShopperList
          label="Checkouts"
          items={groups}
          empty="No abandoned checkouts. When a shopper reserves stock at checkout but doesn't pay, it shows up here."
          trailing={units}
          actions={(group) => <RecoverButton group={group} />}
          columns={[
            { key: 'units', header: 'Items Held', mobile: 'hidden', cell: units },
            { key: 'time', header: 'Abandoned', cell: (group) => formatTimeAgo(group.last_activity) },
          ]}
        />
      )}
    </QueryState>
  )
}

/**
 * Called as a plain function with the cart, not mounted as a component, so it can be passed
 * directly as a column's cell. The list and the dialog share it to keep their wording and colour
 * the same. It must stay free of hooks.
 */
const cartStatus = ({ is_abandoned }: CartGroup) => (
  <StatusBadge tone={is_abandoned ? 'danger' : 'success'}>
    {is_abandoned ? 'Abandoned' : 'Active'}
  </StatusBadge>
)

/**
 * Works entirely from the group it is given and fetches nothing. An empty customer name falls back
 * to "Anonymous" just like a missing one, while the email falls back to "N/A" only when it is null
 * or undefined.
 */
function CartDetailsDialog({ cart, onClose }: { cart: CartGroup; onClose: () => void }) {
  const { formatPrice } = useCurrency()
  return (
    <Dialog title="Cart Details" onClose={onClose} footer={<Button onClick={onClose}>Close</Button>}>
      <DetailList
        items={[
          { label: 'Customer', value: cart.customer_name || 'Anonymous' },
          { label: 'Email', value: cart.customer_email ?? 'N/A' },
          { label: 'Total Value', value: formatPrice(cart.total_value) },
          { label: 'Status', value: cartStatus(cart) },
        ]}
      />
      <h3 className="mt-4 font-semibold text-sm">{`Items (${cart.items.length})`}</h3>
      <ul className="divide-y divide-line-soft text-sm tabular-nums">
        {cart.items.map((line) => (
          <li key={line.id} className="flex gap-3 py-2">
            <span className="flex-1">{line.product_name}</span>
            <span className="text-ink-soft">{`Qty: ${line.quantity}`}</span>
            {formatPrice(line.total_price)}
          </li>
        ))}
      </ul>
    </Dialog>
  )
}

/**
 * Clicking a row and pressing the eye button both store the cart in openedGroup, and that alone
 * mounts the dialog. Closing sets it back to null.
 */
export function CartsTab() {
  // No select is needed, because cartsQuery already resolves to grouped carts.
  const query = useQuery(cartsQuery(useStoreId()))
  const { formatPrice } = useCurrency()
  // Holds the group object itself, not an id. A refetch while the dialog is open therefore updates
  // the list but leaves the dialog on the cart as it was when opened.
  const [openedGroup, setOpenedGroup] = useState<CartGroup | null>(null)
  return (
    <QueryState query={query} errorTitle="Failed to load carts">
      {(carts) => (
        <>
          <ShopperList<CartGroup>
            label="Carts"
            items={carts}
            empty="No carts found"
            onRowClick={setOpenedGroup}
            trailing={(cart) => (
              <span className="flex flex-col items-end gap-1">
                {formatPrice(cart.total_value)}
                {cartStatus(cart)}
              </span>
            )}
            actions={(cart) => (
              <>
                {cart.is_abandoned && <RecoverButton group={cart} />}
                <IconButton
                  size="sm"
                  label="View cart details"
                  icon={<Eye />}
                  onClick={() => setOpenedGroup(cart)}
                />
              </>
            )}
            columns={[
              { key: 'items', header: 'Items', cell: (cart) => formatCount(cart.item_count, 'item') },
              {
                key: 'value',
                header: 'Value',
                numeric: true,
                mobile: 'hidden',
                // The trailing content shows the same total, which is why this column can be
                // hidden on mobile without losing the figure.
                cell: (cart) => formatPrice(cart.total_value),
              },
              {
                key: 'time',
                header: 'Last Activity',
                mobileLabel: 'Last activity',
                cell: (cart) => formatTimeAgo(cart.last_activity),
              },
              { key: 'status', header: 'Status', mobile: 'hidden', cell: cartStatus },
            ]}
          />
          {openedGroup && <CartDetailsDialog cart={openedGroup} onClose={() => setOpenedGroup(null)} />}
        </>
      )}
    </QueryState>
  )
}

/**
 * Shows at most three products and counts the rest: five items give three badges and "+2 more",
 * while exactly three give no counter. The parameter type is derived from groupWishlists, so it
 * follows any change to that function's result.
 */
const wishedProducts = ({ items }: ReturnType<typeof groupWishlists>[number]) => (
  <span className="flex flex-wrap items-center gap-1">
    {items.slice(0, 3).map(({ id, product_name }) => (
      <Badge key={id}>{`${product_name.slice(0, 20)}...`}</Badge>
    ))}
    {items.length > 3 && `+${items.length - 3} more`}
  </span>
)

/**
 * The ungrouped entries are needed twice, once for the ranking by product and once for the groups
 * by shopper, so grouping waits until render. With no entries the ranking card is left out and the
 * list shows its empty text.
 */
export function WishlistsTab() {
  const query = useQuery(wishlistsQuery(useStoreId()))
  return (
    <QueryState query={query} errorTitle="Failed to load wishlists">
      {(entries) => (
        <div className="flex flex-col gap-4">
          {entries.length > 0 && (
            <Card title="Most Wishlisted Products">
              <div className="flex flex-wrap gap-2">
                {mostWishlisted(entries).map(({ name, count }) => (
                  <Badge key={name} tone="brand">{`${name} (${count})`}</Badge>
                ))}
              </div>
            </Card>
          )}
          <ShopperList
            label="Wishlists"
            items={groupWishlists(entries)}
            empty="No wishlists found"
            unnamed="Unknown"
            placeholder="Search by customer..."
            trailing={({ items }) => <Badge icon={<Heart />}>{items.length}</Badge>}
            columns={[
              {
                key: 'items',
                header: 'Items',
                mobile: 'hidden',
                // Counts the products in this one group. The badge in the trailing content shows
                // the same number.
                cell: ({ items }) => formatCount(items.length, 'item'),
              },
              { key: 'products', header: 'Products', cell: wishedProducts },
              {
                key: 'time',
                header: 'Last Added',
                mobileLabel: 'Last added',
                cell: (group) => formatTimeAgo(group.last_added),
              },
            ]}
          />
        </div>
      )}
    </QueryState>
  )
}
