/*
 * Carries a wholesale sale from request and quote through order and shipment to invoice, payment
 * and refund. Reads fetch rows with their related records and flatten them into the fields a
 * screen needs, with sumByVariant adding up shipped units for both the order list and a single
 * order. Steps that change an order, a shipment or money go through backend RPCs, some of them
 * with a key or the state the user last saw, so that a repeat or a stale screen can be recognised.
 * As each RPC may rely on the store context, setStoreContext is awaited before it. The query
 * builders wrap these reads for the screens.
 */
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { inStore } from '@/foundation/backend/production'
import { unwrap } from '@/foundation/backend/unwrap'
import { formatAddressLines } from '@/foundation/locale/address-lines'
import { roundToCents } from '@/foundation/money/money'
import { refreshProductCatalog } from '@/services/products/product-catalog'
import { listBuyerAccounts } from './buyers-service'
import { NEWEST_FIRST, wholesaleQuery } from './wholesale-scope'

/**
 * These three types follow the mapped results, not the tables, so a field added in a list function
 * shows up here by itself.
 */
export type B2BPurchaseOrder = Awaited<ReturnType<typeof listWholesalePurchaseOrders>>[number]
export type B2BQuote = Awaited<ReturnType<typeof listWholesaleQuotes>>[number]
export type B2BInvoice = Awaited<ReturnType<typeof listWholesaleInvoices>>[number]
export type OrderLine = { variant_id: string; quantity: number }

/**
 * Only open requests are listed. Their lines hold variant ids without names, so a second call
 * looks the names up.
 */
async function listWholesaleRfqs(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_rfqs')
    .select()
    .match({ ...inStore(storeId), status: 'open' })
  const requests = unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP))
  const ids = requests.flatMap((request) => request.line_items.map(({ variant_id }) => variant_id))
  // With no lines there is nothing to name, and the lookup is skipped. Sending no ids would be a
  // different question to the same RPC, which also serves searches.
  const variants =
    ids.length > 0
      ? unwrap(await backendClient.rpc('b2b_variant_options', { p_store_id: storeId, p_ids: ids }))
      : []
  // A variant that the lookup doesn't return leaves name undefined on its line; the line itself
  // stays.
  const names = new Map(variants.map(({ value, label }) => [value, label]))
  return requests.map((request) => ({
    ...request,
    line_items: request.line_items.map((line) => ({ ...line, name: names.get(line.variant_id) })),
  }))
}

async function listWholesaleQuotes(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_quotes')
    .select('id, buyer_account_id, rfq_id, status, line_items, total, valid_until, created_at')
    .match(inStore(storeId))
  return unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP))
}

interface QuoteInput {
  /** Pass the same id when retrying, and the quote is sent once. */
  id: string
  buyer_account_id: string
  rfq_id?: string
  line_items: (OrderLine & { unit_price: number })[]
  /** Left out, it is what the store's tax settings say. */
  tax_amount?: number
  valid_until?: string | null
}

/** The backend merges repeated variants, and sets the totals and the store's currency. */
export async function createWholesaleQuote(storeId: string, { id, ...input }: QuoteInput) {
  await setStoreContext(storeId)
  // The quote is stored as sent straight away, without a draft stage. Nothing is read back, so the
  // caller gets its own id and has to reload to see the totals.
  unwrap(await backendClient.from('b2b_quotes').insert({ ...input, id, store_id: storeId, status: 'sent' }))
  return { id }
}

export async function acceptWholesaleQuote(storeId: string, quoteId: string) {
  await setStoreContext(storeId)
  // The RPC's result is returned here, unlike when a request is declined or a quote withdrawn.
  return unwrap(await backendClient.rpc('b2b_accept_quote', { p_quote_id: quoteId }))
}

export async function declineWholesaleRfq(storeId: string, requestId: string) {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('b2b_decline_rfq', { p_rfq_id: requestId }))
}

/** A request that the quote answers is open again afterwards. */
export async function withdrawWholesaleQuote(storeId: string, quoteId: string) {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('b2b_withdraw_quote', { p_quote_id: quoteId }))
}

