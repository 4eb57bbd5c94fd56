/*
 * Holds the rules for an app's form and turns its checked values into the record that is saved.
 * The provider table drives both the wording shown for an interface and the kind that is stored.
 * Form values pass through appSchema first, which trims the texts, and then through appValuesOf,
 * which leaves out what doesn't apply.
 */
import * as z from 'zod'

/** Those without an `option` are not offered in the dialog. */
export const PROVIDER_KINDS = [
  { key: 'PaymentProvider', option: 'A payment method', noun: 'payment methods', kind: 'payment_adapter' },
  {
    key: 'ShippingProvider',
    option: 'A shipping rate source',
    noun: 'shipping rates',
    kind: 'shipping_rates',
  },
  { key: 'TaxProvider', option: 'A tax calculator', noun: 'tax' },
  { key: 'EmailProvider', option: 'An email sender', noun: 'email' },
  { key: 'SmsProvider', option: 'An SMS sender', noun: 'SMS' },
  { key: 'MarketingProvider', option: 'A marketing connection', noun: 'marketing' },
  { key: 'SalesChannelProvider', option: 'A sales channel', noun: 'sales channels' },
  { key: 'AdsProvider', noun: 'advertising' },
  { key: 'AuthProvider', noun: 'sign-in' },
]

const kindOf = (provides: string) => PROVIDER_KINDS.find(({ key }) => key === provides)

/**
 * A key missing from the table is shown as it is, so an interface unknown here still gets a label.
 */
export const providerInterfaceNoun = (key: string) => kindOf(key)?.noun ?? key

export const appSchema = z.object({
  name: z.string().trim(),
  provides: z.string(),
  execution: z.enum(['remote', 'hosted']),
  address: z.string().trim(),
  hasTab: z.boolean(),
  tabName: z.string().trim(),
  installByDefault: z.boolean(),
})

/**
 * The output type, meaning the values after trimming. appValuesOf relies on that: an untrimmed
 * tabName of spaces would be truthy and would win over the app's name.
 */
export type AppForm = z.output<typeof appSchema>

export function appValuesOf({
  name,
  provides,
  execution,
  address,
  hasTab,
  tabName,
  installByDefault,
}: AppForm) {
  // Spreading an empty string or false adds no key, so provides, endpoint_url and the payment
  // fields are absent rather than blank when they don't apply. For example, 'TaxProvider' has no
  // kind in the table and becomes 'automation', and its surface is null even with hasTab ticked.
  // An address typed before switching to 'hosted' is dropped.
  return {
    name,
    kind: kindOf(provides)?.kind ?? 'automation',
    tier: 'function',
    execution,
    install_by_default: installByDefault,
    surface: !provides && hasTab ? { tab: true, name: tabName || name } : null,
    ...(provides && { provides }),
    ...(execution === 'remote' && address && { endpoint_url: address }),
    ...(provides === 'PaymentProvider' && { is_sync: true, fail_mode: 'closed' }),
  }
}
