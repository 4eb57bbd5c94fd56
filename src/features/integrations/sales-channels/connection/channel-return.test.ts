/*
 * Checks which queries readChannelReturn accepts as a provider's return, with 'ours' as the open
 * store.
 */
import { expect, test } from 'vitest'
import { readChannelReturn } from './channel-return'

const read = (query: Record<string, string>) => readChannelReturn(new URLSearchParams(query), 'ours')
/**
 * Builds the state as the reader expects it: JSON in base64.
 */
const returned = (state: object) => ({ code: 'c', state: btoa(JSON.stringify(state)) })

test.each([
  ['a state that is not JSON', { code: 'c', state: '%%' }],
  ['a state of another store', returned({ provider: 'google', store_id: 'theirs' })],
  ['a state without a provider', returned({ store_id: 'ours' })],
  ['no code', { state: returned({ provider: 'meta' }).state }],
])('%s is dropped', (_, query) => expect(read(query)).toBeNull())

// This state names no store and is still accepted, as only a differing store id is refused.
test('the shop comes from the query where the state has none, and every parameter is passed on', () => {
  const query = { ...returned({ provider: 'shopify' }), shop: 'a.myshopify.com', hmac: 'h' }
  expect(read(query)).toMatchObject({ shop: 'a.myshopify.com', params: query })
})
