/** The order, catalogue and store events that the consent page announces, with the scopes of which each needs one. */
const FEEDS = [
  {
    needs: ['orders:read', 'orders:write'],
    types: ['created', 'paid', 'fulfilled', 'shipped', 'cancelled', 'refunded', 'updated'].map(
      (change) => `order.${change}`,
    ),
  },
  {
    needs: ['read', 'write', 'products:read'],
    types: [
      'product.created',
      'product.updated',
      'product.stock_low',
      'product.out_of_stock',
      'collection.created',
      'collection.updated',
    ],
  },
]

/** Payloads carry the records themselves, so an app gets none that the merchant kept from its keys. */
export function eventsFor(scopes: string[], wanted: string[] | null): string[] {
  const granted = FEEDS.filter(({ needs }) => needs.some((scope) => scopes.includes(scope)))
  const types = granted.flatMap((feed) => feed.types)
  return [
    ...types.filter((type) => !wanted || wanted.includes('*') || wanted.includes(type)),
    'store.updated',
  ]
}
