/*
 * Checks by table how landing pages are chosen and which redirect targets are accepted, where null
 * means refused.
 */
import { expect, test } from 'vitest'
import { getLandingPath, requestedPath, safeRedirect } from '@/shared/navigation/landing'

// The order of `LANDINGS` decides, not that of the list: `create_sales` beats `view_inventory`.
// Permissions without an entry, such as `view_stores`, lead to the fallback.
test.each([
  [['all'], '/app/dashboard'],
  [['view_settings', 'view_dashboard'], '/app/dashboard'],
  [['create_sales', 'view_inventory'], '/sales/new'],
  [['view_customers', 'view_inventory'], '/inventory'],
  [['view_settings', 'view_customers'], '/customers'],
  [['view_settings'], '/settings'],
  [['view_accounting', 'view_expenses'], '/accounting'],
  [['view_ecommerce', 'manage_ecommerce'], '/orders'],
  [['view_stores'], '/app'],
  [[], '/app'],
])('%j lands on %s', (permissions, path) => {
  expect(getLandingPath(permissions)).toBe(path)
})

test.each([
  ['/orders?order=7#items', '/orders?order=7#items'],
  ['//evil.test', null],
  ['/\\evil.test', null],
  ['/\t/evil.test', null],
  ['https://evil.test', null],
  ['orders', null],
  ['', null],
  [null, null],
])('redirect=%s leads to %s', (target, path) => {
  expect(safeRedirect(target)).toBe(path)
})

// A target that already passes is not decoded, so `50%25` stays as it is. `%2F%2Fevil.test` is
// refused because the check runs again after decoding, and a lone `%` makes decoding throw, which
// gives null.
test.each([
  ['/orders?q=50%25', '/orders?q=50%25'],
  ['%2Finventory%3Ftab%3Dlow', '/inventory?tab=low'],
  ['%2F%2Fevil.test', null],
  ['%', null],
  [null, null],
])('someone who signed in with redirect=%s goes to %s', (target, path) => {
  expect(requestedPath(target)).toBe(path)
})
