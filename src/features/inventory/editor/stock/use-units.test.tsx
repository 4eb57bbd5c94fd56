// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'
import { actAs, openTestApp } from '../../../../../backend/testing/app-client.ts'
import { openShop } from '../../../../../backend/testing/shops.ts'

/**
 * The backend, the shop and the acting user have to be ready before the service and the hook are
 * loaded. Static imports would run ahead of these lines, hence the dynamic ones below.
 */
const backend = await openTestApp()
const shop = await openShop(backend, 'Corner')
actAs(backend, shop.token)
const { createProductWithAllVariants } = await import('@/services/products/product-service')
const { useUnits } = await import('./use-units.ts')

afterAll(() => backend.close())

/**
 * Set again at each render of `Units`, so tests must read it afresh after a change instead of
 * keeping its members.
 */
let scanner: ReturnType<typeof useUnits>

function Units({ variantId }: { variantId: string }) {
  const describeDuplicate = (code: string) => `${code} is listed`
  // The variant is saved, so the empty codes and their setter stay unused.
  scanner = useUnits({ storeId: shop.id, variantId, codes: [], onCodesChange: () => {}, describeDuplicate })
  return null
}

test('a unit whose answer was lost is in stock, and scanning it again says so', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const { variantIds } = await createProductWithAllVariants(
    { name: 'Phone' },
    [{ sku: 'PHONE', price: 9, tracking_mode: 'barcode' }],
    shop.id,
  )
  // As in the app while the server is out of reach: lists go on waiting for it, and a scan is answered.
  const client = new QueryClient({ defaultOptions: { queries: { retry: true } } })
  await render(
    <QueryClientProvider client={client}>
      <Units variantId={variantIds[0] ?? ''} />
    </QueryClientProvider>,
  )
  const answering = globalThis.fetch
  const scan = async (code: string, isLost: (method?: string) => boolean) => {
    globalThis.fetch = async (input, init) => {
      // The request reaches the backend before the error is thrown: a unit may be stored although
      // its answer is lost.
      const response = await answering(input, init)
      if (String(input).includes('/barcode_inventory') && isLost(init?.method))
        throw new TypeError('Failed to fetch')
      return response
    }
    await act(async () => scanner.addScannedUnit(code))
    globalThis.fetch = answering
    return takeToasts().map(({ title }) => title)
  }

  // Only the answer to the POST is lost. The look-up that follows finds A in stock, which counts
  // as success.
  expect(await scan('A', (method) => method === 'POST')).toEqual(['Success'])
  // The look-up fails as well, so B is reported as not added although the backend has it.
  expect(await scan('B', () => true)).toEqual(['Could not add B'])
  // B isn't in the list on screen yet, so it isn't taken for a duplicate and goes to the backend
  // again.
  expect(await scan('B', () => false)).toEqual(['Success'])
  await expect.poll(() => scanner.units.map(({ barcode }) => barcode).sort()).toEqual(['A', 'B'])
  expect(await scan('B', () => false)).toEqual(['Duplicate Barcode'])
})

test('a code in other letters is the same unit, and the code of all pieces is none', async () => {
  const ean = '4006381333948'
  const { variantIds } = await createProductWithAllVariants(
    { name: 'Drill' },
    [
      {
        sku: 'DRILL',
        price: 9,
        tracking_mode: 'barcode',
        gtin: ean,
        scannedBarcodes: ['SN-1', 'SN-2', 'sn-2'],
      },
    ],
    shop.id,
  )
  // Done before rendering, so that the list loads with SN-1 already sold.
  await backend.database.query(`update barcode_inventory set status = 'sold' where barcode = 'SN-1'`)
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Units variantId={variantIds[0] ?? ''} />
    </QueryClientProvider>,
  )
  // Duplicates are recognised only among loaded units, so the scans have to wait.
  await expect.poll(() => scanner.units).toHaveLength(3)
  const scan = async (code: string) => {
    await act(async () => scanner.addScannedUnit(code))
    return takeToasts().map(({ title }) => title)
  }
  expect(await scan('Sn-2')).toEqual(['Duplicate Barcode'])
  // A sold unit is no duplicate for the hook. The backend gets the stored spelling, SN-1, and
  // refuses it.
  expect(await scan('sn-1')).toEqual(['Could not add SN-1'])
  expect(await scan(ean)).toEqual([`Could not add ${ean}`])
  // One that the product's record doesn't know.
  expect(await scan('4006381333931')).toEqual(['Is 4006381333931 a serial number?'])
  // The 13-digit code is still the odd one among the serial numbers, but the question isn't
  // repeated: it was not the code just scanned, and more than one unit was listed.
  expect(await scan('SN-3')).toEqual(['Success'])
})
