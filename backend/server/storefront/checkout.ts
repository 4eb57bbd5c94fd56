import type {
  CheckoutQuote,
  ConfirmedCheckout,
  MultiStoreOrderRequest,
  MultiStoreOrderResult,
  QuoteRequest,
} from '../../../src/storefront/orders/checkout-types.ts'
import type { Backend } from '../backend.ts'
import { HttpError } from '../edge-function.ts'
import { checkOrder } from '../extensions/order-check.ts'
import { withoutReason } from '../providers/provider-error.ts'
import {
  canTakePayments,
  isOrderLost,
  makePaymentReference,
  requireAcceptedKey,
  requireProcessor,
  settleOpenPayments,
  settlePayment,
} from './checkout-payments.ts'
import { orderLink } from './order-link.ts'

const SHOPPER = '(select id from marketplace_customers where user_id = $2::uuid)'
/** What a guest has ordered is also theirs once they have signed in. */
const IS_OF_ANOTHER = `(c.shopper_id is not null and c.shopper_id is distinct from ${SHOPPER})`

async function valueOfCall<Value>(backend: Backend, call: string, parameters: unknown[]): Promise<Value> {
  const [row] = await backend.database.query<{ value: Value }>(`select ${call} as value`, parameters)
  if (!row) throw new Error(`${call} gave no answer`)
  return row.value
}

export async function quoteCheckout(
  backend: Backend,
  request: QuoteRequest,
  userId: string | null,
  key?: string,
): Promise<CheckoutQuote> {
  const quote = await valueOfCall<Omit<CheckoutQuote, 'can_pay'>>(
    backend,
    `app.quote_checkout($1::text::jsonb, ${SHOPPER}, $3::uuid)`,
    [JSON.stringify(request), userId, key ?? null],
  )
  return { ...quote, can_pay: canTakePayments(backend) }
}

const ONLY_FOR_SHOPPERS = [
  'store_name',
  'days_ahead',
  'status',
  'threshold',
  'delivery',
  'takes_pickup',
  'pickup',
  'refusal',
  'refused',
  'refused_items',
]

/** Puts each store's share to that store's order checks. A store sees nothing of the other shares. */
async function checkShares(
  backend: Backend,
  key: string,
  request: MultiStoreOrderRequest,
  userId: string | null,
) {
  const shares = await backend.database.query<{ store_id: string; share: object }>(
    `select share ->> 'store_id' as store_id, share - $4::text[] as share
     from jsonb_array_elements(app.quote_checkout($1::text::jsonb, ${SHOPPER}, $3::uuid) -> 'stores') share
     where share ->> 'refusal' is null
       and not exists (select from app.shop_checkouts c
         where request_key = $3 and app.is_bought_cart(c, $1::text::jsonb -> 'items'))`,
    [JSON.stringify(request), userId, key, ONLY_FOR_SHOPPERS],
  )
  const { items: _, ...details } = request
  await Promise.all(
    shares.map(({ store_id, share }) => checkOrder(backend, store_id, { ...details, ...share })),
  )
}

/** Names what the payment has bought: a store may have cancelled its part since. */
const alreadyPaid = (items: string) =>
  new HttpError(
    'already_paid',
    `Your earlier payment for ${items} went through, so that is ordered already. Remove it from your cart unless you want it again.`,
    409,
  )

/**
 * A payment that the browser never heard of, say one approved on the phone after the window had closed, leaves its
 * items in the cart. Neither are they sold again unasked, nor is an order of last week shown as a new one, or that of an
 * account to whoever uses the device after it was signed out.
 */
async function refuseBoughtItems(
  backend: Backend,
  key: string,
  request: MultiStoreOrderRequest,
  userId: string | null,
) {
  const [bought] = await backend.database.query<{ items: string | null }>(
    `select string_agg(distinct i.product_name, ', ') as items
     from app.shop_checkouts c, app.orders_of_checkout(c.id) o join online_order_items i on i.order_id = o.id
     where request_key = $1 and app.is_bought(o)
       and (not app.is_bought_cart(c, $3::text::jsonb) or ${IS_OF_ANOTHER} or app.now() - interval '1 hour' >
         (select max(created_at) from app.checkout_payments where checkout_id = c.id))
       and exists (select from jsonb_array_elements($3::text::jsonb) wanted
         where (wanted ->> 'variant_id')::uuid = i.variant_id)`,
    [key, userId, JSON.stringify(request.items)],
  )
  if (bought?.items) throw alreadyPaid(bought.items)
}

/**
 * The same for an account's cart: the goods may have been paid for on another device. Once the shopper has heard so, what
 * stays in the cart counts as put there anew. Until then the answer may have been lost, and is given again. A page that was
 * opened before an update doesn't say what it has heard: it is answered once, or it could never pay.
 */
