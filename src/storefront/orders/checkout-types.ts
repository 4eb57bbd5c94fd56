export type FulfillmentMethod = 'delivery' | 'pickup'
export type CheckoutPaymentMethod = 'mpesa' | 'card'

export interface CheckoutLocation {
  latitude: number
  longitude: number
  /** The middle of a city is near enough for a fee, but nowhere to deliver to. */
  source: 'gps' | 'manual' | 'city'
  /** Which city was chosen. */
  city?: string
}

export interface CheckoutContact {
  fullName: string
  email: string
  phone: string
  address: string
  city: string
  postalCode: string
  country: string
}

export interface QuoteRequest {
  items: { variant_id: string; quantity: number }[]
  fulfillment_method: FulfillmentMethod
  delivery_location: CheckoutLocation | null
  /** A later time that the shopper chose, on the clocks of each store. */
  scheduled_for?: string
}

export interface MultiStoreOrderRequest extends QuoteRequest {
  contact: CheckoutContact
  payment_method: CheckoutPaymentMethod
}

export interface StoreQuote {
  store_id: string | null
  store_name: string | null
  lines: {
    variant_id: string
    product_id: string
    quantity: number
    unit_price: number
    total_price: number
  }[]
  /** The store's own, in which it opens. */
  timezone: string
  /** How far ahead an order can be scheduled; 0 where it can't. */
  days_ahead: number
  status: {
    is_open: boolean
    is_online_enabled: boolean
    can_accept_orders: boolean
    next_open_time: string | null
  } | null
  threshold: { valid: boolean; minimum_required: number; can_proceed_with_fee: boolean } | null
  delivery: { reason: string; distance_meters: number; deliverable: boolean } | null
  shipped_by_marketplace: boolean
  takes_pickup: boolean
  /** Where and when goods are picked up, and whom to ask. */
  pickup: { address: string | null; hours: string | null; phone: string | null; email: string | null } | null
  subtotal: number
  delivery_fee: number
  small_order_fee: number
  tax: number
  /** The part of `tax` that the prices don't include. */
  added_tax: number
  total: number
  /** Why this store's share can't be ordered. */
  refusal: string | null
  /** What is in the way: the store, some items, or the method, so that the other one may do. */
  refused: 'store' | 'items' | 'method' | null
  /** Variants that are sold out, too few, or no longer on sale. */
  refused_items: string[]
}

export interface CheckoutQuote {
  stores: StoreQuote[]
  total: number
  /** False while the platform has no keys for the processor. */
  can_pay: boolean
}

export interface ConfirmedCheckout {
  email: string
  orders: {
    id: string
    order_number: string
    total_amount: number
    store_name: string
    /** Where the order's page is, without an account. */
    link?: string
  }[]
  /** Another payment had come in before this one, which is being refunded. */
  is_paid_twice?: boolean
}

export interface MultiStoreOrderResult extends ConfirmedCheckout {
  /** An earlier attempt turned out to have paid these orders. */
  is_paid: boolean
  /** The sum of the orders' totals, in whole minor units. */
  amount_minor: number
  currency: string
  reference: string
  public_key: string
}
