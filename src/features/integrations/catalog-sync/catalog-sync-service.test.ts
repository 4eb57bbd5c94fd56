/*
 * Exercises the catalog sync service against a test backend, using direct SQL to set up or inspect
 * rows. Each test opens its own shop and acts with that shop's token, so the two share the backend
 * but no store.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { actAs, openTestApp } from '../../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../../backend/testing/backend.ts'
import { openShop } from '../../../../backend/testing/shops.ts'

let backend: TestBackend
let service: typeof import('./catalog-sync-service')

beforeAll(async () => {
  backend = await openTestApp()
  // Imported only after the test app is open; an ordinary import at the top would load the service
  // first. The `typeof import` above is a type and loads nothing.
  service = await import('./catalog-sync-service')
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterAll(() => backend.close())

test('a price that one person has taken from the import stays theirs when another changes a different field', async () => {
  const shop = await openShop(backend, 'Corner')
  actAs(backend, shop.token)
  const [source] = await backend.database.query<{ id: string }>(
    `insert into merchant_ingestion_sources (store_id, name, source_type, format) values ($1, 'Feed', 'push', 'json') returning id`,
    [shop.id],
  )
  const id = source?.id ?? ''
  await service.setFieldOwner(shop.id, { id, field: 'price', owner: 'merchant' })
  // Neither call names `stock`, so the expectation also pins its default owner.
  const { field_ownership } = await service.setFieldOwner(shop.id, { id, field: 'tags', owner: 'feed' })
  expect(field_ownership).toMatchObject({ price: 'merchant', tags: 'feed', stock: 'feed' })
})

test('a feed whose save went unanswered is there once, as it was sent last', async () => {
  const shop = await openShop(backend, 'Roastery')
  actAs(backend, shop.token)
  const feed = { id: randomUUID(), name: 'Prices', feed_url: 'https://roastery.example/prices.csv' }
  await service.createSource(shop.id, { ...feed, name: 'Price' })
  // Same id, new name: one row called 'Prices' proves that the second call replaced the first.
  await service.createSource(shop.id, feed)
  const sources = await backend.database.query(
    'select id, name, feed_url from merchant_ingestion_sources where store_id = $1',
    [shop.id],
  )
  expect(sources).toEqual([feed])
})
