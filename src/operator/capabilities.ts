/**
 * Lists the capabilities an operator can be given and decides whether the ones held are enough.
 * `as const` keeps each `value` a literal, so the union type follows the list and a new entry here
 * extends it. The check takes what is held as plain strings, because it also accepts 'all', which
 * is not in the list.
 */
export const OPERATOR_CAPABILITIES = [
  {
    value: 'operator_admin',
    label: 'Operator administration',
    description: 'Add or remove operators, and decide what each one can do.',
  },
  {
    value: 'money_movement',
    label: 'Money movement',
    description: 'Commissions, payouts, settlements, disputes and fulfilment.',
  },
  { value: 'broadcasts', label: 'Messages', description: 'Send a notice to agencies, merchants, or both.' },
  {
    value: 'merchant_admin',
    label: 'Merchants',
    description: 'Merchant records, applications and supplier onboarding.',
  },
  {
    value: 'agency_admin',
    label: 'Agencies',
    description: 'Agencies, their applications and wholesale conversions.',
  },
  {
    value: 'catalog_admin',
    label: 'Catalog & orders',
    description: 'Products, orders, customers, merchandising and advertising.',
  },
  { value: 'support_desk', label: 'Support', description: 'Support requests and messaging moderation.' },
  {
    value: 'platform_config',
    label: 'Platform configuration',
    description: 'Branding, storefront settings, operator keys and developer apps.',
  },
  {
    value: 'observability',
    label: 'Monitoring & audit',
    description: 'Infrastructure, error logs and the audit trail.',
  },
  { value: 'quarro_admin', label: 'Quarro', description: 'The Quarro operator surfaces.' },
] as const

export type OperatorCapability = (typeof OPERATOR_CAPABILITIES)[number]['value']

/** `held` is null while it loads. What asks for no capability is open to every operator. */
export function holdsCapability(held: readonly string[] | null, capability?: OperatorCapability): boolean {
  // With `['all']` held, 'broadcasts' passes; with `['support_desk']` it does not. While `held` is
  // null a named capability is refused, so nothing restricted shows before the answer is in.
  return !capability || (held !== null && (held.includes('all') || held.includes(capability)))
}
