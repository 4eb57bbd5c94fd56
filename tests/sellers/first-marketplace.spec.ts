/*
 * Plays one marketplace through from start to end: an operator is appointed, a seller is approved
 * and lists a product, a shopper pays, and the order is shipped, disputed and paid out. Operator,
 * seller and shopper act in separate browser contexts and affect one another through the same
 * running installation. The steps share its data and must keep their order, since later ones look
 * for the application, product or order that earlier ones left behind. The dispute is written
 * straight into the database, while the rest of the trade goes through the pages.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Browser, Page } from '@playwright/test'
import { openProviders } from '../../backend/testing/providers.ts'
import { connect, expect, expectAccessible, keys, mailTo, test } from '../support/fixtures.ts'
import { enterConsole, mailedCode } from '../support/operator.ts'
import { payInWindow } from '../support/payment-window.ts'
import { onHost, openInstallation } from '../support/servers.ts'

/**
 * Where each browser claims to be. The latitude turns up again in the operator's order details, so
 * changing it here means changing the '-1.29' expected there.
 */
const NAIROBI = { latitude: -1.29, longitude: 36.82 }

/** Somebody's own browser, which fails the test on an uncaught error. */
async function openBrowser(browser: Browser): Promise<Page> {
  // A new context shares no cookies or storage with the others, which lets three people be signed
  // in at once. The page can read the geolocation only because the permission is granted along
  // with it.
  const context = await browser.newContext({
    baseURL: process.env.E2E_ADDRESS,
    permissions: ['geolocation'],
    geolocation: NAIROBI,
  })
  const page = await context.newPage()
  // Covers actions such as click and fill; assertions made with expect keep their own timeout.
  page.setDefaultTimeout(30_000)
  page.on('pageerror', (error) => expect(error).toBeUndefined())
  return page
}

/** Opens an account as every newcomer does, and ends at the application. */
async function join(page: Page, person: { name: string; email: string; password: string }) {
  await page.goto('/login')
  await page.getByRole('link', { name: 'Create a store' }).click()
  await page.getByLabel('Your name').fill(person.name)
  await page.getByLabel('Email').fill(person.email)
  await page.getByLabel('Password', { exact: true }).fill(person.password)
  await page.getByRole('button', { name: 'Continue' }).click()
  // The code is fetched only after Continue was clicked, because that click is what causes the
  // mail. The field itself is looked up when fill runs.
  await page.getByLabel('Verification Code').fill(await mailedCode(person.email))
  await page.getByRole('button', { name: 'Verify & Continue' }).click()
  // Waiting for this heading makes sure that the account exists before the caller goes on, for
  // instance to take the installation offline.
  await expect(page.getByRole('heading', { name: 'Apply to sell on the marketplace' })).toBeVisible()
}

/**
 * Kept outside the test so that the hook below can close the installation even when a step fails.
 * It stays undefined if opening failed, hence the optional call.
 */
let installation: Awaited<ReturnType<typeof openInstallation>> | undefined
test.afterEach(() => installation?.close())

