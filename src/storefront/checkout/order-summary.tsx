/*
 * Shows the cart beside the checkout steps, grouped by store, with the costs and the total below.
 * The groups come from the cart and are there at once. The figures come from the quote, which is
 * matched to each group by the store's id and may be absent while an order is priced. Until it
 * arrives, the items show the cart's own line totals and the amounts below show a dash or a short
 * text.
 */
import { Link } from 'react-router'
import { formatDistance } from '@/services/online-store/coordinates'
import { Badge } from '@/ui/badge'
import type { CartStoreGroup } from '../cart/cart-summary'
import { ProductImage } from '../catalogue/product-image'
import { formatKes } from '../frame/format-kes'
import { useShopName } from '../frame/use-shop-title'
import type { CheckoutQuote, FulfillmentMethod, StoreQuote } from '../orders/checkout-types'
import { storeBadge, storeNotices, sumOfStores } from './checkout-rules'

/**
 * Covers the three tones that a store's notice can have. A new tone needs an entry here, or its
 * text gets no colour.
 */
const NOTICE_INK = { brand: 'text-brand-700', warning: 'text-warning-ink', danger: 'text-danger-ink' }

/**
 * One row of label and figure. It takes finished text, so the caller decides between an amount, a
 * dash and a word such as Free.
 */
function Amount({ label, children }: { label: string; children: string }) {
  return (
    <p className="flex justify-between gap-4 text-ink-soft">
      {label}
      <span className="text-ink tabular-nums">{children}</span>
    </p>
  )
}

/**
 * One store's part of the cart. Without a quote it still lists the items, but no badge, notices or
 * delivery fee. With one, each item's price is looked up by its variant, and the cart's total for
 * that line is used if the quote has none.
 */
function StoreBlock({ group, quote, method }: { group: CartStoreGroup; quote?: StoreQuote; method: string }) {
  // Undefined while there is no quote or the store has no status, so the badge is left out.
  const badge = quote?.status && storeBadge(quote.status)
  const shopName = useShopName()
  return (
    <div className="flex flex-col gap-3 border-line border-b pb-4">
      <h3 className="flex items-center justify-between gap-3 font-semibold text-ink">
        <span className="min-w-0">{group.store_name}</span>
        {badge && (
          <Badge tone={badge.tone} className="shrink-0">
            {badge.label}
          </Badge>
        )}
      </h3>
      {quote &&
        storeNotices(quote, method).map(({ text, tone }) => (
          <p key={text} className={`text-xs ${NOTICE_INK[tone]}`}>
            {text}
          </p>
        ))}
      {group.items.map(({ id, product, ...line }) => (
        <div key={id} className="flex items-center gap-3">
          <Link to={`/product/${product.product_slug}`} className="focus-ring shrink-0 rounded-lg">
            <ProductImage
              src={product.variant_image}
              alt={product.product_name}
              className="size-14 rounded-lg"
            />
          </Link>
          <div className="min-w-0 flex-1">
            <p className="wrap-anywhere font-medium text-ink">{product.product_name}</p>
            {product.variant_name && product.variant_name !== 'Default' && (
              <p className="text-ink-soft">{product.variant_name}</p>
            )}
            <p className="text-ink-soft">Qty {line.quantity}</p>
          </div>
          <p className="text-ink tabular-nums">
            {formatKes(
              quote?.lines.find((priced) => priced.variant_id === line.variant_id)?.total_price ??
                line.total_price,
            )}
          </p>
        </div>
      ))}
      {quote?.delivery?.deliverable && (
        <div>
          <Amount
            label={quote.shipped_by_marketplace ? `Delivery by ${shopName}` : 'Delivery from this store'}
          >
            {formatKes(quote.delivery_fee)}
          </Amount>
          {quote.delivery.distance_meters > 0 && (
            <p className="text-ink-soft text-xs">
              {formatDistance(quote.delivery.distance_meters)} • {quote.delivery.reason}
            </p>
          )}
        </div>
      )}
    </div>
  )
}

/**
 * The cart's groups set which stores are listed and in what order. A store that is only in the
 * quote gets no block of its own, though its figures count in the sums.
 */
interface OrderSummaryProps {
  groups: CartStoreGroup[]
  /** Absent while it loads: no figure is shown that the backend hasn't worked out. */
  quote?: CheckoutQuote
  /**
   * Decides between the rows for pickup and delivery, and is passed on to the stores' notices.
   */
  method: FulfillmentMethod
}

/**
 * Every amount goes through the two helpers below, so the case without a quote is handled in one
 * place. The delivery row needs a store that can deliver: otherwise it shows a dash, since a sum
 * of 0 would read as free delivery.
 */
export function OrderSummary({ groups, quote, method }: OrderSummaryProps) {
  // Gives 0 without a quote, so that comparisons such as the one for small order fees work and
  // hide their row.
  const sum = (figure: Parameters<typeof sumOfStores>[1]) => (quote ? sumOfStores(quote, figure) : 0)
  // Keeps that 0 from being shown as if it were a price.
  const shown = (amount: number) => (quote ? formatKes(amount) : '—')
  // The tax row has three cases. Without a quote it says that tax comes later. With a tax of 160
  // of which 0 is added on top, it says Included, because the prices already hold it. With 40
  // added, or no tax at all, it shows the added amount, here 40 or 0.
  return (
    <aside
      aria-label="Order Summary"
      className="flex flex-col gap-4 rounded-2xl bg-canvas p-5 text-sm sm:p-6"
    >
      <h2 className="font-semibold text-ink text-lg">Order Summary</h2>
      {groups.map((group) => (
        <StoreBlock
          key={group.store_id}
          group={group}
          method={method}
          quote={quote?.stores.find((store) => store.store_id === group.store_id)}
        />
      ))}
      <div className="flex flex-col gap-2">
        <Amount label="Subtotal">{shown(sum('subtotal'))}</Amount>
        {method === 'pickup' ? (
          <Amount label="Pickup">Free</Amount>
        ) : (
          <Amount label="Total Delivery">
            {quote?.stores.some((store) => store.delivery?.deliverable) ? shown(sum('delivery_fee')) : '—'}
          </Amount>
        )}
        {sum('small_order_fee') > 0 && (
          <Amount label="Small Order Fees">{shown(sum('small_order_fee'))}</Amount>
        )}
        <Amount label="Tax">
          {!quote
            ? 'Calculated at checkout'
            : sum('tax') > 0 && !sum('added_tax')
              ? 'Included'
              : shown(sum('added_tax'))}
        </Amount>
      </div>
      <div className="border-line border-t pt-4">
        <p className="flex justify-between font-semibold text-ink text-lg">
          Total <span className="tabular-nums">{shown(quote?.total ?? 0)}</span>
        </p>
        <p className="text-right text-ink-soft text-xs">Inclusive of all taxes</p>
      </div>
    </aside>
  )
}
