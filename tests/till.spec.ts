/*
 * Drives the sales page in a browser and then checks what the sale left in the database. Each test
 * opens a till of its own, shelves its goods, signs in at the new-sale page, fills the cart by
 * scanning and pays in cash. The expected sums build on one another, so a changed price, quantity
 * or offer shifts the figures after it. Stock is compared last, once the page has confirmed the
 * sale.
 */
import type { Page } from '@playwright/test'
import { expect, expectAccessible, signIn, test } from './journey.ts'
import { scan } from './scanner.ts'
import { expectStock, lastSale, openTill, shelve } from './shop.ts'

const cart = (page: Page) => page.getByRole('region', { name: 'Shopping Cart' })
const summary = (page: Page) => page.getByRole('form', { name: 'Sales Summary' })

test('a cash sale with change, by scanner and keyboard alone, and the next customer', async ({ page }) => {
  const store = await openTill()
  // Soap is found by a barcode that its pieces share, the drill by a code for each piece, and the
  // tea by name.
  const goods = await shelve(store, [
    { name: 'Soap', price: 120.5, barcode: '6001000000001' },
    { name: 'Drill', price: 4000, units: ['UNIT0001', 'UNIT0002'] },
    { name: 'Green Tea', price: 300 },
  ])
  await signIn(page, store, '/sales/new')
  const search = page.getByRole('searchbox', { name: 'Search products' })
  // Nothing in this test clicks, so the focus has to be in the search box from the start and come
  // back to it after each step.
  await expect(search).toBeFocused()
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()

  // Two scans of the same barcode add up: 2 × 120.50 + 4,000 = 4,241.
  await scan(page, '6001000000001', '6001000000001', 'UNIT0002')
  await expect(cart(page)).toContainText('KSh 4,241.00')
  await expect(search).toBeFocused()
  await expect(search).toHaveValue('')
  // A unit code stands for one single piece, so a second scan is turned down where the soap's
  // barcode raised the quantity.
  await scan(page, 'UNIT0002')
  await expect(page.getByText('Barcode UNIT0002 already in cart')).toBeVisible()

  await page.keyboard.type('green')
  await page.keyboard.press('Enter')
  await expect(cart(page)).toContainText('KSh 4,541.00')
  // The last line is to be three of them.
  await page.keyboard.press('*')
  await page.keyboard.type('3')
  await page.keyboard.press('Enter')
  // Two more teas at 300 raise 4,541 to 5,141.
  await expect(cart(page)).toContainText('KSh 5,141.00')
  await expectAccessible(page)
  // The cart has to outlive a reload, with the quantity that was just changed.
  await page.reload()
  await expect(cart(page)).toContainText('KSh 5,141.00')
  await expect(search).toBeFocused()

  // With the search box empty, Enter leads on to the payment, where the sum due is already filled
  // in.
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Cash Amount')).toBeFocused()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('5141.00')
  await expectAccessible(page)
  // The typed digits replace the 5141.00 in the field instead of joining it: 6,000 − 5,141 = 859.
  await page.keyboard.type('6000')
  await expect(summary(page)).toContainText('KSh 859.00')
  // One thing more: a code is no amount, and the cart is as it was.
  await page.waitForTimeout(150)
  // The focus is still in the cash field here. The code has to land in the cart as a third soap,
  // 5,141 + 120.50 = 5,261.50.
  await scan(page, '6001000000001')
  await expect(cart(page)).toContainText('KSh 5,261.50')
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Cash Amount')).toHaveValue('5261.50')
  await page.keyboard.type('6000')
  // The wait starts before the key that completes the sale, or a quick download could be missed.
  // It is awaited further down, when the sale's id is known.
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
  // Three soaps were sold and seven remain; of the two drills one is left.
  await expectStock(store, goods('Soap'), 7)
  await expectStock(store, goods('Drill'), 1)
  // The sold unit is gone from the till's goods: the same code that was scanned into the cart
  // before now finds nothing.
  await scan(page, 'UNIT0002')
  await expect(page.getByText('Product not found')).toBeVisible()
})

