/*
 * Gives the bell its title, message and link for an event key. A table holds the fixed text and
 * target page of each event, and the functions look the key up there. A key without an entry still
 * gets a title made from the key itself, but an empty message and no link. Order events are worded
 * from the order's own state when the caller passes one; other events have the names of a product,
 * connection or record filled into their fixed text. isOrderEvent and isProductEvent tell which
 * keys can make use of an order or a product name.
 */
import { type CurrencyDescriptor, formatMoney } from '@/foundation/money/money'
import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'
import { CONNECTIONS, integrationPage } from './integration-page'

/**
 * An event whose `to` contains `{id}` needs `otherwise` as well, or an event without a record
 * would link to the bare placeholder. With a function as `to`, `otherwise` is not read, since the
 * function handles a missing record itself.
 */
interface BellEvent {
  title: string
  /**
   * `{product}` stands for the name of the product that it is about, `{connection}` for that of the connection, and
   * `{record}` for a record that is a name itself.
   */
  message: string
  /** The page that handles the event; `{id}` stands for the record that it is about. */
  to: string | typeof integrationPage
  /** The page where the event names no record. */
  otherwise?: string
}

const ORDER = { to: '/orders?order={id}', otherwise: '/orders' }
const RETURN = { to: '/returns?return={id}', otherwise: '/returns' }
const THREAD = {
  to: '/ecommerce?section=messaging&thread={id}',
  otherwise: '/ecommerce?section=messaging',
}
/**
 * Without `{id}` the link is the same whether or not the event names a record.
 */
const REVIEWS = { to: '/ecommerce?section=reviews' }
const INVENTORY = { to: '/inventory' }

/** The events that the bell shows. */
const BELL_EVENTS: Record<string, BellEvent> = {
  order_received: { title: 'New order', message: 'You have a new order to fulfil.', ...ORDER },
  wholesale_order_received: {
    title: 'New wholesale order',
    message: 'A wholesale buyer placed an order.',
    to: '/b2b/purchase-orders',
  },
  payment_received: { title: 'Payment received', message: 'Payment landed for an order.', ...ORDER },
  order_status_changed: {
    title: 'Order updated',
    message: 'The status or payment of an order has changed.',
    ...ORDER,
  },
  high_value_order: {
    title: 'High-value order',
    message: 'A larger-than-usual order came in.',
    ...ORDER,
  },
  payment_unclaimed: {
    title: 'Payment without a sale',
    message: 'A customer has paid, but no sale has this payment. Find its sale or give it back.',
    to: '/sales/history?tab=payments',
  },
  payment_failed: { title: 'Payment failed', message: 'A shopper’s payment attempt failed.', ...ORDER },
  return_requested: {
    title: 'Return requested',
    message: 'A return is awaiting your approval.',
    ...RETURN,
  },
  store_credit_declined: {
    title: 'Store credit declined',
    message: 'A customer asks for a refund of their return instead.',
    ...RETURN,
  },
  message_first: {
    title: 'New customer message',
    message: 'A customer started a new conversation.',
    ...THREAD,
  },
  message_unreplied: {
    title: 'Unanswered message',
    message: 'A customer message is still waiting for a reply.',
    ...THREAD,
  },
  thread_escalated: {
    title: 'Conversation escalated',
    message: 'A conversation was escalated.',
    ...THREAD,
  },
  new_review: { title: 'New review', message: 'A shopper left a review.', ...REVIEWS },
  low_review: {
    title: 'Low-star review',
    message: 'A 1–2 star review needs your attention.',
    ...REVIEWS,
  },
  new_customer: {
    title: 'New customer',
    message: 'A shopper created an account.',
    to: '/customers?customer={id}',
    otherwise: '/customers',
  },
  low_stock: { title: 'Low stock', message: '{product} is running low on stock.', ...INVENTORY },
  out_of_stock: { title: 'Out of stock', message: '{product} has sold out.', ...INVENTORY },
  feed_sync_failed: {
    title: 'Product feed sync failed',
    message: 'A scheduled product-feed import didn’t complete.',
    to: '/integrations?section=catalog-sync',
  },
  channel_sync_failed: {
    title: 'Sales-channel sync failed',
    message: 'A sales-channel sync reported problems.',
    to: '/integrations?section=sales-channels',
  },
  accounting_sync_failed: {
    title: 'Entries missing in QuickBooks',
    message: 'QuickBooks refused entries of your journal, so its books are incomplete.',
    to: '/integrations?section=accounting',
  },
  ads_budget_changed: {
    title: 'Ad budget adjusted',
    message: 'An advertising rule changed the spend on a campaign.',
    to: integrationPage,
  },
  ads_campaign_paused: {
    title: 'Campaign paused',
    message: 'An advertising rule paused a campaign.',
    to: integrationPage,
  },
  ads_routine_action: {
    title: 'Advertising housekeeping',
    message: 'An advertising rule did routine upkeep.',
    to: integrationPage,
  },
  ads_change_held: {
    title: 'Ad change held back',
    message: 'A budget or bid change above your limits waits for your approval.',
    to: integrationPage,
  },
  integration_disconnected: {
    title: 'Integration disconnected',
    message: 'A connected app{connection} stopped syncing: its sign-in expired, or it was withdrawn.',
    to: '/integrations?section={id}',
    otherwise: '/integrations',
  },
  provider_refused: {
    title: 'Payments are failing',
    message: '{record} refuses your store’s key, so your tills can’t take its payments. Enter a valid key.',
    to: '/settings/payment',
  },
  extension_auto_disabled: {
    title: 'Automation switched off',
    message: 'An extension was switched off: it failed repeatedly, or your agency withdrew it.',
    to: '/integrations?section=extensions',
  },
  extension_audit_findings: {
    title: 'Automation review suggestions',
    message: 'Something in your automations needs a decision from you.',
    to: '/integrations?section=extensions',
  },
  workflow_action_taken: {
    title: 'Workflow made a change',
    message: 'A standing workflow changed something in your store.',
    to: '/settings/workflows',
  },
  daily_summary: {
    title: 'Daily summary',
    message: 'Your daily store summary is ready.',
    to: '/reports',
  },
  cost_price_missing: {
    title: 'Products need a cost price',
    message: 'Some products have no cost price, so profit can’t be worked out for them.',
    to: '/inventory/bulk-edit',
  },
  payment_sandbox: {
    title: 'Payments in TEST mode',
    message: 'A payment provider is in test mode — no real money is being taken.',
    to: '/settings/payment',
  },
}

