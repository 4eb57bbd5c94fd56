/*
 * Reports a return to the automatic tax service in one call. A single query loads the return with
 * its online order or till sale, its store and its items. The purchase's tax source then decides
 * whether anything is sent.
 */
import { backendClient } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { roundToCents } from '@/foundation/money/money'
import { buildTaxShipTo, refundAutomaticTax } from '@/services/checkout/automatic-tax'

function shipToOf(shippingAddress: unknown) {
  // Object() turns null or undefined into an empty object, so a missing address gives undefined
  // fields instead of a failed destructuring.
  const address: Record<string, string | undefined> = Object(shippingAddress)
  const { line1, city, country, region, postal_code, postalCode } = address
  // Either spelling of the postal code is accepted, snake case first, and empty strings become
  // undefined.
  return {
    line1,
    city,
    country,
    region: region || undefined,
    postal_code: postal_code || postalCode || undefined,
  }
}

/** Tells the automatic tax service about a refund's approved items, if it taxed the purchase. */
export async function reverseReturnTax(storeId: string, returnId: string): Promise<void> {
  const { customer_id, order, sale, store, items } = unwrap(
    await backendClient
      .from('returns')
      .select(
        `customer_id, order:online_orders(id, tax_source, shipping_address),
         sale:sales!returns_original_sale_id_fkey(id, tax_source), store:stores(full_address, address, country),
         items:return_items(product_name, quantity_returned, return_amount, added_tax, item_status)`,
      )
      .eq('id', returnId)
      .eq('store_id', storeId)
      .single(),
  )
  // The order takes precedence when both are linked. Amounts go out before tax: 10.80 with 0.80
  // added tax is sent as 10.00. Codes are numbered before zero amounts are dropped, so losing the
  // second line leaves RET-1 and RET-3.
  if ((order ?? sale)?.tax_source !== 'automatic') return
  await refundAutomaticTax({
    storeId,
    shipTo: order
      ? shipToOf(order.shipping_address)
      : buildTaxShipTo(store?.full_address || store?.address, store?.country ?? null),
    lines: items
      .filter(({ item_status }) => item_status === 'approved')
      .map((item, index) => ({
        quantity: item.quantity_returned ?? 1,
        amount: roundToCents((item.return_amount ?? 0) - item.added_tax),
        item_code: `RET-${index + 1}`,
        description: item.product_name || 'Returned item',
      }))
      .filter(({ amount }) => amount > 0),
    customerCode: `MV-${customer_id ?? 'WALKIN'}`,
    docCode: `return:${returnId}`,
    originalDocCode: order ? `order:${order.id}` : `pos:${sale?.id}`,
  })
}