test('a known customer gets every offer, and what none of them pays is paid in cash', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [
    { name: 'Beans', price: 1000, barcode: '6001000000002' },
    { name: 'Filters', price: 200, barcode: '6001000000003' },
  ])
  const { client, id: store_id } = store
  // Shared by both promotions and the campaign. The dates lie so far apart that the offers run on
  // whatever day the test does.
  const running = { store_id, status: 'active', start_date: '2020-01-01', end_date: '2999-12-31' }
  // Awaits an insert, stops the test at once if the database refused it, and returns the new row's
  // id. The empty string merely satisfies the type, as a missing row fails the expectation first.
  const owned = async (answer: PromiseLike<{ data: { id: string } | null; error: unknown }>) => {
    const { data, error } = await answer
    expect(error).toBeNull()
    return data?.id ?? ''
  }
  // Prices are without tax here, so the 16 % is added after the discounts have been taken off.
  await client
    .from('tax_settings')
    .update({ default_tax_rate: 16, prices_include_tax: false })
    .match({ store_id })
  const customer_id = await owned(
    client
      .from('customers')
      .insert({ store_id, name: 'Nia Otieno', email: 'nia@mail.test' })
      .select()
      .single(),
  )
  // The card is tied to the customer, which is why the page can offer it as soon as she is chosen,
  // without its code being typed.
  const card = await owned(
    client
      .from('gift_cards')
      .insert({ store_id, customer_id, code: 'NIA-500', value: 500, balance: 500, expiry_date: '2999-12-31' })
      .select()
      .single(),
  )
  await owned(
    client
      .from('promotions')
      .insert({ ...running, name: 'Tenth off', type: 'discount', value: '10%', min_purchase: 0 })
      .select()
      .single(),
  )
  await owned(
    client
      .from('promotions')
      .insert({
        ...running,
        name: 'Filters on us',
        type: 'bogo',
        value: 'KSh 200',
        min_purchase: 0,
        bogo_required_products: [{ productId: goods('Beans').product, quantity: 1 }],
        bogo_free_products: [{ productId: goods('Filters').product, quantity: 1 }],
      })
      .select()
      .single(),
  )
  // The discount of 80 fits into the budget of 100. The id is kept to read afterwards how much was
  // spent.
  const campaign = await owned(
    client
      .from('campaigns')
      .insert({
        ...running,
        name: 'Opening week',
        type: 'seasonal',
        discount_type: 'fixed_amount',
        discount_value: 80,
        budget: 100,
      })
      .select()
      .single(),
  )

  await signIn(page, store, '/sales/new')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, '6001000000002', '6001000000003')
  await expect(cart(page)).toContainText('KSh 1,200.00')
  await page.keyboard.press('Enter')
  // 1,200 less 120 and 80, and 16 % of the rest on top.
  await expect(summary(page)).toContainText('KSh 1,160.00')
  await expect(page.getByText('Filters x 1 (BOGO Free)')).toBeVisible()
  await page.getByLabel('Customer', { exact: true }).click()
  await page.getByPlaceholder('Search by name, email, or phone...').fill('nia@')
  await page.getByRole('option', { name: 'Nia Otieno (nia@mail.test)' }).click()
  await expect(page.getByText('Gift Card Available: KSh 500.00')).toBeVisible()
  // The card's 500 comes off after tax: 1,160 − 500 = 660.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('660.00')
  await expectAccessible(page)

  // Without the campaign it is 80 and its tax more; then she takes it after all.
  const week = page.getByRole('checkbox', { name: 'Opening week - seasonal' })
  await week.uncheck()
  // 1,200 − 120 = 1,080, with 16 % tax 1,252.80, less the card's 500.
  await expect(page.getByLabel('Cash Amount')).toHaveValue('752.80')
  await week.check()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('660.00')
  await summary(page).getByRole('button', { name: 'KSh 700' }).click()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  // Label and amount stand in the page's text without a space between them. 700 − 660 = 40.
  await expect(cart(page)).toContainText('ChangeKSh 40.00')

  // The array has to match in length and order, so the free filter must be a line of its own at
  // price 0, beside the one that was paid for. The total is what remained after the gift card.
  expect(await lastSale(store)).toMatchObject({
    customer_id,
    total: 660,
    tax_amount: 160,
    gift_card_amount: 500,
    sale_items: [
      { quantity: 1, price: 1000 },
      { quantity: 1, price: 200 },
      { quantity: 1, price: 0, items: { isFreeItem: true } },
    ],
  })
  // Both filters leave the shelf, the paid one and the free one.
  await expectStock(store, goods('Filters'), 8)
  expect((await client.from('gift_cards').select('balance').eq('id', card).single()).data?.balance).toBe(0)
  const { data: spent } = await client.from('campaigns').select('budget_spent').eq('id', campaign).single()
  // Taking the campaign off and putting it back must not count its 80 twice.
  expect(spent?.budget_spent).toBe(80)
})