/**
 * Adds up units per variant over several shipments: one with 2 of A and 1 of B and another with 3
 * of A give A 5 and B 1. A variant that never shipped is missing from the map, so callers supply
 * the 0.
 */
function sumByVariant(shipments: { line_items: OrderLine[] }[]) {
  const quantities = new Map<string, number>()
  for (const { variant_id, quantity } of shipments.flatMap((shipment) => shipment.line_items))
    quantities.set(variant_id, (quantities.get(variant_id) ?? 0) + quantity)
  return quantities
}

export async function listWholesalePurchaseOrders(storeId: string) {
  await setStoreContext(storeId)
  // The filter on unit_ids applies to the embedded shipments, not to the orders: an order without
  // coded units stays in the list with an empty b2b_fulfillments. '{}' is an empty Postgres array.
  const rows = backendClient
    .from('b2b_purchase_orders')
    .select(
      `*, b2b_approvals(status), b2b_invoices(status, payment_claimed_at, amount_paid),
       b2b_buyer_accounts(on_hold, customers(name, email, address, phone)), b2b_fulfillments(id)`,
    )
    .match(inStore(storeId))
    .not('b2b_fulfillments.unit_ids', 'eq', '{}')
    .order('created_at', NEWEST_FIRST)
    .limit(DEFAULT_QUERY_CAP)
  // Here !inner makes the status filter drop the shipments themselves, so only those of partially
  // fulfilled orders are fetched. Lines of orders in any other status therefore show shipped as 0,
  // whatever has gone out; getFulfilledQuantities gives the figure for any order.
  const openShipments = backendClient
    .from('b2b_fulfillments')
    .select('purchase_order_id, line_items, b2b_purchase_orders!inner(status)')
    .match({ ...inStore(storeId), 'b2b_purchase_orders.status': 'partially_fulfilled' })
    .order('created_at', NEWEST_FIRST)
    .limit(DEFAULT_QUERY_CAP)
  // The builders above haven't sent anything yet; the three requests start together here. Backend
  // errors arrive inside the responses and come up when each is unwrapped below.
  const [orders, closedBuyers, shipments] = await Promise.all([
    rows,
    backendClient.rpc('b2b_closed_buyers', { p_store_id: storeId }),
    openShipments,
  ])
  const closedAccounts = unwrap(closedBuyers)
  const shippedLines = unwrap(shipments)
  return unwrap(orders).map(
    ({ b2b_buyer_accounts: buyer, b2b_approvals: approvals, b2b_invoices: invoices, ...row }) => {
      // Both are taken out of the order, so the result carries ship_to and has_shipped_codes in
      // their place.
      const { shipping_address, b2b_fulfillments: codedShipments, ...order } = row
      // An account without a readable customer gives an empty object, so name and email are
      // undefined and contact has no address. What is left in contact is the address and phone.
      const { name, email, ...contact } = buyer?.customers ?? {}
      // shippedLines covers many orders, so it is narrowed to this one before adding up.
      const shipped = sumByVariant(shippedLines.filter((shipment) => shipment.purchase_order_id === order.id))
      // An order that requires payment awaits it until one of its invoices is paid: with no
      // invoice yet, or only a partially paid one, awaits_payment is true. amount_paid adds up all
      // the order's invoices whatever their status.
      return {
        ...order,
        line_items: order.line_items.map((line) => ({ ...line, shipped: shipped.get(line.variant_id) ?? 0 })),
        awaits_payment: order.requires_payment && !invoices.some(({ status }) => status === 'paid'),
        amount_paid: invoices.reduce((sum, invoice) => sum + invoice.amount_paid, 0),
        /** Somebody on the buyer's side has to approve it first. */
        awaits_approval: approvals.some(({ status }) => status === 'pending'),
        /** The seller hasn't recorded that money yet. */
        is_reported_paid: invoices.some((invoice) => invoice.payment_claimed_at),
        buyer_on_hold: buyer?.on_hold ?? false,
        buyer_name: name || email || null,
        buyer_email: email ?? null,
        has_shipped_codes: codedShipments.length > 0,
        /** The platform has suspended the store that ordered. */
        is_buyer_closed: closedAccounts.includes(order.buyer_account_id),
        /** As the order says, else as the customer's record does. */
        ship_to: formatAddressLines(shipping_address ?? (contact.address ? contact : null)),
      }
    },
  )
}

