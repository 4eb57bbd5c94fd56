/*
 * Renders an order's items as a table, followed by the sums that lead to its total. The order
 * arrives as a prop, while promotion names, the units set aside and the returns are queried here
 * and fill in as they arrive. Units and returns fall back to empty lists, so the table stands
 * without them. The deductions feed both the rows of the sums and the test of whether the prices
 * already hold the tax.
 */
import { useQuery } from '@tanstack/react-query'
import { useCurrency } from '@/foundation/money/use-currency'
import { formatCount, plural } from '@/foundation/text/plural'
import { itemNameOf } from '@/services/online-orders/item-name'
import {
  type OnlineOrder,
  orderReturnsQuery,
  orderUnitsQuery,
  promotionNamesQuery,
} from '@/services/online-orders/online-orders-service'
import { ProductPicture } from '@/shared/products/product-picture'
import { deductionsOf, promotionIdsOf } from './order-amounts'

/** An order's lines and what they come to. */
export function OrderItems({ order }: { order: OnlineOrder }) {
  const { formatPrice } = useCurrency()
  const { data: promotionNames } = useQuery(promotionNamesQuery(order.store_id, promotionIdsOf(order)))
  const { data: units = [] } = useQuery(orderUnitsQuery(order))
  const { data: returns = [] } = useQuery(orderReturnsQuery(order))
  // Lines of several returns are put in one flat list, so that each table row can add up its own
  // across all of them.
  const returnedItems = returns.flatMap(({ items }) => items)
  // Today's catalogue price doesn't tell what a rule took off then.
  const ruledCount = order.items.filter(({ pricing_rule_id }) => pricing_rule_id).length
  const tax = order.tax_amount ?? 0
  // Runs before the names have loaded too, with promotionNames still undefined, and again once
  // they are there.
  const deductions = deductionsOf(order, promotionNames)
  // What the order would cost without any tax on top. With a subtotal of 100, shipping of 10, no
  // deductions and a tax of 10 this is 110: a total of 110 lies below 115, so the tax is included,
  // while a total of 120 has it on top. Comparing at half the tax leaves room for rounding
  // differences on either side.
  const untaxedTotal =
    (order.subtotal ?? 0) +
    (order.shipping_amount ?? 0) -
    deductions.reduce((sum, { amount }) => sum + amount, 0)
  // The total is then the sum of the rest.
  const isIncluded = tax > 0 && order.total_amount < untaxedTotal + tax / 2
  // Pairs of label and value in the order they are shown. The label is also the React key of its
  // row, and "Total" has to stay last, because the last row gets the line above it and the bold
  // type.
  const totals = [
    ...(ruledCount > 0 ? [['Pricing rule applied', formatCount(ruledCount, 'item')]] : []),
    ['Subtotal', formatPrice(order.subtotal ?? 0)],
    ...deductions.map(({ label, amount }) => [label, `-${formatPrice(amount)}`]),
    ['Shipping', formatPrice(order.shipping_amount ?? 0)],
    [isIncluded ? 'Tax (included)' : 'Tax', formatPrice(tax)],
    ['Total', formatPrice(order.total_amount)],
  ]
  return (
    <section className="flex flex-col gap-2">
      <h3 className="font-semibold text-ink">Items</h3>
      {order.items.length === 0 ? (
        <p className="text-ink-faint">No line items recorded on this order.</p>
      ) : (
        <table className="w-full tabular-nums">
          <thead className="text-ink-faint text-xs">
            <tr className="border-line border-b *:py-2 *:font-medium">
              <th className="text-start">Product</th>
              <th className="px-3 text-end">Qty</th>
              <th className="text-end">Total</th>
            </tr>
          </thead>
          <tbody>
            {order.items.map((item) => {
              // An empty string for the variant's image falls through to the product's image too,
              // which ?? would not do.
              const image = item.variant?.image || item.product?.image
              // Adds up the units of this line over all returns: if one return took 1 and another
              // 2 of 5, the row reads "3 of 5 returned".
              const returned = returnedItems.reduce(
                (sum, { line, units }) => (line === item.id ? sum + units : sum),
                0,
              )
              // Units are matched by variant, not by order line. The empty array for another
              // variant adds nothing to the flattened list.
              const codes = units.flatMap((unit) => (unit.variant_id === item.variant_id ? unit.barcode : []))
              return (
                <tr key={item.id} className="border-line-soft border-b">
                  <td className="flex items-center gap-3 py-2">
                    <ProductPicture url={image ?? null} />
                    <div className="wrap-anywhere min-w-0">
                      <p className="font-medium text-ink">
                        {itemNameOf(item.product_name, item.variant?.name)}
                      </p>
                      <p className="text-ink-faint text-xs">{`${item.product_sku || '—'} · ${formatPrice(item.unit_price)} each`}</p>
                      {returned > 0 && (
                        <p className="text-xs">{`${returned} of ${item.quantity} returned`}</p>
                      )}
                      {codes.length > 0 && (
                        <p className="text-xs">{`${plural(codes.length, 'Unit')} for this customer: ${codes.join(', ')}`}</p>
                      )}
                    </div>
                  </td>
                  <td className="px-3 text-end">{item.quantity}</td>
                  <td className="whitespace-nowrap text-end">{formatPrice(item.total_price)}</td>
                </tr>
              )
            })}
          </tbody>
        </table>
      )}
      <dl className="ms-auto flex w-full max-w-sm flex-col gap-1 text-ink-soft tabular-nums">
        {totals.map(([label, value]) => (
          <div
            key={label}
            className="flex justify-between gap-4 last:mt-1 last:border-line last:border-t last:pt-2 last:font-semibold last:text-ink"
          >
            <dt>{label}</dt>
            <dd className="text-end">{value}</dd>
          </div>
        ))}
      </dl>
    </section>
  )
}
