/*
 * Follows money and parcels through the operators' console of a marketplace: payouts to sellers,
 * refunds to shoppers, shipping, and what is owed to a store without payouts. Most tests write
 * their store, split, order or refund with the service key, then act as an operator on the page
 * and check what it shows. Rows are found by the store's name or by an order number cut from the
 * store's id. The payout test also opens a second page as the seller, to compare both views of the
 * same payout.
 */
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { chooseOwedStore, signInOperator } from '../support/operator.ts'

test.use({ deploymentMode: 'marketplace' })

test('an operator pays a seller out, who sees the payout under Earnings', async ({
  page,
  browser,
  baseURL,
}) => {
  const store = await openStore('Paid Out')
  // The split is pending, so the cycle run below has something to gather into a payout: 1250.50
  // gross less 100 commission leaves 1150.50 net.
  await connect(keys().service)
    .from('marketplace_order_splits')
    .insert({
      merchant_store_id: store.id,
      gross_amount: 1250.5,
      commission_amount: 100,
      net_amount: 1150.5,
      status: 'pending',
    })
    .throwOnError()
  await signInOperator(page, '/super/payouts', ['money_movement'])
  await page.getByRole('button', { name: 'Run cycle now' }).click()
  // The first button opens a confirmation. The exact name picks the one inside it, because "Run
  // cycle" is also part of "Run cycle now".
  await page.getByRole('button', { name: 'Run cycle', exact: true }).click()
  const row = page.getByRole('row', { name: 'Paid Out' })
  await row.getByText('1,150.5').click()
  await expect(page.getByRole('dialog', { name: 'Order splits' })).toContainText('1,250.5')
  // The open dialog has to go first, or it would stand between the test and the buttons of the
  // row.
  await page.keyboard.press('Escape')
  // On a tablet, what to transfer is in view beside the button.
  await page.setViewportSize({ width: 1024, height: 768 })
  await row.getByRole('button', { name: 'Mark paid' }).scrollIntoViewIfNeeded()
  // A ratio of 1 means that the whole amount is visible, not just an edge of it, once the button
  // has been scrolled to.
  await expect(row.getByText('1,150.5')).toBeInViewport({ ratio: 1 })
  await row.getByRole('button', { name: 'Mark paid' }).click()
  await page.getByLabel('Payment reference').fill('TR-9')
  await page.keyboard.press('Enter')
  await expect(row.getByText('paid', { exact: true })).toBeVisible()
  await expectAccessible(page)
  // Marking the payout as paid must reach the splits behind it too, so the dialog is opened once
  // more.
  await row.getByText('1,150.5').click()
  await expect(
    page.getByRole('dialog', { name: 'Order splits' }).getByText('paid', { exact: true }),
  ).toBeVisible()

  // A new page from the browser has its own context and cookies, so the seller's sign-in leaves
  // the operator's session alone. It takes the base URL explicitly, and is closed at the end.
  const seller = await browser.newPage({ baseURL })
  await signIn(seller, store, '/settings/earnings')
  await expect(seller.getByRole('row', { name: 'Commission' })).toContainText('-100.00')
  await expect(seller.getByRole('row', { name: 'Total' })).toContainText('1,150.50')
  await expect(seller.getByText('TR-9')).toBeVisible()

  // Closes the splits dialog, which is still open from before the seller's page was visited.
  await page.keyboard.press('Escape')
  // A payout already marked as paid can still be marked as failed, and the button to pay it is
  // then offered again.
  await row.getByRole('button', { name: 'Mark failed' }).click()
  await page.getByLabel('Reason').fill('Account closed')
  await page.keyboard.press('Enter')
  await expect(row.getByText('failed', { exact: true })).toBeVisible()
  // The bank details are added only now, without a reload, so the payment dialog opened next has
  // to fetch them itself.
  await connect(keys().service)
    .from('invoice_payment_settings')
    .insert({
      store_id: store.id,
      method_name: 'Our bank',
      method_type: 'bank_transfer',
      instructions: '',
      qr_code_data: '',
      display_order: 0,
      account_details: { bank_name: 'Equity', account_number: '0110 2233' },
    })
    .throwOnError()
  await row.getByRole('button', { name: 'Mark paid' }).click()
  await expect(page.getByRole('region', { name: 'Our bank' })).toContainText('0110 2233')
  await expectAccessible(page)
  await seller.close()
})

