import { openPaymentProcessor } from '../../backend/testing/payment-processor.ts'
import {
  connect,
  expect,
  expectAccessible,
  keys,
  mailTo,
  openStore,
  signIn,
  test,
} from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'

test.use({ deploymentMode: 'marketplace' })

/** A store with two quotes from a supplier: 12 pots at 8.25, and 3 lamps at 41.10. */
async function openBuyer() {
  const buyer = await openStore('Fern & Clay')
  const supplier = `Kiln ${buyer.id.slice(0, 8)}`
  const service = connect(keys().service)
  // The cast only quiets the typed client, so nothing checks at compile time that a row fits its
  // table. The id comes back because the next row refers to it.
  const add = async (table: string, row: object) => {
    const inserted = service.from(table as 'stores').insert(row as never)
    return (await inserted.select('id').single().throwOnError()).data.id
  }
  const contact_email = buyer.email.replace('@', '.supplier@')
  const supplier_id = await add('sourcing_suppliers', {
    display_name: supplier,
    verification_tier: 'verified_documents',
    stripe_connect_account_id: 'acct_kiln',
    contact_email,
  })
  for (const [title, quantity, unit_price] of [
    ['Terracotta pot', 12, 8.25],
    ['Brass lamp', 3, 41.1],
  ]) {
    // Listing, request and quote go in this order, each needing the id of the one before.
    const listing_id = await add('sourcing_listings', { supplier_id, title, currency: 'USD', unit_price })
    const request = { buyer_store_id: buyer.id, listing_id, quantity, status: 'quoted' }
    const rfq_id = await add('sourcing_rfqs', request)
    await add('sourcing_quotes', { rfq_id, quantity, currency: 'USD', unit_price, status: 'sent' })
  }
  return { buyer, supplier, contact_email }
}

test('a paid order is cancelled by the operator’s decision, not by the buyer alone', async ({
  page,
  browser,
  standInFor,
}) => {
  const processor = await openPaymentProcessor()
  await standInFor(['stripe'], processor)
  // The payment page is never loaded. The test tells the processor that the payment named in the
  // path is paid, then sends the browser to the success address the app gave.
  await page.route('https://pay.example/**', (route) => {
    processor.pay(new URL(route.request().url()).pathname.slice(1))
    // Each order opens its own checkout, so the newest session is the one being paid.
    const opened = processor.requests.findLast(({ path }) => path === '/v1/checkout/sessions')
    return route.fulfill({ status: 302, headers: { location: opened?.form.success_url ?? '' } })
  })
  const { buyer, supplier, contact_email } = await openBuyer()
  await signIn(page, buyer, '/procurement?tab=sourcing')
  const press = (name: string | RegExp) => page.getByRole('button', { name, exact: true }).click()
  const order = (goods: string) => page.getByRole('row', { name: goods })
  for (const goods of ['Terracotta pot', 'Brass lamp']) {
    await page.getByRole('tab', { name: 'My Requests' }).click()
    await page.getByRole('button', { name: new RegExp(goods) }).click()
    await press('Accept')
    await press('Accept quote')
    await expect(page.getByText('An order was created')).toBeVisible()
    await page.getByRole('tab', { name: 'My Orders' }).click()
    await order(goods).getByRole('button', { name: 'Pay into escrow' }).click()
    // Waits until this payment is in escrow before the next order is started.
    await expect(order(goods)).toContainText('held')
  }
  await order('Brass lamp').getByRole('button', { name: 'Ask to cancel' }).click()
  await expect(
    page.getByText('Your payment of USD 123.30 stays in escrow until that is decided.'),
  ).toBeVisible()
  // The row and the question have a button of the same name, so this one is sought in the
  // question.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Ask to cancel' }).click()
  await expect(order('Brass lamp')).toContainText('disputed')
  await expectAccessible(page)
  const mail = await mailTo(contact_email, 'Cancellation requested')
  expect(mail.text).toContain('Fern & Clay')

  const desk = await browser.newPage({ baseURL: new URL(page.url()).origin })
  await signInOperator(desk, '/super/disputes', ['money_movement'])
  await desk.getByRole('row', { name: `Brass lamp ${supplier}` }).click()
  // The whole payment is refunded: 3 lamps at 41.10 make 123.30.
  await desk.getByLabel(/^Amount/).fill('123.30')
  await desk.getByRole('button', { name: 'Refund buyer' }).click()
  await desk.getByRole('button', { name: 'Apply' }).click()
  await expect(desk.getByText('Resolution applied: refund')).toBeVisible()
  await desk.close()

  await page.reload()
  await expect(order('Brass lamp')).toContainText('refunded')
  await order('Terracotta pot').getByRole('button', { name: 'Approve receipt' }).click()
  await press('Approve & release')
  await expect(order('Terracotta pot')).toContainText('released')
  // Amounts are in cents, in the order of payment: 12 pots at 8.25 make 9900 for the supplier, and
  // the lamps' 12330 are back with the buyer.
  expect([...processor.payments.values()].map(processor.whereIs)).toEqual([
    { supplier: 9900, buyer: 0, platform: 0 },
    { supplier: 0, buyer: 12330, platform: 0 },
  ])
})
