/*
 * Fixes the order of the search: an object's own link beats a nested one, and values without https
 * are passed over.
 */
import { expect, test } from 'vitest'
import { findCheckoutLink } from './checkout-link'

test.each([
  [{ data: { checkout_url: 'https://inner' }, link: 'https://outer' }, 'https://outer'],
  [{ url: 'javascript:alert(1)', all: [null, { href: 'HTTPS://second' }] }, 'HTTPS://second'],
  [{ checkout_url: 'http://plain' }, undefined],
])('the checkout link of %j is %s', (output, link) => {
  expect(findCheckoutLink(output)).toBe(link)
})