/** What the order asks for beyond the stock that other confirmed orders leave. */
export async function getOrderShortages(storeId: string, id: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('b2b_order_shortages', { p_purchase_order_id: id }))
}

export async function confirmWholesalePurchaseOrder(storeId: string, id: string) {
  await setStoreContext(storeId)
  // The key is built from the order id, so confirming the same order again sends the same key: id
  // "42" always gives "confirm-42". Shipments need a key from the caller instead, as one order can
  // have several.
  return unwrap(
    await backendClient.rpc('b2b_confirm_purchase_order', {
      p_purchase_order_id: id,
      p_idempotency_key: `confirm-${id}`,
    }),
  )
}

export async function cancelWholesalePurchaseOrder(storeId: string, id: string) {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('b2b_cancel_purchase_order', { p_purchase_order_id: id }))
}

/** The units shipped so far, by variant. */
export async function getFulfilledQuantities(storeId: string, orderId: string) {
  await setStoreContext(storeId)
  // Reads the shipments of one order whatever its status, unlike the order list.
  const shipments = unwrap(
    await backendClient
      .from('b2b_fulfillments')
      .select('line_items')
      .match({ ...inStore(storeId), purchase_order_id: orderId })
      .limit(DEFAULT_QUERY_CAP),
  )
  return sumByVariant(shipments)
}

/** Which of the units with codes of their own an order has shipped. */
export const shippedUnitsQuery = (storeId: string, orderId: string) =>
  wholesaleQuery(storeId, ['shipped-units', orderId], async () => {
    // The order is named only by its id, so the context has to be set before this call.
    await setStoreContext(storeId)
    return unwrap(await backendClient.rpc('b2b_shipped_units', { p_purchase_order_id: orderId }))
  })

export async function recordWholesaleFulfilment(
  storeId: string,
  input: { orderId: string; lines: OrderLine[]; trackingNumber?: string; key: string; seenShipped?: number },
) {
  await setStoreContext(storeId)
  // Awaited before the catalogue refresh, so a refused shipment throws and refreshes nothing.
  // seenShipped tells the backend what the user saw as shipped; left out, it isn't sent.
  unwrap(
    await backendClient.rpc('b2b_record_fulfillment', {
      p_purchase_order_id: input.orderId,
      p_line_items: input.lines,
      p_tracking_number: input.trackingNumber,
      p_idempotency_key: input.key,
      p_shipped: input.seenShipped,
    }),
  )
  // The shipment stands even if the catalogue's cache stays behind.
  refreshProductCatalog(storeId).catch(() => {})
}

export async function listWholesaleInvoices(storeId: string) {
  await setStoreContext(storeId)
  const rows = backendClient
    .from('b2b_invoices')
    .select(
      `id, invoice_number, status, amount, amount_paid, due_date, payment_claimed_at, created_at,
       b2b_buyer_accounts(customers(name, email)), b2b_purchase_orders(id, po_number, status)`,
    )
    .match(inStore(storeId))
  // The nested customer is flattened to a name and an email. An empty name falls through to the
  // email, and null means neither is known. The order stays on the invoice because
  // voidWholesaleInvoice sends its status back.
  return unwrap(await rows.order('created_at', NEWEST_FIRST).limit(DEFAULT_QUERY_CAP)).map(
    ({ b2b_buyer_accounts: buyer, b2b_purchase_orders: order, ...invoice }) => ({
      ...invoice,
      order,
      buyer_name: buyer?.customers?.name || buyer?.customers?.email || null,
      buyer_email: buyer?.customers?.email ?? null,
    }),
  )
}

