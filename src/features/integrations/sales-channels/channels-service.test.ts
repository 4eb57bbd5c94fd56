/*
 * Runs the channel service against a test backend to show that edits of a channel's custom fields
 * merge.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { openShop } from '../../../../backend/testing/shops.ts'

let backend: TestBackend
let service: typeof import('./channels-service')

// The service is imported only after openTestApp has resolved; a static import would load it, and
// its backend client, earlier.
beforeAll(async () => {
  backend = await openTestApp()
  service = await import('./channels-service')
})
afterAll(() => backend.close())

test('two people who choose custom fields for a channel at once keep each other’s', async () => {
  const shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  const { id } = await service.upsertConfig(shop.id, { provider: 'google', custom_field_names: ['roast'] })
  // Both edits start from this list: the first ticks origin, the second unticks roast. Merged, the
  // stored list goes from ['roast', 'origin'] to ['origin'], where plain overwriting would end at
  // [].
  const seen = ['roast']
  await service.updateChannel(shop.id, { id, seen, patch: { custom_field_names: ['roast', 'origin'] } })
  await service.updateChannel(shop.id, { id, seen, patch: { custom_field_names: [] } })
  const stored = await service.updateChannel(shop.id, { id, patch: { target_currency: 'EUR' } })
  expect(stored.custom_field_names).toEqual(['origin'])
})