test('an operator finds the refunds that shoppers are owed, and notes that they are sent', async ({
  page,
}) => {
  const store = await openStore('Sold Back')
  const service = connect(keys().service)
  const order_number = `R-${store.id.slice(0, 8)}`
  const group = await service
    .from('marketplace_order_groups')
    .insert({ group_number: order_number })
    .select('id')
    .single()
    .throwOnError()
  // The order belongs to a group, as one bought through the marketplace does, and the refund below
  // points at the order by its id. That is why the three inserts run in this order.
  const order = await service
    .from('online_orders')
    .insert({
      store_id: store.id,
      order_number,
      total_amount: 800,
      marketplace_order_group_id: group.data.id,
    })
    .select('id')
    .single()
    .throwOnError()
  await service
    .from('refunds')
    .insert({
      store_id: store.id,
      online_order_id: order.data.id,
      amount: 800,
      provider: 'paystack',
      reference: 'ref_8',
      by_platform: true,
    })
    .throwOnError()
  await signInOperator(page, '/super/payouts', ['money_movement'])
  const row = page.getByRole('row', { name: order_number })
  await expect(row).toContainText('KSh 800.00')
  await expectAccessible(page)
  // On a phone, they don't keep the operator from the orders to ship.
  await page.setViewportSize({ width: 390, height: 844 })
  // Setting the size first makes the page load as it would on a phone, with the refunds folded
  // away under their heading.
  await page.goto('/super/fulfillment')
  const heading = page.getByText(/^Refunds to send/)
  await expect(heading).toBeVisible()
  // Proves that the list starts closed. Without this check, the click on the heading could just as
  // well be closing it.
  await expect(page.getByText(order_number)).toBeHidden()
  await heading.click()
  await expect(page.getByText(order_number)).toBeVisible()
  await expectAccessible(page)
  await page.setViewportSize({ width: 1280, height: 720 })
  // The row locator was made on the payouts page but is looked up again here, so it finds the same
  // order on the fulfillment page.
  await row.getByRole('button', { name: 'Mark as sent' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Mark as sent' }).click()
  // A refund noted as sent leaves the list instead of changing its label.
  await expect(row).toHaveCount(0)
})

test('no order of the demo is listed behind two payouts', async () => {
  const service = connect(keys().service)
  // Nothing is sent yet: the query runs when it is awaited on the next line. Ordering by creation
  // picks the earliest payout.
  const first = service.from('marketplace_payouts').select('period_end').order('created_at').limit(1)
  const { data: payout } = await first.single().throwOnError()
  // A split created at the very moment one period ends could count for that period and for the
  // next one, so none may sit exactly there.
  const { data: onTheEdge } = await service
    .from('marketplace_order_splits')
    .select('id')
    .eq('created_at', payout.period_end)
    .throwOnError()
  expect(onTheEdge).toEqual([])
})

/** A store that leaves shipping to the platform, with one order. */
async function openHandsOff(
  order: { shipping_address?: { line1: string }; payment_status?: 'refunded' } = {},
) {
  const store = await openStore('Hands Off')
  const service = connect(keys().service)
  const order_number = `F-${store.id.slice(0, 8)}`
  await service.from('stores').update({ fulfillment_mode: 'operator' }).eq('id', store.id).throwOnError()
  // The spread comes last, so a caller's address or payment status is added to the plain order of
  // 10.
  await service
    .from('online_orders')
    .insert({ store_id: store.id, order_number, total_amount: 10, ...order })
    .throwOnError()
  return { service, order_number }
}

test('an operator ships an order with its tracking number and carrier', async ({ page }) => {
  const { service, order_number } = await openHandsOff({ shipping_address: { line1: 'Kimathi Street 4' } })
  await signInOperator(page, '/super/fulfillment', ['money_movement'])
  const row = page.getByRole('row', { name: order_number })
  await row.getByRole('button', { name: 'Ship' }).click()
  // Enter in an empty tracking field must not ship anything. The check for "pending" further down
  // would fail if it did.
  await page.getByLabel('Tracking number').press('Enter')
  await page.getByRole('dialog').getByRole('button', { name: 'Cancel' }).click()
  await row.getByRole('button', { name: 'Details' }).click()
  await expect(page.getByRole('dialog')).toContainText('Kimathi Street 4')
  await expectAccessible(page)
  await page.keyboard.press('Escape')
  await expect(row).toContainText('pending')

  await row.getByRole('button', { name: 'Ship' }).click()
  // Entries keep the order they are written in. Enter after the tracking number alone must not
  // send the form, since the carrier still has to be filled in; Enter after the carrier ships the
  // order.
  for (const [label, text] of Object.entries({ 'Tracking number': 'KE-7781', Carrier: 'Boda Express' })) {
    await page.getByLabel(label).fill(text)
    await page.keyboard.press('Enter')
  }
  await expect(page.getByText('Order shipped', { exact: true })).toBeVisible()
  await page.getByRole('tab', { name: 'Shipped' }).click()
  await expect(row).toContainText('KE-7781')
  // The tab shows the tracking number, and the carrier is read from the database to prove that the
  // second field was stored as well.
  const shipped = await service.from('online_orders').select('carrier').eq('order_number', order_number)
  expect(shipped.data).toEqual([{ carrier: 'Boda Express' }])
})

test('an operator is offered no order to ship whose buyer has the money back', async ({ page }) => {
  const { order_number } = await openHandsOff({ payment_status: 'refunded' })
  await signInOperator(page, '/super/fulfillment', ['money_movement'])
  const row = page.getByRole('row', { name: order_number })
  await expect(row).toContainText('refunded: don’t ship')
  // The exact list proves that "Ship" is missing, while the order can still be looked at or
  // cancelled.
  await expect(row.getByRole('button')).toHaveText(['Details', 'Cancel'])
  await expectAccessible(page)
})

test('an operator is told that the money of a refund or a cancellation is still to be sent', async ({
  page,
}) => {
  const { service, order_number } = await openHandsOff()
  // The order number makes the reason unique. The page shows its underscore as a space, so
  // "broken_F-1a2b3c4d" is looked up as "broken F-1a2b3c4d".
  const reason = `broken_${order_number}`
  await service.from('marketplace_disputes').insert({ reason }).throwOnError()
  await signInOperator(page, '/super/fulfillment', ['money_movement'])
  await page.getByRole('row', { name: order_number }).getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByText('listed under “Refunds to send”')).toBeVisible()
  await page.goto('/super/disputes')
  await page.getByRole('row', { name: reason.replace('_', ' ') }).click()
  await page.getByLabel(/^Amount/).fill('5')
  await page.getByRole('button', { name: 'Refund buyer' }).click()
  // Both ways of giving money back, cancelling and refunding, have to tell the operator that the
  // transfer is still to be made.
  await expect(page.getByText('sends the buyer no money')).toBeVisible()
})

test('what shoppers paid for a store while there were no payouts is still shown as owed to it', async ({
  page,
}) => {
  await chooseOwedStore(page)
  // The currency may be written in any way before the amount, but no digit may precede it: "KSh
  // 777.77" matches and "KSh 1,777.77" doesn't.
  await expect(page.getByText(/of that time they have paid \D*777\.77 in all, after refunds/)).toBeVisible()
})