test('a marketplace goes from its first operator to its first payout', async ({ browser, standInFor }) => {
  // Ten minutes for all steps together, as they form a single test.
  test.setTimeout(600_000)
  const founder = { name: 'Olive Founder', email: 'olive@baraza.co.ke', password: 'Sunny-day-42' }
  const newcomer = { name: 'Ada Potter', email: 'ada@claypots.co.ke', password: 'Rainy-day-42' }
  const program = await openInstallation('marketplace')
  installation = program
  const providers = await openProviders()

  await test.step('the first operator is appointed', async () => {
    await join(await openBrowser(browser), founder)
    // The script runs as a separate Node process on the folder handed over by offline. Its
    // settings come after the spread of process.env and so win over inherited ones. A non-zero
    // exit code rejects the promise and fails the step. The founder must have joined before,
    // because the script gets nothing but the email to go by.
    await program.offline((folder) =>
      promisify(execFile)(process.execPath, ['scripts/run.mjs', 'operator', founder.email], {
        env: { ...process.env, DATA_DIR: folder, DEPLOYMENT_MODE: 'marketplace', DEMO: 'off' },
      }),
    )
  })
  // A fresh context rather than the one the founder joined in, so the operator signs in after the
  // appointment.
  const operator = await openBrowser(browser)
  const seller = await openBrowser(browser)
  const shopper = await openBrowser(browser)

  await test.step('the operator asks for a review of what new sellers list', async () => {
    await enterConsole(operator, founder, '/super/onboarding-templates')
    await operator.getByRole('button', { name: 'New template' }).click()
    await operator.getByRole('textbox', { name: 'Name', exact: true }).fill('Every seller')
    await operator.getByRole('switch', { name: 'Require a product listing before going live' }).click()
    // Being the default is what ties the template to the newcomer, who is never assigned one by
    // hand in this test.
    await operator.getByRole('switch', { name: 'Set as the default template' }).click()
    await operator.getByRole('button', { name: 'Save template' }).click()
    await expect(operator.getByRole('dialog')).toBeHidden()
  })

  await test.step('a newcomer applies and is approved', async () => {
    await join(seller, newcomer)
    await seller.getByLabel('Business name').fill('Clay Pots')
    await seller.getByRole('button', { name: 'Submit application' }).click()
    await expect(seller.getByText('Your application for Clay Pots is pending review.')).toBeVisible()

    await operator.goto('/super/applications')
    await operator.getByRole('button', { name: 'Approve' }).click()
    // This choice carries the later steps: the mail about shipping, the seller's locked order
    // status and the operator's own shipping all follow from it.
    await operator.getByRole('button', { name: 'Operator-fulfilled' }).click()
    await expect(operator.getByText('Application approved (operator-fulfilled)').first()).toBeVisible()
    expect((await mailTo(newcomer.email, 'Clay Pots')).text).toContain('We ship your orders for you.')
    // The seller's page was loaded before the approval, so it is fetched again instead of being
    // expected to change by itself.
    await seller.reload()
    await expect(seller.getByRole('heading', { name: 'Clay Pots was approved' })).toBeVisible()
    await seller.getByRole('button', { name: 'Open your store' }).click()
    await expect(seller).toHaveURL(/\/app\/dashboard$/)
  })

  await test.step('the seller says where the store is and lists a product', async () => {
    await seller.goto('/settings/onboarding')
    await expect(seller.getByText("Your store isn't live yet")).toBeVisible()
    await expectAccessible(seller)
    await seller.getByRole('link', { name: 'Set place' }).click()
    // The store lies 0.01 degrees of latitude from the shopper at -1.29, roughly 1.1 km, on the
    // same longitude.
    await seller.getByLabel('Latitude').fill('-1.28')
    await seller.getByLabel('Longitude').fill('36.82')
    await seller.getByRole('button', { name: 'Save Location Settings' }).click()
    await expect(seller.getByText('Location settings saved successfully')).toBeVisible()
    await seller.getByRole('button', { name: 'Add Tier' }).click()
    await seller.getByLabel('Tier Name').fill('Nairobi')
    await seller.getByRole('button', { name: 'Create Tier' }).click()
    await expect(seller.getByRole('dialog')).toBeHidden()

    await seller.goto('/inventory')
    await seller.getByRole('button', { name: 'Quick Add' }).click()
    await seller.getByLabel('Product Name').fill('Water Jug')
    await seller.getByLabel(/^SKU/).fill('JUG-1')
    await seller.getByRole('combobox', { name: 'Category', exact: true }).click()
    await seller.getByRole('option', { name: 'Bakery', exact: true }).click()
    await seller.getByLabel(/^Selling Price/).fill('900')
    await seller.getByLabel(/^Cost Price/).fill('400')
    await seller.getByLabel('Stock Quantity').fill('5')
    await seller.getByRole('button', { name: 'Add Product', exact: true }).click()
    // Looks inside the main area only, so a notice shown elsewhere on the page can't pass for the
    // listed product.
    await expect(seller.getByRole('main').getByText('Water Jug')).toBeVisible()
    await seller.goto('/settings/onboarding')
    await seller.getByRole('button', { name: 'Submit products for review' }).click()
    await expect(seller.getByText('Your products are under review.')).toBeVisible()
  })

  await test.step('the listing passes its review', async () => {
    // The shop must still be empty although the product exists and was submitted. Without this
    // check, finding the jug later wouldn't show that the review had held it back.
    await shopper.goto(onHost('shop', '/products'))
    await expect(shopper.getByText('No products found')).toBeVisible()
    await operator.goto('/super/listing-reviews')
    await operator.getByRole('row', { name: 'Clay Pots' }).getByRole('button', { name: 'Review' }).click()
    // No verdict is picked in the form; submitting it as it opens has to end in an approval.
    await operator.getByRole('button', { name: 'Submit review' }).click()
    await expect(operator.getByText('Status: approved').first()).toBeVisible()
    await mailTo(newcomer.email, 'The listing of Clay Pots was approved')
  })

  await test.step('a shopper buys the product', async () => {
    // Only now: others wait for the provider meanwhile.
    await standInFor(['paystack'], providers)
    // Arranged before the purchase starts, because after the Pay button the test goes straight on
    // to waiting for the confirmation and does nothing in the payment window itself.
    await payInWindow(shopper, providers)
    await shopper.goto(onHost('shop', '/products'))
    await shopper
      .getByRole('article')
      .getByRole('link', { name: /Water Jug/ })
      .first()
      .click()
    await shopper.getByRole('button', { name: 'Add to Bag' }).click()
    await shopper.goto(onHost('shop', '/cart'))
    await expect(shopper.getByText('Shipped by Brellix Shop')).toBeVisible()
    await shopper.goto(onHost('shop', '/checkout'))
    // Takes the position from the browser context, which is how -1.29 gets into the order.
    await shopper.getByRole('button', { name: 'Detect My Location' }).click()
    await shopper.getByRole('button', { name: 'Continue to Shipping' }).click()
    await shopper.getByLabel('Full Name').fill('Amina Otieno')
    await shopper.getByRole('main').getByLabel('Email').fill('amina@buyer.co.ke')
    await shopper.getByLabel('Phone').fill('0712345678')
    await shopper.getByLabel('Delivery Address').fill('1 Moi Avenue')
    await shopper.getByLabel('City').fill('Nairobi')
    await shopper.getByRole('button', { name: 'Continue to Payment' }).click()
    await shopper.getByLabel('M-Pesa Phone Number').fill('0712345678')
    await shopper.getByRole('button', { name: 'Review Order' }).click()
    // The label doubles as a check of the total: the jug costs 900 and the order comes to 1,000.
    // With any other sum the button isn't found and the click times out.
    await shopper.getByRole('button', { name: 'Pay KES 1,000' }).click()
    await expect(shopper.getByRole('heading', { name: 'Order Confirmed' })).toBeVisible()
  })

  await test.step('the seller reads that the marketplace ships the order', async () => {
    await seller.goto('/orders')
    await expect(seller.getByText('The marketplace ships your orders')).toBeVisible()
    await expect(seller.getByRole('combobox', { name: /^Order status for/ })).toBeDisabled()
    await expectAccessible(seller)
  })

  await test.step('the operator ships the order to the address that the shopper gave', async () => {
    await operator.goto('/super/fulfillment')
    const row = operator.getByRole('row', { name: 'Clay Pots' })
    await row.getByRole('button', { name: 'Details' }).click()
    const details = operator.getByRole('dialog')
    // One fact each for the goods, the recipient and the detected position.
    for (const fact of ['Water Jug', 'Amina Otieno', '-1.29'])
      await expect(details.getByText(fact).first()).toBeVisible()
    await operator.keyboard.press('Escape')
    await row.getByRole('button', { name: 'Ship' }).click()
    await operator.getByLabel('Tracking number').fill('KE-42')
    // This key press goes to the focused element, which after fill is the tracking number. The
    // next one is sent to the carrier field, which is left without a typed value.
    await operator.keyboard.press('Enter')
    await operator.getByLabel('Carrier').press('Enter')
    await expect(operator.getByText('Order shipped').first()).toBeVisible()
    // The buyer may have had other mail about the order, and no subject is given here, so the
    // question is repeated until the text holds the tracking number.
    await expect.poll(async () => (await mailTo('amina@buyer.co.ke')).text).toContain('KE-42')
  })

  await test.step('the operator decides a dispute over it, and both sides read how', async () => {
    const service = connect(keys().service)
    // Expects exactly one order in the installation; none or several make single fail. The client
    // returns errors instead of throwing them, so throwOnError is needed for the step to stop
    // there.
    const { data: order } = await service.from('online_orders').select('id').single().throwOnError()
    await service
      .from('marketplace_disputes')
      .insert({ order_id: order.id, reason: 'chipped', description: 'The spout is chipped.' })
      .throwOnError()
    await operator.goto('/super/disputes')
    await operator.getByRole('row', { name: 'Clay Pots' }).click()
    await expect(operator.getByRole('dialog').getByText('amina@buyer.co.ke')).toBeVisible()
    // A partial refund: 200 of the 1,000 paid, the sum that the buyer's mail must name.
    await operator.getByLabel(/^Amount/).fill('200')
    await operator.getByRole('button', { name: 'Refund buyer' }).click()
    await operator.getByRole('alertdialog').getByRole('button', { name: 'Apply' }).click()
    await expect(operator.getByText('Resolution applied: refund').first()).toBeVisible()
    const toBuyer = await mailTo('amina@buyer.co.ke', 'The dispute over your order')
    expect(toBuyer.text).toContain('You get KES 200 back')
    const toSeller = await mailTo(newcomer.email, 'The dispute over an order of Clay Pots')
    expect(toSeller.text).toContain('the buyer gets')
  })

  await test.step('the operator pays the seller out', async () => {
    await operator.goto('/super/payouts')
    await operator.getByRole('button', { name: 'Run cycle now' }).click()
    // The exact name matters, since a loose match would also find the "Run cycle now" button
    // clicked before.
    await operator.getByRole('button', { name: 'Run cycle', exact: true }).click()
    // A locator is resolved anew at each use, so this one also reads the row after it has been
    // marked as paid.
    const row = operator.getByRole('table', { name: 'Payouts' }).getByRole('row', { name: 'Clay Pots' })
    await expect(row).toContainText('KSh 800.00')
    await row.getByRole('button', { name: 'Mark paid' }).click()
    await operator.getByLabel('Payment reference').fill('TR-1')
    await operator.keyboard.press('Enter')
    // Matches the whole text, otherwise the label "Mark paid" would already satisfy it.
    await expect(row.getByText('paid', { exact: true })).toBeVisible()
    // The seller must read the same 800.00 that the operator saw, written here with KES instead of
    // KSh.
    await seller.goto('/settings/earnings')
    await expect(seller.getByText('KES 800.00').first()).toBeVisible()
  })

  await providers.close()
})