async function refuseBoughtInAccount(
  backend: Backend,
  key: string,
  { items }: MultiStoreOrderRequest,
  userId: string | null,
  isTold: boolean | undefined,
) {
  const [bought] = await backend.database.query<{ items: string | null }>(
    `with bought as materialized (
       select c.id, c.product_id from shopping_carts c
       where customer_id = ${SHOPPER} and exists (
           select from jsonb_array_elements($3::text::jsonb) wanted where (wanted ->> 'variant_id')::uuid = c.variant_id)
         and exists (
           select from app.unheard_checkouts(c) k, app.orders_of_checkout(k.id) o
           join online_order_items i on i.order_id = o.id
           where k.request_key <> $1 and i.variant_id = c.variant_id and app.is_bought(o))),
     told as (
       update shopping_carts set created_at = now(), updated_at = now()
       where $4::boolean and id in (select id from bought))
     select string_agg(distinct name, ', ') as items from products where id in (select product_id from bought)`,
    [key, userId, JSON.stringify(items), isTold !== false],
  )
  if (bought?.items && !isTold) throw alreadyPaid(bought.items)
}

/** Finds out whether orders that are about to be replaced have been paid after all. */
async function settleEarlierAttempts(
  backend: Backend,
  key: string,
  request: MultiStoreOrderRequest,
  userId: string | null,
) {
  const earlierPayments = await backend.database.query<{ id: string; is_retry: boolean }>(
    `select id, request_key = $1 and request -> 'items' = $3::text::jsonb and not ${IS_OF_ANOTHER} as is_retry
     from app.shop_checkouts c where status = 'open' and (request_key = $1 or held_for = ${SHOPPER})
       -- What a store has taken up can still be paid.
       or status = 'released' and (request_key = $1 or group_id is not null and held_for = ${SHOPPER})
         and exists (select from app.orders_of_checkout(c.id) o where app.is_taken_up(o))`,
    [key, userId, JSON.stringify(request.items)],
  )
  for (const { id, is_retry } of earlierPayments) {
    const statuses = await settleOpenPayments(backend, id).catch(
      withoutReason('We could not check your earlier payment attempt. Please try again in a moment.'),
    )
    if (is_retry || !statuses.includes('applied')) continue
    // None if the store has refunded or cancelled the order meanwhile.
    const items = await valueOfCall<string | null>(
      backend,
      `(select string_agg(distinct i.product_name, ', ')
        from app.orders_of_checkout($1::uuid) o join online_order_items i on i.order_id = o.id where app.is_bought(o))`,
      [id],
    )
    if (items) throw alreadyPaid(items)
  }
}

export async function placeCheckout(
  backend: Backend,
  key: string,
  request: MultiStoreOrderRequest,
  userId: string | null,
  sender: string,
  /** The shopper has heard that they have paid for some of it already, and pays again. */
  isTold?: boolean,
): Promise<MultiStoreOrderResult> {
  requireProcessor(backend)
  await refuseBoughtItems(backend, key, request, userId)
  await settleEarlierAttempts(backend, key, request, userId)
  await refuseBoughtInAccount(backend, key, request, userId, isTold)
  await checkShares(backend, key, request, userId)
  const reference = makePaymentReference()
  await requireAcceptedKey(backend, reference)
  const order = await valueOfCall<Omit<MultiStoreOrderResult, 'reference' | 'public_key'>>(
    backend,
    `app.place_checkout($3::uuid, $1::text::jsonb, ${SHOPPER}, $4, $5)`,
    [JSON.stringify(request), userId, key, reference, sender],
  )
  const paidOrder = order.is_paid ? await withLinks(backend, order) : order
  return { ...paidOrder, reference, public_key: backend.settings.platformPaystackPublicKey ?? '' }
}

/** The mail with the links may never arrive: guests mistype their address. */
const withLinks = async <Checkout extends ConfirmedCheckout>(backend: Backend, checkout: Checkout) => ({
  ...checkout,
  orders: await Promise.all(
    checkout.orders.map(async (order) => ({ ...order, link: await orderLink(backend, order.id) })),
  ),
})

const notChecked = withoutReason(
  'We could not check your payment just now. Try again: you will not be charged twice.',
)

export async function confirmCheckout(
  backend: Backend,
  key: string,
  reference: string,
): Promise<ConfirmedCheckout> {
  const [payment] = await backend.database.query<{ checkout_id: string; status: string }>(
    `select p.checkout_id, p.status from app.checkout_payments p join app.shop_checkouts c on c.id = p.checkout_id
     where p.reference = $1 and c.request_key = $2`,
    [reference, key],
  )
  if (!payment && (await isOrderLost(backend, reference).catch(notChecked)))
    throw new HttpError(
      'order_lost',
      `Your payment has arrived, but its order was lost on our side. Please don’t pay again: contact us and name the payment ${reference}.`,
      409,
    )
  if (!payment) throw new HttpError('not_found', 'This payment does not belong to these orders.', 404)
  const status =
    payment.status === 'open' ? await settlePayment(backend, reference).catch(notChecked) : payment.status
  if (status === 'open' || status === 'declined')
    throw new HttpError('not_paid', 'The payment has not been completed.', 402)
  const checkout = await valueOfCall<ConfirmedCheckout & { is_paid: boolean }>(
    backend,
    'app.describe_checkout($1::uuid)',
    [payment.checkout_id],
  )
  if (checkout.is_paid)
    return { ...(await withLinks(backend, checkout)), is_paid_twice: status !== 'applied' }
  throw new HttpError(
    'payment_returned',
    'Your orders had expired or changed, or the amount did not match, so the payment is being refunded.',
    409,
  )
}
