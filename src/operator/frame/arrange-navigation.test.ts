/*
 * Checks the path lookup that guards pages and the arrangement of the sidebar, both against the
 * real navigation entries and the marketplace's default flags.
 */
import { expect, test } from 'vitest'
import { DEPLOYMENT_MODE_DEFAULTS } from '@/foundation/deployment/deployment-flags'
import type { OperatorRoute } from '../operator-route'
import { arrangeNavigation, navItemAt, requiredFlag } from './arrange-navigation'

const labels = (entries: { label: string }[]) => entries.map(({ label }) => label)

// The cases cover subpaths, a longer word that merely starts like an entry, letter case with a
// trailing slash, and a flag that comes from brellixOnly.
test.each([
  ['/super/profile', undefined, undefined],
  ['/super/merchants/abc', 'merchant_admin', undefined],
  ['/super/merchantsx', undefined, undefined],
  ['/super/ADMINS/', 'operator_admin', undefined],
  ['/super/agencies', 'agency_admin', undefined],
  ['/super/quarro/users/x', 'quarro_admin', 'quarro.enabled'],
  ['/super/infra', 'observability', 'infra.show_health_metrics'],
])('%s asks for the capability %s and the flag %s', (path, capability, flag) => {
  const item = navItemAt(path)
  expect([item?.capability, requiredFlag(item)]).toEqual([capability, flag])
})

test('every page but the dashboard and the profile has a menu entry, whose capability guards it', () => {
  // Collects the routes of every sibling folder, so a new page without a guarded entry fails this
  // test by name.
  const routes = import.meta.glob<OperatorRoute[]>('../*/routes.ts', { eager: true, import: 'default' })
  const paths = Object.values(routes).flatMap((pages) => pages.map(({ path }) => path))
  // The dashboard's path is empty. The profile has no entry of its own, so it finds no capability
  // either.
  const open = paths.filter((path) => !navItemAt(`/super/${path}`)?.capability)
  expect(open.sort(), 'pages that navigation.ts gives no capability').toEqual(['', 'profile'])
})

test('a group that flags leave with one entry becomes a plain link, after the ungrouped ones', () => {
  // With health metrics off, Platform keeps only Developer Apps; with the marketplace on, Agencies
  // keeps only Wholesale Conversions. Both then follow Support, which has no group.
  const flags = { ...DEPLOYMENT_MODE_DEFAULTS.marketplace, 'infra.show_health_metrics': false }
  const { pinned, groups, loose } = arrangeNavigation(['all'], flags)
  expect(labels(pinned)).toEqual(['Dashboard', 'Merchants'])
  expect(labels(groups[0]?.items ?? [])).toEqual(['Applications', 'Onboarding Templates', 'Listing Reviews'])
  expect(labels(loose)).toEqual(['Support', 'Wholesale Conversions', 'Developer Apps'])
})

test('a marketplace to which an agency has applied offers the pages on which it is approved and taken live', () => {
  const { groups } = arrangeNavigation(['all'], DEPLOYMENT_MODE_DEFAULTS.marketplace, true)
  const agencies = groups.find(({ label }) => label === 'Agencies')
  expect(labels(agencies?.items ?? [])).toEqual(['Agencies', 'Agency Applications', 'Wholesale Conversions'])
})

// Null stands for capabilities not yet known, and the dashboard is the only entry that asks for
// none.
test('while the capabilities load, only the dashboard shows', () => {
  const { pinned, groups, loose } = arrangeNavigation(null, DEPLOYMENT_MODE_DEFAULTS.marketplace)
  expect(labels([...pinned, ...groups, ...loose])).toEqual(['Dashboard'])
})
