const CHECKOUT_LINK_KEYS = [
  'checkout_url',
  'redirect_url',
  'authorization_url',
  'payment_url',
  'url',
  'link',
  'href',
]

/** The first https link in a test run's output, depth first. The output is parsed JSON, so it has no cycles. */
export function findCheckoutLink(output: unknown): string | undefined {
  if (typeof output !== 'object' || output === null) return undefined
  const ownLink = CHECKOUT_LINK_KEYS.map((key): unknown => Reflect.get(output, key)).find(
    (value): value is string => typeof value === 'string' && /^https:\/\//i.test(value),
  )
  return ownLink ?? Object.values(output).map(findCheckoutLink).find(Boolean)
}
