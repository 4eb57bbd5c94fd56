/*
 * Checks the search for part of a unit code against a real test backend, with one product that has
 * two coded units in a new shop.
 */
import { afterAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
afterAll(() => backend.close())
/**
 * Imported only now, because static imports would be evaluated before `openTestApp` has run.
 */
const { backendClient } = await import('@/foundation/backend/backend-client')
const { getStoreProducts } = await import('@/services/products/product-items')
const { createProductWithAllVariants } = await import('@/services/products/product-service')
const { findByPartOfCode } = await import('./unit-search')

test('part of a code finds the unit: with brackets, as printed on its label, and in small letters', async () => {
  const { id, token } = await openShop(backend, 'Corner')
  actAs(backend, token)
  await backendClient.auth.setSession({ access_token: token, refresh_token: 'unused' })
  const scannedBarcodes = ['(01)09506(21)A', '(01)09506(21)B']
  await createProductWithAllVariants(
    { name: 'Drill' },
    [{ sku: 'D', price: 5, tracking_mode: 'barcode', scannedBarcodes }],
    id,
    crypto.randomUUID(),
  )
  const products = await getStoreProducts(id)
  // Both units contain `506(21)`, so only the last letter tells them apart. The small `b` matches
  // because both sides are lowercased before they are compared.
  for (const typed of ['506(21)B', '506(21)b']) {
    const match = await findByPartOfCode(products, id, typed)
    expect(match.map(({ barcode }) => barcode)).toEqual(['(01)09506(21)B'])
  }
})