export const BELL_EVENT_KEYS = Object.keys(BELL_EVENTS)

/**
 * These are the keys that spread ORDER above. A key added here skips its fixed message whenever an
 * order is passed, and unless it gets a branch in bellEventMessage it ends up worded like a new
 * order.
 */
const ORDER_EVENTS = new Set([
  'order_received',
  'order_status_changed',
  'payment_received',
  'high_value_order',
  'payment_failed',
])

export const isOrderEvent = (eventKey: string): boolean => ORDER_EVENTS.has(eventKey)

/**
 * Decided by the placeholder in the text, so an event becomes a product event as soon as its
 * message contains `{product}`.
 */
export const isProductEvent = (eventKey: string): boolean =>
  BELL_EVENTS[eventKey]?.message.includes('{product}') ?? false

export function bellEventHref(eventKey: string, recordId: string | null): string | null {
  const event = BELL_EVENTS[eventKey]
  if (!event) return null
  // The function gets the whole record and picks the section out of it: "meta-ads:ID" leads to
  // "/integrations?section=meta-ads".
  if (typeof event.to !== 'string') return event.to(recordId)
  // Record "7" turns "/orders?order={id}" into "/orders?order=7"; without a record the link is
  // "/orders".
  return recordId ? event.to.replace('{id}', recordId) : (event.otherwise ?? event.to)
}

/**
 * Trimmed before it is capitalized, so that the capital falls on a letter: "_ads_budget_changed_"
 * becomes "Ads budget changed".
 */
export function humanizeEventKey(key: string): string {
  const text = humanizeSnakeCase(key).trim()
  return capitalize(text)
}

export const bellEventTitle = (key: string): string => BELL_EVENTS[key]?.title ?? humanizeEventKey(key)

export interface BellOrder {
  order_number: string
  total_amount: number | null
  payment_status: string | null
  order_status: string | null
  store?: { fulfillment_mode: string | null } | null
}

/** What happened, with the order's number and amount or the name of the product or connection where they are known. */
export function bellEventMessage(
  key: string,
  order: BellOrder | undefined,
  currency: CurrencyDescriptor,
  product = 'A product',
  recordId: string | null = null,
) {
  // An order event whose order is not at hand falls back to its fixed text too.
  if (!order || !isOrderEvent(key)) {
    // The whole record has to be a section name here: "accounting" gives " (QuickBooks)", and a
    // record that is not listed leaves the brackets out.
    const connection = CONNECTIONS[recordId ?? '']
    // The product and the record are put in through functions because `replace` gives "$"
    // sequences in a plain string a special meaning, which would garble a name that contains one.
    return (BELL_EVENTS[key]?.message ?? '')
      .replace('{product}', () => product)
      .replace('{connection}', connection ? ` (${connection})` : '')
      .replace('{record}', () => recordId ?? '')
  }
  // From here on the order of the checks decides the wording, as several of them can hold for the
  // same order.
  const { order_number: number, payment_status: status, order_status } = order
  const amount = formatMoney(order.total_amount, currency)
  if (key === 'payment_failed') return `Payment failed on ${number} (${amount}).`
  // Comes before the checks below because this event tells both states side by side: "delivered"
  // with "partially_refunded" reads "delivered, partially refunded". A state that is null is left
  // out together with its comma.
  if (key === 'order_status_changed') {
    return `${number} · ${amount} ${[order_status, status].filter(Boolean).join(', ').replace('_', ' ')}.`
  }
  // Ahead of the payment checks, so that a cancelled order is not called ready to fulfil, even
  // when its payment has just arrived.
  if (order_status === 'cancelled') return `${number} · ${amount} cancelled.`
  // Matches both "refunded" and "partially_refunded".
  if (status?.endsWith('refunded')) return `${number} · ${amount} ${status.replace('_', ' ')}.`
  // An order that is already on its way must not be announced as ready to fulfil.
  if (order_status === 'shipped' || order_status === 'delivered')
    return `${number} · ${amount} ${order_status}.`
  // An order without a store, or with another mode, counts as one that the merchant ships.
  const next = order.store?.fulfillment_mode === 'operator' ? 'the marketplace ships it' : 'ready to fulfil'
  // The event itself says that the money came in, so the payment status is not consulted: a
  // "pending" order still reads as received.
  if (key === 'payment_received') return `${amount} received for ${number} — ${next}.`
  // Left for `order_received` and `high_value_order`. A payment status other than "paid", null
  // included, reads as awaiting payment.
  return `${number} · ${amount} ${status === 'paid' ? `paid — ${next}.` : 'awaiting payment.'}`
}
