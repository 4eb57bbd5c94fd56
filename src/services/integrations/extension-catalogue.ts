// biome-ignore format: one family a line.
export const EXTENSION_TRIGGER_EVENTS: readonly string[] = [
  'order.created', 'order.paid', 'order.fulfilled', 'order.shipped', 'order.cancelled', 'order.updated', 'order.refunded',
  'payment.succeeded', 'payment.failed', 'payment.refunded',
  'customer.created', 'customer.updated',
  'product.created', 'product.updated', 'product.stock_low', 'product.out_of_stock',
  'gift_card.issued', 'gift_card.redeemed', 'gift_card.expired',
  'cart.abandoned', 'feed.sync.completed', 'channel.sync.completed', 'ads.review',
  'promotion.created', 'promotion.activated', 'promotion.deactivated',
  'collection.created', 'collection.updated', 'post.published', 'lookbook.published', 'review.approved',
  'store.updated', 'payment_provider.connected', 'shipping_provider.connected', 'channel.connected', 'feature.status_changed',
]

/** For whoever writes the server that an extension runs on. */
export const MISSED_EVENTS =
  'Events that it misses are sent again for a day, perhaps after newer ones: go by their id and created_at.'

// biome-ignore format: one kind a line.
export const EXTENSION_KINDS = [
  { value: 'automation', label: 'Automation', hint: 'Run a step when something happens in your store.' },
  { value: 'shipping_rates', label: 'Custom shipping rates', hint: 'Test runs only: checkout uses your delivery settings.' },
  { value: 'payment_adapter', label: 'Custom payment', hint: 'Accept payment at the till through your own provider.' },
  { value: 'order_validate', label: 'Order check', hint: 'Approve or block an order before it is placed.' },
] as const

/**
 * Taken from the list's literal values through "as const"; without that the type would widen to
 * string and the label table below would lose its check.
 */
export type ExtensionKind = (typeof EXTENSION_KINDS)[number]['value']

/**
 * Being a full record over the kinds, this fails to compile when a kind is added without a label.
 * Some labels are shorter than those in the list of kinds, so the two are not interchangeable.
 */
export const EXTENSION_KIND_LABELS: Record<ExtensionKind, string> = {
  automation: 'Automation',
  shipping_rates: 'Shipping rates',
  payment_adapter: 'Payment',
  order_validate: 'Order check',
}

/** The kinds that run while a shopper checks out. */
export const SYNC_EXTENSION_KINDS: readonly string[] = ['shipping_rates', 'payment_adapter', 'order_validate']

// biome-ignore format: one interface a line.
export const PROVIDER_INTERFACES = [
  { iface: 'PaymentProvider', label: 'Payment', description: 'Take payment at the till through your own provider.' },
  { iface: 'ShippingProvider', label: 'Shipping', description: 'Checkout uses your delivery settings, whatever is chosen here.' },
  { iface: 'TaxProvider', label: 'Tax', description: 'Calculate tax at the till with your own service.' },
  { iface: 'EmailProvider', label: 'Email', description: 'Send store emails through your own service.' },
  { iface: 'SmsProvider', label: 'SMS', description: 'Send text messages through your own service.' },
  { iface: 'MarketingProvider', label: 'Marketing', description: 'Push events to your own marketing tool.' },
  { iface: 'SalesChannelProvider', label: 'Sales channel', description: 'Sync your catalog to your own channel.' },
] as const

/**
 * Follows the list above, so a new interface needs only its entry there.
 */
export type ProviderInterface = (typeof PROVIDER_INTERFACES)[number]['iface']

/**
 * Keyed by string, so a kind held as plain text can be looked up without a cast. The result may be
 * undefined: "payment_adapter" gives "PaymentProvider", while "automation" and "order_validate"
 * have no default.
 */
export const DEFAULT_PROVIDES_BY_KIND: Partial<Record<string, ProviderInterface>> = {
  shipping_rates: 'ShippingProvider',
  payment_adapter: 'PaymentProvider',
}

/**
 * Points to a stored secret by its vault id and carries no plain value, which is why an extension
 * can hold a list of these. It is also what saving a secret returns.
 */
export interface SecretRef {
  alias: string
  vault_id: string
  masked?: string
}

export interface Extension {
  id: string
  name: string
  tier: 'function' | 'declarative'
  kind: ExtensionKind
  trigger_event: string | null
  /**
   * Plain text rather than ProviderInterface, so a value has to be compared with the known
   * interfaces before it is used as one.
   */
  provides: string | null
  execution: 'hosted' | 'remote'
  code: string | null
  /**
   * Typed unknown, so its shape must be checked before anything is read from it.
   */
  definition: unknown
  endpoint_url: string | null
  endpoint_secret_vault_id: string | null
  is_sync: boolean
  fail_mode: 'open' | 'closed'
  timeout_ms: number | null
  secret_refs: SecretRef[]
  enabled: boolean
  disabled_reason: string | null
  /** Set where this is an agency's app: it can be chosen as a provider, but not edited. */
  agency_extension_id: string | null
}

/**
 * Every field is optional, so the same type serves for a new extension, a patch and the builder's
 * answer. The id is left out because creating and updating pass it beside the draft; the other two
 * omitted fields cannot be set through a draft either.
 */
export type ExtensionDraft = Partial<Omit<Extension, 'id' | 'disabled_reason' | 'agency_extension_id'>>

/**
 * The outcome of a trial run. A failure inside the extension is reported here through the status,
 * so a call that resolves doesn't mean that the run succeeded.
 */
export interface ExtensionTestResult {
  status: 'ok' | 'skipped' | 'error' | 'timeout'
  durationMs?: number
  error?: string
  output?: unknown
  /**
   * Always a list here, whereas the log of a recorded run may be null.
   */
  log: string[]
}
