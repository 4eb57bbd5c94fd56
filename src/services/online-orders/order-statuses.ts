/**
 * Lists the statuses of orders and payments, and derives types, labels, checks and select options
 * from them. A status added to a list joins its type by itself, but shows its raw value until it
 * has a label too.
 */
export const ORDER_STATUSES = [
  'pending',
  'confirmed',
  'processing',
  'shipped',
  'delivered',
  'cancelled',
] as const
export const PAYMENT_STATUSES = ['pending', 'paid', 'failed', 'refunded', 'partially_refunded'] as const

export type OrderStatus = (typeof ORDER_STATUSES)[number]
export type PaymentStatus = (typeof PAYMENT_STATUSES)[number]

/**
 * One map serves both lists, which share "pending". Its keys are plain strings, so any stored
 * status can be looked up.
 */
const ORDER_STATUS_LABELS = new Map([
  ['pending', 'Pending'],
  ['confirmed', 'Confirmed'],
  ['processing', 'Processing'],
  ['shipped', 'Shipped'],
  ['delivered', 'Delivered'],
  ['cancelled', 'Cancelled'],
  ['paid', 'Paid'],
  ['failed', 'Failed'],
  ['refunded', 'Refunded'],
  ['partially_refunded', 'Partially refunded'],
])

type Handover = { fulfillment_method: string | null }

/** To a customer who collects the `order`, "shipped" says that it can be picked up. */
export const getOrderStatusLabel = (status: string, order?: Handover) =>
  status === 'shipped' && order?.fulfillment_method === 'pickup'
    ? 'Ready'
    : (ORDER_STATUS_LABELS.get(status) ?? status)

export const isSent = ({ order_status }: { order_status: string | null }) =>
  order_status === 'shipped' || order_status === 'delivered'

/**
 * A missing status counts as unpaid. Refunded orders don't, in full or in part, since their money
 * had come in.
 */
export const isUnpaid = ({ payment_status }: { payment_status: string | null }) =>
  !payment_status || ['pending', 'failed'].includes(payment_status)

/**
 * For an order that is collected, "shipped" keeps its value and gets the label "Ready".
 */
export const statusOptions = (statuses: readonly string[], order?: Handover) =>
  statuses.map((value) => ({ value, label: getOrderStatusLabel(value, order) }))

/** The statuses that a saved message can be written for. */
export const PRESET_STEPS = ORDER_STATUSES.filter((status) => status !== 'pending')
