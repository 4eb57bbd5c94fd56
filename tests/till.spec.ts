import type { Page } from '@playwright/test'
import { expect, expectAccessible, type FreshStore, openStore, signIn, test } from './journey.ts'
import { scan } from './scanner.ts'

interface Goods {
  name: string
  price: number
  barcode?: string
  stock?: number
  /** Codes of single pieces, for goods that are sold by them. */
  units?: string[]
}

interface Shelved {
  product: string
  variant: string
}

/** Puts goods on a store's shelves. */
async function shelve({ client, id }: FreshStore, goods: Goods[]): Promise<Shelved[]> {
  const shelved: Shelved[] = []
  for (const { name, price, barcode = null, stock = 10, units } of goods) {
    const { data, error } = await client.rpc('create_product_with_variants', {
      p_store_id: id,
      p_product: { name },
      p_variants: [
        {
          sku: name.toUpperCase().replaceAll(' ', '-'),
          price,
          cost_price: 1,
          barcode,
          ...(units ? { tracking_mode: 'barcode', scanned_barcodes: units } : { stock }),
        },
      ],
    })
    if (error) throw new Error(error.message)
    shelved.push({ product: data.product_id, variant: data.variant_ids[0] ?? '' })
  }
  return shelved
}

/** Opens a store whose till takes money in these ways. */
async function openTill(payments: Record<string, unknown> = { cash_instore: true }): Promise<FreshStore> {
  const store = await openStore()
  const { error } = await store.client.rpc('upsert_store_settings', {
    p_table: 'payment_settings',
    p_store_id: store.id,
    p_settings: payments as never,
  })
  if (error) throw new Error(error.message)
  return store
}

const cart = (page: Page) => page.getByRole('region', { name: 'Shopping Cart' })
const summary = (page: Page) => page.getByRole('form', { name: 'Sales Summary' })

/** The newest sale of the store with its lines. */
async function lastSale({ client, id }: FreshStore) {
  const { data, error } = await client
    .from('sales')
    .select('*, sale_items(quantity, price, items)')
    .eq('store_id', id)
    .order('created_at', { ascending: false })
    .limit(1)
    .single()
  if (error) throw new Error(error.message)
  return data
}

const stockOf = async ({ client }: FreshStore, variant: string) =>
  (await client.from('inventory_tracking').select('stock').eq('variant_id', variant).single()).data?.stock

test('a cash sale with change, by scanner and keyboard alone, and the next customer', async ({ page }) => {
  const store = await openTill()
  const [soap, drill] = await shelve(store, [
    { name: 'Soap', price: 120.5, barcode: '6001000000001' },
    { name: 'Drill', price: 4000, units: ['UNIT0001', 'UNIT0002'] },
    { name: 'Green Tea', price: 300 },
  ])
  await signIn(page, store, '/sales/new')
  const search = page.getByRole('searchbox', { name: 'Search products' })
  await expect(search).toBeFocused()
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()

  await scan(page, '6001000000001', '6001000000001', 'UNIT0002')
  await expect(cart(page)).toContainText('KSh 4,241.00')
  await expect(search).toBeFocused()
  await expect(search).toHaveValue('')
  await scan(page, 'UNIT0002')
  await expect(page.getByText('Barcode UNIT0002 already in cart')).toBeVisible()

  await page.keyboard.type('green')
  await page.keyboard.press('Enter')
  await expect(cart(page)).toContainText('KSh 4,541.00')
  // The last line is to be three of them.
  await page.keyboard.press('*')
  await page.keyboard.type('3')
  await page.keyboard.press('Enter')
  await expect(cart(page)).toContainText('KSh 5,141.00')
  await expectAccessible(page)
  await page.reload()
  await expect(cart(page)).toContainText('KSh 5,141.00')
  await expect(search).toBeFocused()

  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Cash Amount')).toBeFocused()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('5141.00')
  await expectAccessible(page)
  await page.keyboard.type('6000')
  await expect(summary(page)).toContainText('KSh 859.00')
  // One thing more: a code is no amount, and the cart is as it was.
  await page.waitForTimeout(150)
  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('KSh 5,261.50')
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Cash Amount')).toHaveValue('5261.50')
  await page.keyboard.type('6000')
  const receipt = page.waitForEvent('download')
  await page.keyboard.press('Enter')

  await expect(page.getByRole('status').filter({ hasText: 'KSh 738.50' }).first()).toBeVisible()
  await expect(cart(page)).toContainText('Your cart is empty')
  await expect(search).toBeFocused()
  const sale = await lastSale(store)
  expect((await receipt).suggestedFilename()).toMatch(new RegExp(`^receipt-${sale.id}-[-\\d]+\\.pdf$`))
  expect(sale).toMatchObject({
    total: 5261.5,
    change: 738.5,
    payment_method: 'cash',
    processed_by_name: 'Ada Owner',
  })
  expect(await stockOf(store, soap?.variant ?? '')).toBe(7)
  expect(await stockOf(store, drill?.variant ?? '')).toBe(1)
  await scan(page, 'UNIT0002')
  await expect(page.getByText('Product not found')).toBeVisible()
})
