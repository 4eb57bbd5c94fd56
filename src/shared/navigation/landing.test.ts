import { expect, test } from 'vitest'
import type { Store } from '@/foundation/backend/records'
import type { StoreMembership } from '@/foundation/users/auth-user'
import { getLandingPath, getUserLandingPath, requestedPath, safeRedirect } from '@/shared/navigation/landing'

test.each([
  [['all'], '/app/dashboard'],
  [['view_settings', 'view_dashboard'], '/app/dashboard'],
  [['create_sales', 'view_inventory'], '/sales'],
  [['view_customers', 'view_inventory'], '/inventory'],
  [['view_settings', 'view_customers'], '/customers'],
  [['view_settings'], '/settings'],
  [['view_reports'], '/sales'],
  [[], '/sales'],
])('%j lands on %s', (permissions, path) => {
  expect(getLandingPath(permissions)).toBe(path)
})

test('a person lands where their place in the open store allows', () => {
  const place = (store_id: string, role: string, permissions: string[], is_active = true) =>
    ({ store_id, role, permissions, is_active, store: {} as Store }) as StoreMembership
  const stores = [
    place('old', 'owner', [], false),
    place('own', 'owner', []),
    place('job', 'staff', ['view_inventory']),
  ]
  const person = { permissions: null, stores }
  expect(getUserLandingPath(person, 'job')).toBe('/inventory')
  expect(getUserLandingPath(person, 'own')).toBe('/app/dashboard')
  expect(getUserLandingPath(person, null)).toBe('/app/dashboard')
  expect(getUserLandingPath({ permissions: ['view_customers'], stores: [] }, null)).toBe('/customers')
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

test.each([
  ['/orders?q=50%25', '/orders?q=50%25'],
  ['%2Finventory%3Ftab%3Dlow', '/inventory?tab=low'],
  ['%2F%2Fevil.test', null],
  ['%', null],
  [null, null],
])('someone who signed in with redirect=%s goes to %s', (target, path) => {
  expect(requestedPath(target)).toBe(path)
})