/** What has come in for an invoice and was not given back, by method. */
export async function getInvoiceReceipts(storeId: string, invoiceId: string) {
  await setStoreContext(storeId)
  // Rows are simply added up, so a refund lowers the total through a negative amount.
  const payments = unwrap(
    await backendClient
      .from('b2b_payments')
      .select('payment_method, amount')
      .match({ ...inStore(storeId), invoice_id: invoiceId })
      .limit(DEFAULT_QUERY_CAP),
  )
  const amountByMethod = new Map<string, number>()
  for (const { payment_method, amount } of payments) {
    // Rounding at each step keeps floating-point remainders out of the sum: 0.1 and 0.2 give 0.3,
    // not 0.30000000000000004.
    amountByMethod.set(payment_method, roundToCents((amountByMethod.get(payment_method) ?? 0) + amount))
  }
  // A method whose money all went back is left out: 50 and -50 by bank come to 0, and bank isn't
  // listed.
  return [...amountByMethod].flatMap(([method, amount]) => (amount > 0 ? [{ method, amount }] : []))
}

/** What was paid for goods that haven't shipped, or may all come back. */
export async function getRefundDue(storeId: string, invoiceId: string) {
  await setStoreContext(storeId)
  // The amount is worked out by the backend; nothing is derived from the receipts above.
  return unwrap(await backendClient.rpc('b2b_refund_due', { p_invoice_id: invoiceId }))
}

interface MoneyMovement {
  invoiceId: string
  amount: number
  method?: string
  /** It is recorded once under this. */
  reference: string
  /** What the form showed as paid. It is refused if somebody else has recorded money since. */
  seenPaid?: number
}

/**
 * Payments and refunds send the same arguments, and which RPC is called decides the direction, so
 * the amount is passed on as given. Without a method it counts as "bank". An undefined seenPaid
 * drops out of the JSON body, so that check gets no figure.
 */
const movementOf = ({ invoiceId, amount, method = 'bank', reference, seenPaid }: MoneyMovement) => ({
  p_invoice_id: invoiceId,
  p_amount: amount,
  p_payment_method: method,
  p_payment_reference: reference,
  p_paid: seenPaid,
})

export async function recordWholesaleInvoicePayment(storeId: string, payment: MoneyMovement) {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('b2b_record_payment', movementOf(payment)))
}

export async function recordWholesaleInvoiceRefund(storeId: string, refund: MoneyMovement) {
  await setStoreContext(storeId)
  unwrap(await backendClient.rpc('b2b_record_refund', movementOf(refund)))
}

/** Refused if the order is no longer as it was shown: what has shipped decides what a void does. */
export async function voidWholesaleInvoice(
  storeId: string,
  { id, order }: { id: string; order?: { status: string } | null },
) {
  await setStoreContext(storeId)
  // An invoice from listWholesaleInvoices can be passed as it is. Without an order no status is
  // sent, so the backend has nothing to compare.
  unwrap(await backendClient.rpc('b2b_void_invoice', { p_invoice_id: id, p_order_status: order?.status }))
}

export async function getWholesaleSummary(storeId: string) {
  await setStoreContext(storeId)
  return unwrap(await backendClient.rpc('b2b_summary', { p_store_id: storeId }))
}

/**
 * The list and summary functions are passed uncalled: each takes just the store id, which
 * wholesaleQuery supplies.
 */
export const wholesaleSummaryQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['summary'], getWholesaleSummary)
export const purchaseOrdersQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['orders'], listWholesalePurchaseOrders)
export const invoicesQuery = (storeId: string) => wholesaleQuery(storeId, ['invoices'], listWholesaleInvoices)

export const quotesQuery = (storeId: string) =>
  wholesaleQuery(storeId, ['quotes'], async () => {
    // Quotes carry only buyer_account_id, so the accounts are loaded along with them to put a name
    // to the buyer.
    const [requests, quotes, accounts] = await Promise.all([
      listWholesaleRfqs(storeId),
      listWholesaleQuotes(storeId),
      listBuyerAccounts(storeId),
    ])
    return { requests, quotes, accounts }
  })
