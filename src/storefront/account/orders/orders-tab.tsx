/*
 * Lists a shopper's orders, each with its status, total, a few pictures and a way into its
 * details. The orders come from one query and their pictures from a second that is built from the
 * first one's result, so the list appears without waiting for the catalogue. The address bar may
 * name an order, and that entry is told which part of its details to open at. Shoppers whose email
 * isn't confirmed first see a notice on what confirming it brings.
 */
import { useQuery } from '@tanstack/react-query'
import { Package } from 'lucide-react'
import { Link, useSearchParams } from 'react-router'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { buttonStyles } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { Skeleton } from '@/ui/skeleton'
import { NothingHere } from '../../cart/nothing-here'
import { ProductImage } from '../../catalogue/product-image'
import { formatKes } from '../../frame/format-kes'
import { SECTION_TITLE } from '../../frame/shop-styles'
import type { MarketplaceCustomer } from '../shopper-profile-service'
import { orderHistoryQuery, orderPicturesQuery, TILES_PER_ORDER } from './order-history-service'
import { ShopOrderDetailsDialog } from './shop-order-details-dialog'
import { orderStatusStyle, type ShopOrderView } from './shop-order-view'

/**
 * Shared by pictures, the 'No Image' placeholder and the count of further items, so that all tiles
 * in a row have the same size.
 */
const TILE = 'grid size-14 shrink-0 place-items-center rounded-lg bg-canvas text-center text-ink-soft text-xs'

interface OrderEntryProps {
  order: ShopOrderView
  /**
   * Gives null for an item without a known picture, which draws the placeholder. That covers
   * pictures still loading, a failed lookup and a product that is no longer on sale.
   */
  pictureOf: (itemId: string) => string | null
  /**
   * Set only on the entry that the address bar names; left undefined, the entry asks for no part
   * to be opened.
   */
  opensAt?: 'order' | 'review'
}

function OrderEntry({ order, pictureOf, opensAt }: OrderEntryProps) {
  const { label, tone } = orderStatusStyle(order)
  // Items beyond the tiles that are drawn. An order of 6 items shows 4 tiles and '+2'; one of 3
  // gives -1, and the extra tile is left out. It counts the order's lines, not their quantities.
  const more = order.items.length - TILES_PER_ORDER
  return (
    <li className="rounded-xl border border-line p-4 sm:p-5">
      <div className="flex justify-between gap-4">
        <div>
          <h3 className="flex flex-wrap items-center gap-x-2 font-semibold text-ink">
            #{order.orderNumber} <Badge tone={tone}>{label}</Badge>
          </h3>
          <p className="text-ink-soft text-sm">Placed on {order.orderDate}</p>
          {order.awaitsPayment && (
            <p className="text-sm text-warning-ink">
              No payment has arrived yet. Without one, this order lapses within half an hour.
            </p>
          )}
        </div>
        <div className="shrink-0 text-right">
          <p className="font-semibold text-ink tabular-nums">{formatKes(order.total)}</p>
          <p className="text-ink-soft text-sm">{formatCount(order.items.length, 'Item')}</p>
        </div>
      </div>
      <div className="mt-4 flex flex-wrap items-center justify-between gap-4">
        <div className="flex gap-1.5">
          {order.items.slice(0, TILES_PER_ORDER).map(({ id }) =>
            pictureOf(id) ? (
              <ProductImage alt="" key={id} src={pictureOf(id)} className={TILE} />
            ) : (
              <span key={id} className={TILE}>
                No Image
              </span>
            ),
          )}
          {more > 0 && <span className={TILE}>+{more}</span>}
        </div>
        <div className="flex items-center justify-between gap-4 max-sm:w-full">
          <span className="min-w-0 text-ink-soft text-sm">{order.store}</span>
          <ShopOrderDetailsDialog order={order} opensAt={opensAt} />
        </div>
      </div>
    </li>
  )
}

export function OrdersTab({ profile }: { profile: MarketplaceCustomer }) {
  const query = useQuery(orderHistoryQuery(profile))
  // Until the orders arrive this asks for the pictures of an empty list, which getCurrentOffers
  // answers without calling the backend. Once they are there the key changes and the real lookup
  // starts. Its errors are not shown, as the list is usable without pictures.
  const pictures = useQuery(orderPicturesQuery(query.data ?? [])).data
  const [parameters] = useSearchParams()
  // Compared with an order's number, not with its id, in the list below. A number that isn't among
  // the loaded orders matches no entry, so the tab just shows the list.
  const linkedId = parameters.get('order')
  // Only the presence of the parameter counts, not its value: '?order=1024&review' opens order
  // 1024 at its review, and '?order=1024' at the order itself. Without a matching order it has no
  // effect.
  const part = parameters.has('review') ? 'review' : 'order'
  return (
    <>
      <div className="mb-5 flex items-baseline justify-between gap-3">
        <h2 className={SECTION_TITLE}>Your Orders</h2>
        {query.data && <p className="text-ink-soft text-sm">{query.data.length} Total</p>}
      </div>
      {!profile.verified_email && (
        <Notice
          className="mb-5"
          title="Confirm your email address"
          action={
            <Link
              to="/forgot-password"
              state={{ email: profile.email }}
              className={buttonStyles({ size: 'sm' })}
            >
              Mail Me a Link
            </Link>
          }
        >
          Orders that you made as a guest then appear here, and you pay the prices that stores give their
          regular customers. Choosing a new password by a mailed link shows that {profile.email} is yours.
        </Notice>
      )}
      <QueryState
        query={query}
        loading={<Skeleton className="h-40" />}
        errorTitle="Failed to load orders"
        empty={
          <NothingHere
            icon={<Package />}
            title="No orders yet"
            description="Once you make a purchase, it will appear here."
            action="Start Shopping"
          />
        }
      >
        {(orders) => (
          <ul className="flex flex-col gap-4">
            {orders.map((order) => (
              <OrderEntry
                key={order.id}
                order={order}
                pictureOf={(id) => pictures?.[id] ?? null}
                opensAt={order.orderNumber === linkedId ? part : undefined}
              />
            ))}
          </ul>
        )}
      </QueryState>
    </>
  )
}
