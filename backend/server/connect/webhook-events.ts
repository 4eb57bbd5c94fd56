import { CATALOGUE_EVENT_SCOPES, ORDER_EVENT_SCOPES } from '../../../src/services/connect/protocol.ts'

/** The order, catalogue and store events that the consent page announces, with the scopes of which each needs one. */
const FEEDS = [
  {
    needs: ORDER_EVENT_SCOPES,
    types: ['created', 'paid', 'fulfilled', 'shipped', 'cancelled', 'refunded', 'updated'].map(
      (change) => `order.${change}`,
    ),
  },
  {
    needs: CATALOGUE_EVENT_SCOPES,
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

const STORE_EVENT = 'store.updated'

/** Payloads carry the records themselves, so an app gets none that the merchant kept from its keys. */
export function eventsFor(scopes: string[], chosenEvents: string[] | null): string[] {
  const grantedFeeds = FEEDS.filter(({ needs }) => needs.some((scope) => scopes.includes(scope)))
  const types = grantedFeeds.flatMap((feed) => feed.types)
  return [
    ...types.filter((type) => !chosenEvents || chosenEvents.includes('*') || chosenEvents.includes(type)),
    STORE_EVENT,
  ]
}

/**
 * An app gets events of this type only while it holds one of these scopes; null if it needs none. No scope brings it those
 * of other subjects, such as customers and payments, whatever its endpoint subscribes to.
 */
export const scopesForEvent = (type: string): string[] | null =>
  type === STORE_EVENT ? null : (FEEDS.find(({ types }) => types.includes(type))?.needs ?? [])
