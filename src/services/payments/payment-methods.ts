/** Where a provider works: in these countries, or with these currencies. */
export interface RegionRule {
  codes: string[]
  /** Parts of country names, in lower case. */
  names: string[]
  currencies: string[]
}

interface MethodDescription {
  /** Its name in the settings, in reports and on receipts. */
  label: string
  /** On the till's button. */
  tillName: string
  /** Below its name in the settings. */
  description: string
  /** Beside its name in the settings. The till shows a card for every method with a page. */
  icon: 'bank' | 'card' | 'cash' | 'phone' | 'wallet'
  /** The customer pays on a page of the provider's, which the till shows as a QR code. */
  page?: {
    /** What the cashier reads if there is no page, and no reason either. */
    failure: string
    /** The provider closes the page after a while, and the till waits until then. */
    expires?: true
    /** The till asks for the address to which the provider sends its receipt. */
    receiptEmail?: 'optional' | 'required'
  }
  /** Without it, the method works everywhere. */
  region?: RegionRule
}

/** A key to the merchant's account, which the backend keeps in its vault. */
export interface CredentialDescription {
  label: string
  /** `{environment}` stands for the chosen one, as it does in the hint. */
  placeholder: string
  hint?: string
  /** It is hidden while it is typed. */
  isSecret?: true
  /** Customers can pay without it. */
  isOptional?: true
}

type Environment = 'test' | 'sandbox' | 'live' | 'production'

interface ProviderDescription extends MethodDescription {
  /** Where the backend asks it; `test` is for those that take no real money on another host. */
  hosts: { live: string; test?: string }
  /** What the provider calls the two. */
  environments: { test: Environment; live: Environment }
  /** By their columns in `payment_settings`, without `_vault_id`. */
  credentials: Record<string, CredentialDescription>
  /** The merchant may have it charge another currency than the store's. */
  choosesCurrency?: true
}

/** Those that need an account with a provider. */
const PROVIDERS = {
  paystack: {
    label: 'Paystack',
    tillName: 'Paystack',
    description: 'Cards and local methods via your own Paystack account. Funds settle to you directly.',
    icon: 'bank',
    page: { failure: 'Failed to initialize Paystack transaction', receiptEmail: 'required' },
    hosts: { live: 'https://api.paystack.co' },
    environments: { test: 'test', live: 'live' },
    credentials: {
      paystack_public_key: {
        label: 'Public Key',
        placeholder: 'pk_{environment}_...',
        hint: 'Starts with pk_{environment}_',
      },
      paystack_secret_key: {
        label: 'Secret Key',
        placeholder: 'sk_{environment}_...',
        hint: 'Encrypted and stored securely.',
        isSecret: true,
      },
    },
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
    description: 'Cards, wallets and 100+ methods. Funds settle to your own Stripe account.',
    icon: 'card',
    page: {
      failure: 'Failed to create Stripe checkout session',
      expires: true,
      receiptEmail: 'optional',
    },
    hosts: { live: 'https://api.stripe.com' },
    environments: { test: 'test', live: 'live' },
    credentials: {
      stripe_publishable_key: {
        label: 'Publishable Key',
        placeholder: 'pk_{environment}_...',
        hint: 'Starts with pk_{environment}_',
      },
      stripe_secret_key: {
        label: 'Secret Key',
        placeholder: 'sk_{environment}_...',
        hint: 'Encrypted and stored securely.',
        isSecret: true,
      },
      stripe_webhook_secret: {
        label: 'Webhook Signing Secret',
        placeholder: 'whsec_...',
        hint: 'From your Stripe webhook endpoint. Starts with whsec_',
        isSecret: true,
        isOptional: true,
      },
    },
    choosesCurrency: true,
  },
  paypal: {
    label: 'PayPal',
    tillName: 'PayPal',
    description: 'Buyers pay in a PayPal popup. Defaults to your store currency.',
    icon: 'wallet',
    page: { failure: 'Failed to create PayPal order' },
    hosts: { live: 'https://api-m.paypal.com', test: 'https://api-m.sandbox.paypal.com' },
    environments: { test: 'sandbox', live: 'live' },
    credentials: {
      paypal_client_id: {
        label: 'Client ID',
        placeholder: 'Your PayPal app Client ID',
        hint: 'Used by the PayPal buttons. Stored securely.',
      },
      paypal_secret: {
        label: 'Secret',
        placeholder: 'Your PayPal app Secret',
        hint: 'Encrypted and stored securely.',
        isSecret: true,
      },
    },
    choosesCurrency: true,
  },
  mpesa: {
    label: 'M-Pesa',
    tillName: 'M-Pesa (STK Push)',
    description:
      'Accept M-Pesa via STK Push (automated prompt) and/or C2B (customers pay your Till/Paybill directly).',
    icon: 'phone',
    hosts: { live: 'https://api.safaricom.co.ke', test: 'https://sandbox.safaricom.co.ke' },
    environments: { test: 'sandbox', live: 'production' },
    credentials: {
      mpesa_api_key: { label: 'Consumer Key', placeholder: 'Your Daraja consumer key', isSecret: true },
      mpesa_api_secret: {
        label: 'Consumer Secret',
        placeholder: 'Your Daraja consumer secret',
        isSecret: true,
      },
      mpesa_passkey: { label: 'Passkey', placeholder: 'Your STK passkey', isSecret: true },
    },
    region: { codes: ['KE'], names: ['kenya'], currencies: ['KES'] },
  },
} satisfies Record<string, ProviderDescription>

