/*
 * Drives the dynamic pricing page in a browser, on a store that each test opens for itself.
 * Products, a second tier and a rule for another tier go in through the store's client, while the
 * rules and the rate under test are entered in the page. The first test is one chain: each price
 * it expects follows from the rules that earlier steps saved or switched off, so its steps can't
 * be reordered. The second answers the rate and map requests itself and collects what the page
 * sends, to count the writes.
 */
import { expect, openStore, signIn, test } from '../support/fixtures.ts'
import { shelve } from '../support/shop.ts'

test('a tier rule is made, reopened and previewed, then overridden for two products', async ({ page }) => {
  const store = await openStore()
  await shelve(store, [
    { name: 'Kettle', price: 50 },
    { name: 'Cup', price: 20 },
  ])
  // Tea is the third product, so the tier rule is later said to price 3 products and the override
  // only 2. Its name holds no "large"; the search for that word has to match a variant.
  await store.client
    .rpc('create_product_with_variants', {
      p_store_id: store.id,
      p_product: { name: 'Tea' },
      p_variants: ['SMALL', 'LARGE'].map((sku) => ({ sku, name: sku, price: 5, cost_price: 1, stock: 1 })),
    })
    .throwOnError()
  await signIn(page, store, '/dynamic-pricing')
  await expect(page.getByRole('tab', { name: 'Product Overrides' })).toBeVisible()
  // A tier made after the page has loaded is offered too.
  await store.client
    .from('customer_tiers')
    .insert({ store_id: store.id, name: 'VIP', sort_order: 9 })
    .throwOnError()
  // This rule must stay out of the VIP preview: 30 percent off would bring Kettle to 35, where 45
  // is expected.
  await store.client
    .rpc('save_pricing_rule', {
      p_store_id: store.id,
      p_rule_id: crypto.randomUUID(),
      p_changes: { name: 'Silver', rule_type: 'percentage', discount_value: 30, priority: 1 },
      p_conditions: [{ condition_type: 'customer_tier', value: 'Silver' }],
    })
    .throwOnError()
  const dialog = page.getByRole('dialog')
  await page.getByRole('button', { name: 'Create Rule' }).click()
  await dialog.getByLabel('Value').fill('10')
  await dialog.getByLabel('Customer Tier').selectOption('VIP')
  await dialog.getByRole('button', { name: 'Save Rule' }).click()
  // Anchoring the name to VIP keeps the Silver row out, which has an edit button as well.
  await page.getByRole('row', { name: /^VIP/ }).getByRole('button', { name: 'Edit rule' }).click()
  await expect(dialog.getByLabel('Customer Tier')).toHaveValue('VIP')
  await dialog.getByRole('button', { name: 'Cancel' }).click()

  await page.getByRole('tab', { name: 'Product Overrides' }).click()
  await page.getByLabel('Search products').fill('large')
  await expect(page.getByRole('row', { name: /Tea/ })).toBeVisible()
  await page.getByLabel('Search products').clear()
  await page.getByRole('button', { name: 'Preview as…' }).click()
  await page.getByLabel('Customer Tier').selectOption('VIP')
  const kettle = page.getByRole('row', { name: /Kettle/ })
  const cup = page.getByRole('row', { name: /Cup/ })
  // 50 less 10 percent is 45. Any three-letter currency code is accepted before it.
  await expect(kettle).toContainText(/[A-Z]{3} 45/)
  // Edited from the product's row, the discount opens the tier rule itself, hence the 10.
  await kettle.getByRole('button', { name: 'Edit discount' }).click()
  await expect(dialog.getByLabel('Value')).toHaveValue('10')
  await dialog.getByRole('button', { name: 'Cancel' }).click()

  // Tea stays unchecked, so the new rule covers two products.
  for (const row of [kettle, cup]) await row.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Create Rule' }).click()
  await dialog.getByLabel('Value').fill('50')
  await dialog.getByLabel('Priority').selectOption('1')
  await dialog.getByRole('button', { name: 'Save Rule' }).click()
  // 50 percent off 50 gives 25. Were both rules added up, Kettle would cost 22.50 or 20, so this
  // shows that the override takes the place of the tier rule.
  await expect(kettle).toContainText(/[A-Z]{3} 25/)
  // The next rule is for other products.
  await expect(page.getByRole('row').getByRole('checkbox', { checked: true })).toHaveCount(0)
  // The press is on Cup's row each time, while the prices are read from Kettle's: switching off a
  // rule reaches the other products that it prices, and the question has to say so.
  const removeDiscount = async (scope: string) => {
    await cup.getByRole('button', { name: 'Remove discount' }).click()
    await expect(page.getByRole('alertdialog')).toContainText(scope)
    await page.getByRole('button', { name: 'Switch off' }).click()
  }
  await removeDiscount('for all 2 products that it prices, not only for Cup')
  // With the override off, the tier rule applies again.
  await expect(kettle).toContainText(/[A-Z]{3} 45/)
  await removeDiscount('for all 3 products')
  await expect(kettle).toContainText(/—.*[A-Z]{3} 50/)
  // What is left is for Silver customers.
  await expect(kettle.getByRole('button', { name: 'Remove discount' })).toHaveCount(0)
})

test('a typed rate is stored once, and a region is mapped', async ({ page }) => {
  const store = await openStore()
  // The ring ends on the point where it began, as GeoJSON asks of a polygon.
  const outline = {
    type: 'Polygon',
    coordinates: [
      [
        [0, 44],
        [6, 44],
        [3, 50],
        [0, 44],
      ],
    ],
  }
  // An empty list of rates makes the page start from 0.0000 and leaves the rate to be typed.
  await page.route('**/v6/latest/*', (route) => route.fulfill({ json: { rates: {} } }))
  await page.route('**/search?*', (route) =>
    route.fulfill({ json: [{ name: 'France', display_name: 'France', geojson: outline }] }),
  )
  await page.route(/\/\d+\/\d+\/\d+\.png$/, (route) => route.abort())
  const rates: unknown[] = []
  // Listening starts before sign-in, so that no write goes uncounted. Requests without a body are
  // passed over.
  page.on('request', (request) => {
    if (request.postData()?.includes('manual_rate_override')) rates.push(request.postDataJSON().exchange_rate)
  })
  await signIn(page, store, '/dynamic-pricing?tab=currency')
  await page.getByRole('button', { name: 'Add Currency' }).click()
  await page.getByRole('button', { name: /EUR •/ }).click()
  await expect(page.getByText(/No exchange rate was found/).first()).toBeVisible()
  const card = page.getByRole('region', { name: 'EUR' })
  const rate = card.getByLabel(/Current Rate/)
  await expect(rate).toHaveValue('0.0000')
  await expect(card.getByText(/^No market rate found/)).toBeVisible()
  await card.getByRole('switch', { name: 'Auto-Conversion' }).click()
  // A click marks the rate that stands there.
  await rate.click()
  // Typing key by key, with 90 ms between, gives a page that saves half-typed values the time to
  // do so, which would add entries to the list.
  await page.keyboard.type('0.9', { delay: 90 })
  await rate.press('Enter')
  await expect(rate).toHaveValue('0.9000')

  await card.getByRole('button', { name: 'Add Region' }).click()
  await page.getByLabel('Search for Geographic Area').fill('France')
  await page.getByRole('button', { name: /Has boundary/ }).click()
  await expect(page.getByText('Visualizing boundaries for 1 zone.')).toBeVisible()
  // Checked last, since the focus has left the field by now: a second write on leaving it would be
  // counted too.
  expect(rates).toEqual([0.9])
})
