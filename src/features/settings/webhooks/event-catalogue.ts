/*
 * Holds the webhook event types a user can choose from, grouped under headings, and a shorter list
 * for test events. The hook adds the wholesale group only where B2B is enabled, so the screens
 * that use it offer the same choice. The strings are the identifiers stored in an endpoint's
 * `events`, not display texts.
 */
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'

/**
 * The picker shows the groups in this order and uses `heading` as the React key, so no two groups
 * may share one.
 */
const WEBHOOK_EVENT_GROUPS = [
  {
    heading: 'Orders',
    types: [
      'order.created',
      'order.paid',
      'order.fulfilled',
      'order.shipped',
      'order.cancelled',
      'order.refunded',
      'order.updated',
    ],
  },
  { heading: 'Payments', types: ['payment.succeeded', 'payment.failed', 'payment.refunded'] },
  { heading: 'Customers', types: ['customer.created', 'customer.updated', 'customer.deleted'] },
  {
    heading: 'Inventory',
    types: ['product.created', 'product.updated', 'product.stock_low', 'product.out_of_stock'],
  },
  { heading: 'Cart', types: ['cart.created', 'cart.updated', 'cart.abandoned'] },
  { heading: 'Gift Cards', types: ['gift_card.issued', 'gift_card.redeemed', 'gift_card.expired'] },
  {
    heading: 'Promotions',
    types: ['promotion.applied', 'promotion.created', 'promotion.activated', 'promotion.deactivated'],
  },
  {
    heading: 'Content & Collections',
    types: [
      'collection.created',
      'collection.updated',
      'post.published',
      'lookbook.published',
      'review.approved',
    ],
  },
  {
    heading: 'Store lifecycle',
    types: [
      'store.updated',
      'payment_provider.connected',
      'shipping_provider.connected',
      'channel.connected',
    ],
  },
  { heading: 'Feature availability', types: ['feature.status_changed'] },
  { heading: 'Catalog sync', types: ['feed.sync.completed', 'channel.sync.completed'] },
]

/**
 * Kept apart from the other groups so that it can be left out as a whole.
 */
const WHOLESALE_WEBHOOK_EVENT_GROUP = {
  heading: 'Wholesale (B2B)',
  types: [
    'b2b.rfq.created',
    'b2b.quote.sent',
    'b2b.quote.accepted',
    'b2b.quote.rejected',
    'b2b.po.issued',
    'b2b.po.confirmed',
    'b2b.po.fulfilled',
    'b2b.invoice.issued',
    'b2b.invoice.paid',
    'b2b.invoice.overdue',
    'b2b.credit.threshold_reached',
    'b2b.credit.exhausted',
    'b2b.buyer.on_hold',
    'b2b.buyer.released',
    'b2b.approval.requested',
    'b2b.approval.approved',
    'b2b.approval.rejected',
    'b2b.replenishment.needed',
  ],
}

/**
 * A flat selection from the general groups, without any wholesale type, so it does not depend on
 * whether B2B is enabled.
 */
export const WEBHOOK_TEST_EVENT_TYPES = [
  'order.created',
  'order.paid',
  'order.fulfilled',
  'order.shipped',
  'order.cancelled',
  'payment.succeeded',
  'payment.failed',
  'customer.created',
  'product.created',
  'product.stock_low',
  'cart.abandoned',
  'gift_card.issued',
  'promotion.applied',
  'promotion.activated',
  'collection.created',
  'post.published',
  'review.approved',
  'store.updated',
  'payment_provider.connected',
  'feature.status_changed',
]

/**
 * Joined once when the module loads, so the hook hands out the same array at each render.
 */
const WITH_WHOLESALE = [...WEBHOOK_EVENT_GROUPS, WHOLESALE_WEBHOOK_EVENT_GROUP]

/**
 * Calls a hook itself, so it must be called under the rules of hooks: at the top level of a
 * component or another hook.
 */
export const useWebhookEventGroups = () => (useB2BEnabled() ? WITH_WHOLESALE : WEBHOOK_EVENT_GROUPS)
