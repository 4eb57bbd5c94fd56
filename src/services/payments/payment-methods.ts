/** Where a provider works: in these countries, or with these currencies. */
export interface RegionRule {
  codes: string[]
  /** Parts of country names, in lower case. */
  names: string[]
  currencies: string[]
}

interface PaymentMethodDescription {
  label: string
  /** On the till's button. */
  tillName: string
  /** The customer pays on a page of the provider's, which the till shows as a QR code. */
  isLink?: true
  /** The provider closes that page after a while, and the till waits until then. */
  expires?: true
  /** The till asks for the address to which the provider sends its receipt. */
  receiptEmail?: 'optional' | 'required'
  /** The environment that takes real money. */
  liveEnvironment?: 'live' | 'production'
  /** The names of the keys in the vault, and what a merchant knows them as. */
  credentials?: Record<string, string>
  /** Without it, the provider works everywhere. */
  region?: RegionRule
}

/**
 * The payment methods that a store can switch on, in the order of the till. Till, settings and backend read them here;
 * each has a column of its name in `payment_settings`.
 */
export const PAYMENT_METHODS = {
  cash: { label: 'Cash', tillName: 'Cash' },
  paystack: {
    label: 'Paystack',
    tillName: 'Paystack',
    isLink: true,
    receiptEmail: 'required',
    liveEnvironment: 'live',
    credentials: { paystack_public_key: 'public key', paystack_secret_key: 'secret key' },
    region: {
      codes: ['NG', 'GH', 'ZA', 'KE', 'CI'],
      names: [
        'nigeria',
        'ghana',
        'south africa',
        'kenya',
        "côte d'ivoire",
        'cote d’ivoire',
        "cote d'ivoire",
        'cote d ivoire',
        'ivory coast',
      ],
      currencies: ['NGN', 'GHS', 'ZAR', 'KES', 'XOF'],
    },
  },
  stripe: {
    label: 'Stripe',
    tillName: 'Stripe (International)',
    isLink: true,
    expires: true,
    receiptEmail: 'optional',
    liveEnvironment: 'live',
    credentials: {
      stripe_publishable_key: 'publishable key',
      stripe_secret_key: 'secret key',
      stripe_webhook_secret: 'webhook signing secret',
    },
  },
  paypal: {
    label: 'PayPal',
    tillName: 'PayPal',
    isLink: true,
    liveEnvironment: 'live',
    credentials: { paypal_client_id: 'client ID', paypal_secret: 'secret' },
  },
  mpesa: {
    label: 'M-Pesa',
    tillName: 'M-Pesa (STK Push)',
    liveEnvironment: 'production',
    credentials: {
      mpesa_api_key: 'consumer key',
      mpesa_api_secret: 'consumer secret',
      mpesa_passkey: 'passkey',
    },
    region: { codes: ['KE'], names: ['kenya'], currencies: ['KES'] },
  },
} satisfies Record<string, PaymentMethodDescription>

type Methods = typeof PAYMENT_METHODS
export type PaymentMethod = keyof Methods
/** Those that need an account with a provider. */
export type PaymentProvider = Exclude<PaymentMethod, 'cash'>
export type PaymentCredential = { [Id in PaymentProvider]: keyof Methods[Id]['credentials'] }[PaymentProvider]
export type LinkMethod = {
  [Id in PaymentMethod]: Methods[Id] extends { isLink: true } ? Id : never
}[PaymentMethod]

export const PAYMENT_METHOD_IDS = Object.keys(PAYMENT_METHODS) as PaymentMethod[]
export const PAYMENT_PROVIDERS = PAYMENT_METHOD_IDS.filter((id) => id !== 'cash')

/** One value for each payment method. */
export const forPaymentMethods = <Value>(choose: (method: PaymentMethod) => Value) =>
  Object.fromEntries(PAYMENT_METHOD_IDS.map((id) => [id, choose(id)])) as Record<PaymentMethod, Value>

/** What the till offers: M-Pesa has two kinds there, and customers pay the second to the store's own number. */
export const TILL_METHODS = {
  ...PAYMENT_METHODS,
  mpesa_c2b: { ...PAYMENT_METHODS.mpesa, tillName: 'M-Pesa (Till/Paybill)' },
} satisfies Record<string, PaymentMethodDescription>

export type TillMethod = keyof typeof TILL_METHODS
/** Those that the till takes without a link, each in a way of its own. */
export type DirectMethod = Exclude<TillMethod, LinkMethod>

export const TILL_METHOD_IDS = Object.keys(TILL_METHODS) as TillMethod[]

/** Undefined for a merchant's own provider, and for what only older sales and the online store name. */
export const describePaymentMethod = (id: string): PaymentMethodDescription | undefined =>
  isTillMethod(id) ? TILL_METHODS[id] : undefined

const isTillMethod = (id: string): id is TillMethod => Object.hasOwn(TILL_METHODS, id)
export const isLinkMethod = (id: string): id is LinkMethod => describePaymentMethod(id)?.isLink === true
export const isDirectMethod = (id: string): id is DirectMethod => isTillMethod(id) && !isLinkMethod(id)

/** The method that a merchant switches on for it. */
export const settingOf = (id: TillMethod): PaymentMethod => (id === 'mpesa_c2b' ? 'mpesa' : id)

const OTHER_LABELS: Record<string, string> = {
  card: 'Card',
  bank: 'Bank Transfer',
  ussd: 'USSD',
  qr: 'QR Code',
}

/** Undefined for a merchant's own provider. */
export const knownPaymentLabel = (method: string): string | undefined =>
  describePaymentMethod(method)?.label ?? OTHER_LABELS[method]