/**
 * The payment methods that a store can switch on, in the order of the till. Till, settings and backend read them here;
 * each has a column of its name in `payment_settings`.
 */
export const PAYMENT_METHODS = {
  cash: {
    label: 'Cash',
    tillName: 'Cash',
    description:
      'Accept cash at the counter (in-store) and, if you choose, as cash-on-delivery online. No setup required.',
    icon: 'cash',
  },
  ...PROVIDERS,
} satisfies Record<string, MethodDescription>

type Providers = typeof PROVIDERS
export type PaymentMethod = keyof typeof PAYMENT_METHODS
export type PaymentProvider = keyof Providers
export type PaymentCredential = {
  [Id in PaymentProvider]: keyof Providers[Id]['credentials']
}[PaymentProvider]
type ProviderWith<Trait> = {
  [Id in PaymentProvider]: Providers[Id] extends Trait ? Id : never
}[PaymentProvider]
export type LinkMethod = ProviderWith<{ page: object }>
export type CurrencyChooser = ProviderWith<{ choosesCurrency: true }>

export const PAYMENT_METHOD_IDS = Object.keys(PAYMENT_METHODS) as PaymentMethod[]
export const PAYMENT_PROVIDERS = Object.keys(PROVIDERS) as PaymentProvider[]
export const CURRENCY_CHOOSERS = PAYMENT_PROVIDERS.filter(
  (id): id is CurrencyChooser => 'choosesCurrency' in PROVIDERS[id],
)

/** The keys of all providers. */
export const PAYMENT_CREDENTIALS = Object.fromEntries(
  PAYMENT_PROVIDERS.flatMap((provider) =>
    Object.entries<CredentialDescription>(PROVIDERS[provider].credentials).map(([name, credential]) => [
      name,
      { ...credential, provider },
    ]),
  ),
) as Record<PaymentCredential, CredentialDescription & { provider: PaymentProvider }>
export const PAYMENT_CREDENTIAL_NAMES = Object.keys(PAYMENT_CREDENTIALS) as PaymentCredential[]

/** One value for each of these names. */
export const valuesFor = <Name extends string, Value>(
  names: readonly Name[],
  choose: (name: Name) => Value,
) => Object.fromEntries(names.map((name) => [name, choose(name)])) as Record<Name, Value>

/** What the till offers: M-Pesa has two kinds there, and customers pay the second to the store's own number. */
export const TILL_METHODS = {
  ...PAYMENT_METHODS,
  mpesa_c2b: { ...PAYMENT_METHODS.mpesa, tillName: 'M-Pesa (Till/Paybill)' },
} satisfies Record<string, MethodDescription>

export type TillMethod = keyof typeof TILL_METHODS
/** Those that the till takes without a link, each in a way of its own. */
export type DirectMethod = Exclude<TillMethod, LinkMethod>

export const TILL_METHOD_IDS = Object.keys(TILL_METHODS) as TillMethod[]

/** Undefined for a merchant's own provider, and for what only older sales and the online store name. */
export const describePaymentMethod = (id: string): MethodDescription | undefined =>
  isTillMethod(id) ? TILL_METHODS[id] : undefined

const isTillMethod = (id: string): id is TillMethod => Object.hasOwn(TILL_METHODS, id)
export const isLinkMethod = (id: string): id is LinkMethod => describePaymentMethod(id)?.page !== undefined
export const isDirectMethod = (id: string): id is DirectMethod => isTillMethod(id) && !isLinkMethod(id)

/** The method that a merchant switches on for it. */
export const settingOf = (id: TillMethod): PaymentMethod => (id === 'mpesa_c2b' ? 'mpesa' : id)

const OTHER_LABELS: Record<string, string> = {
  card: 'Card',
  bank: 'Bank Transfer',
  ussd: 'USSD',
  qr: 'QR Code',
  // The store took the money itself, for an order that was to be paid online.
  store: 'your own account or till',
}

/** Undefined for a merchant's own provider. */
export const knownPaymentLabel = (method: string): string | undefined =>
  describePaymentMethod(method)?.label ?? OTHER_LABELS[method]
