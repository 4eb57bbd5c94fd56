/*
 * Checks which returns readShopifyReturn accepts for the store "open". The pending string is
 * broken JSON throughout, so the accepted case also proves that lost form choices don't stop a
 * connection.
 */
import { expect, test } from 'vitest'
import { readShopifyReturn } from './shopify-return'

/**
 * Fields given later win. A target of undefined is dropped by JSON.stringify, which yields a state
 * without a target.
 */
const stateOf = (fields: object) =>
  btoa(JSON.stringify({ provider: 'shopify', target: 'ingestion', ...fields }))

test.each([
  ['its own', stateOf({ store_id: 'open' }), { shop: 'tea.myshopify.com', default_category: undefined }],
  ["another store's", stateOf({ store_id: 'other' }), null],
  ["a sales channel's", stateOf({ target: undefined }), null],
  ['an undecodable', '%%%', null],
])('%s return', (_, state, expected) => {
  const query = new URLSearchParams({ code: 'c', shop: 'tea.myshopify.com', state })
  expect(readShopifyReturn(query, 'open', '{broken')).toEqual(expected && expect.objectContaining(expected))
})
