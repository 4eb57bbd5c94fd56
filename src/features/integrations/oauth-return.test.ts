/*
 * Checks how the query string of a provider's consent page is read: which returns are taken up,
 * how a refusal is worded and which sign-ins count as stray. Throughout, 'open' is the store on
 * screen and 'other' a different one.
 */
import { expect, test } from 'vitest'
import {
  KLAVIYO_VERIFIER_KEY,
  QUICKBOOKS_STORE_KEY,
  readOAuthReturn,
  readRefusal,
  readStray,
} from './oauth-return'

const state = (provider: string, store_id: string) => btoa(JSON.stringify({ provider, store_id, nonce: 'n' }))
/**
 * Both keys are present, so the cases turn on provider and store. Klaviyo is matched against the
 * open store but QuickBooks against the stored 'other', which is why QuickBooks fails for 'open'.
 */
const session = new Map([
  [KLAVIYO_VERIFIER_KEY, 'verifier'],
  [QUICKBOOKS_STORE_KEY, 'other'],
])

test.each<[string, Record<string, string>, string | undefined]>([
  ['Klaviyo, for the open store', { state: state('klaviyo', 'open') }, 'klaviyo'],
  ['Klaviyo, for another store', { state: state('klaviyo', 'other') }, undefined],
  ['Klaviyo, with a stray company id', { state: state('klaviyo', 'open'), realmId: '1' }, 'klaviyo'],
  [
    'QuickBooks, for the store that started it',
    { state: state('quickbooks', 'other'), realmId: '1' },
    'quickbooks',
  ],
  ['QuickBooks, for one that did not', { state: state('quickbooks', 'open'), realmId: '1' }, undefined],
  ['another provider', { state: state('shopify', 'open') }, undefined],
  ['a state that does not decode', { state: '%%%' }, undefined],
  ['a refusal', { state: state('klaviyo', 'open'), error: 'access_denied' }, undefined],
])('a return from %s', (_, query, provider) => {
  // A Map gives undefined for a missing key where browser storage gives null.
  const storage = { getItem: (key: string) => session.get(key) ?? null }
  expect(readOAuthReturn(new URLSearchParams({ code: 'c', ...query }), 'open', storage)?.provider).toBe(
    provider,
  )
})

// The second case has no state, so the provider comes out as an empty string.
test.each([
  [{ error: 'access_denied', state: state('klaviyo', 'open') }, 'klaviyo', /declined/],
  [{ error: 'invalid_scope', error_description: 'Ask for less.' }, '', /^Ask for less\.$/],
])('a refusal is told, with who refused where that is known', (query, provider, reason) => {
  expect(readRefusal(new URLSearchParams(query))).toEqual({ provider, reason: expect.stringMatching(reason) })
})

// Klaviyo is stray even for the open store, because its own reader had the first chance; google is
// stray only for another store.
test.each([
  ['klaviyo', 'open', 'klaviyo'],
  ['google', 'other', 'google'],
  ['google', 'open', null],
])('a return from %s to the store "%s" that nothing has taken is stray: %s', (provider, storeId, stray) => {
  expect(readStray(new URLSearchParams({ code: 'c', state: state(provider, storeId) }), 'open')).toBe(stray)
})
