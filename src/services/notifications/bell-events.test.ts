/*
 * Pins down the link, the title and the message that an event gets from its key. The tables pair a
 * key with a record or an order and spell out the expected result. They also cover the fallbacks:
 * an event without a record, a key that has no entry, and an order event whose order is not at
 * hand.
 */
import { expect, test } from 'vitest'
import { bellEventHref, bellEventMessage, bellEventTitle, humanizeEventKey } from './bell-events'

// A null record has to give a page without a leftover `{id}`, and an unknown key gives null rather
// than a guessed page. The older advertising record "abcdef1e-…" starts with letters but has no
// section before a colon, so it must not be read as one.
test.each([
  ['order_received', '7', '/orders?order=7'],
  ['payment_failed', null, '/orders'],
  ['return_requested', '7', '/returns?return=7'],
  ['store_credit_declined', '7', '/returns?return=7'],
  ['message_first', '7', '/ecommerce?section=messaging&thread=7'],
  ['thread_escalated', null, '/ecommerce?section=messaging'],
  ['new_review', '7', '/ecommerce?section=reviews'],
  ['extension_auto_disabled', '7', '/integrations?section=extensions'],
  ['integration_disconnected', 'accounting', '/integrations?section=accounting'],
  ['ads_change_held', 'meta-ads:0b7c3f1e-5d7a-4a51-8e0e-2f1d6f0a9c11', '/integrations?section=meta-ads'],
  // As they were recorded before.
  ['ads_change_held', 'abcdef1e-5d7a-4a51-8e0e-2f1d6f0a9c11', '/integrations'],
  ['daily_summary', null, '/reports'],
  // Not the dialog for products without a price: it would say that nothing needs fixing.
  ['cost_price_missing', null, '/inventory/bulk-edit'],
  ['provider_refused', 'Stripe', '/settings/payment'],
  ['something_else', '7', null],
])('%s about %s opens %s', (key, record, href) => {
  expect(bellEventHref(key, record)).toBe(href)
})

test('an event without a title of its own is named after its key', () => {
  expect(humanizeEventKey('_ads_budget_changed_')).toBe('Ads budget changed')
  expect(bellEventTitle('low_stock')).toBe('Low stock')
})

/**
 * An unpaid, unshipped order; the cases below override just the fields that decide their wording.
 */
const order = {
  order_number: 'ORD-7',
  total_amount: 1234.5,
  payment_status: 'pending',
  order_status: 'pending',
}

test.each([
  ['accounting', 'A connected app (QuickBooks) stopped syncing'],
  [null, 'A connected app stopped syncing'],
])('a lost connection is named: %s', (record, message) => {
  // The currency is a required argument, although this event's message shows no amount.
  const currency = { code: 'KES', symbol: 'KSh' }
  expect(bellEventMessage('integration_disconnected', undefined, currency, undefined, record)).toContain(
    message,
  )
})

// Several cases carry two states at once to fix which one wins: "shipped" beats "paid", and
// "cancelled" beats a payment that came in. A missing total reads as zero, and `low_stock` ignores
// the order it is given.
test.each([
  ['order_received', order, 'ORD-7 · KSh 1,234.50 awaiting payment.'],
  ['high_value_order', { ...order, payment_status: 'paid' }, 'ORD-7 · KSh 1,234.50 paid — ready to fulfil.'],
  [
    'order_received',
    { ...order, payment_status: 'partially_refunded' },
    'ORD-7 · KSh 1,234.50 partially refunded.',
  ],
  ['payment_received', order, 'KSh 1,234.50 received for ORD-7 — ready to fulfil.'],
  [
    'payment_received',
    { ...order, store: { fulfillment_mode: 'operator' } },
    'KSh 1,234.50 received for ORD-7 — the marketplace ships it.',
  ],
  ['payment_received', { ...order, order_status: 'cancelled' }, 'ORD-7 · KSh 1,234.50 cancelled.'],
  [
    'order_received',
    { ...order, payment_status: 'paid', order_status: 'shipped' },
    'ORD-7 · KSh 1,234.50 shipped.',
  ],
  [
    'order_status_changed',
    { ...order, payment_status: 'partially_refunded', order_status: 'delivered' },
    'ORD-7 · KSh 1,234.50 delivered, partially refunded.',
  ],
  ['payment_failed', { ...order, total_amount: null }, 'Payment failed on ORD-7 (KSh 0.00).'],
  ['payment_received', undefined, 'Payment landed for an order.'],
  ['low_stock', order, 'A product is running low on stock.'],
  ['something_else', undefined, ''],
])('%s says what happened', (key, about, message) => {
  expect(bellEventMessage(key, about, { code: 'KES', symbol: 'KSh' })).toBe(message)
})
