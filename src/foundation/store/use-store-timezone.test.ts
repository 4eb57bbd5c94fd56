/*
 * Checks the zone for a store with one, with a blank one and for no store; the hook runs outside a
 * component because `useCurrentStore` is mocked.
 */
import { expect, test, vi } from 'vitest'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'

/**
 * Hoisted, since Vitest moves the mock that uses it above the imports.
 */
const { open } = vi.hoisted(() => ({ open: { store: null as { timezone: string | null } | null } }))
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => open }))

test.each([
  ["the store's own", { timezone: 'Africa/Nairobi' }, 'Africa/Nairobi'],
  ['the default of a store without one', { timezone: ' ' }, 'America/New_York'],
  ["the device's in a console without a store", null, Intl.DateTimeFormat().resolvedOptions().timeZone],
])('moments are shown in %s', (_, store, zone) => {
  open.store = store
  expect(useStoreTimezone()).toBe(zone)
})
