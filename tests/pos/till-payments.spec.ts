/*
 * Sells at the till in a browser while local servers play the payment providers, and checks that
 * money, sale, books and receipt agree, also when a payment is refused, given up, late or held. A
 * test usually opens a till, stores the provider's keys, shelves goods, signs in a cashier and
 * brings one product to the checkout with `payBy`. It then plays the customer through
 * `providers.settle`, or for payments to the store's own number by posting to the callback. The
 * providers are shared, so the tests run one after another. The last test covers the settings
 * where the keys are entered.
 */
import type { Download, Page } from '@playwright/test'
import { openProviders, type Providers } from '../../backend/testing/providers.ts'
import { PAYMENT_PROVIDERS } from '../../src/services/payments/payment-methods.ts'
import { expect, expectAccessible, type FreshStore, openStore, signIn, test } from '../support/fixtures.ts'
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { scan } from '../support/scanner.ts'
import {
  expectBooks,
  expectStock,
  hireCashier,
  lastSale,
  openTill,
  receiptText,
  shelve,
} from '../support/shop.ts'

// One test at a time can stand in for a provider; the others would only keep workers waiting.
test.describe.configure({ mode: 'serial' })

/**
 * Opened once for the whole file, so payments of earlier tests are still listed. Tests therefore
 * compare the number of payments before and after a step, and not with a fixed count.
 */
let providers: Providers
test.beforeAll(async () => {
  providers = await openProviders()
})
// Both hooks run before the test's first page load, so the page never meets the real print dialog
// or a real provider.
test.beforeEach(({ page }) => standInForPrintDialog(page))
test.beforeEach(({ standInFor }) => standInFor(PAYMENT_PROVIDERS, providers))
test.afterAll(() => providers.close())

const CODE = '6001000000009'
const summary = (page: Page) => page.getByRole('form', { name: 'Sales Summary' })
/**
 * A Map keeps the order of insertion, so the last key is the newest payment. It is looked up again
 * on each call: whoever needs an earlier payment later has to keep its id or its object.
 */
const latestPayment = () => [...providers.payments.keys()].at(-1) ?? ''

/** M-Pesa reports to the address that the program gave it; in a test that names no port. */
const report: typeof fetch = (url, init) => {
  // Path and query stay as they were and only the origin is replaced, so whatever the program put
  // into the address comes back to it.
  const { pathname, search } = new URL(String(url))
  return fetch(`${process.env.E2E_ADDRESS}${pathname}${search}`, init)
}

/**
 * The settings get references and not the secrets themselves. For “paypal_secret” the secret is
 * stored under that name plus the store's id, and its reference goes into
 * “paypal_secret_vault_id”. The settings are written once, after the last secret has its
 * reference.
 */
async function keepSecrets({ client, id }: FreshStore, provider: string, names: string[]) {
  const references: Record<string, string> = {}
  for (const name of names) {
    const { data, error } = await client.functions.invoke('encrypt-payment-credential', {
      body: { storeId: id, secretName: `${name}_${id}`, secretValue: 'secret', provider },
    })
    if (error) throw error
    references[`${name}_vault_id`] = data.vaultRefId
  }
  const { error } = await client.rpc('upsert_store_settings', {
    p_table: 'payment_settings',
    p_store_id: id,
    p_settings: references,
  })
  if (error) throw new Error(error.message)
}

/** The one lamp is paid, off the shelf, in the bank and on the receipt. */
async function expectSold(page: Page, store: FreshStore, receipt: Promise<Download>, fields: object) {
  // The notice comes first because the sale is read from the database next, and might not be there
  // yet. The receipt is handed in as a promise, since its download can start before this function
  // is called.
  await expect(page.getByText('Sale completed: KSh 1,500.00').first()).toBeVisible()
  const sale = await lastSale(store)
  expect(sale).toMatchObject({ total: 1500, change: 0, ...fields })
  // Spaces are taken out because text from a PDF may have them anywhere. The reference is the one
  // stored with the sale, so the paper and the database have to agree.
  expect((await receiptText(receipt)).replaceAll(' ', '')).toMatch(
    new RegExp(`TOTAL:KSh1,500.00.*${sale.payment_reference}`),
  )
  // The entries cancel out, as they must in double-entry books: 1500 − 1500 + 1 − 1 = 0.
  await expectBooks(store, sale.id, { 1002: 1500, 4001: -1500, 5001: 1, 1201: -1 })
}

/** Takes one product to the checkout and chooses how it is paid. */
async function payBy(page: Page, method: string, code = CODE): Promise<void> {
  // The till has to show its goods before the scan can find one. Each call adds a piece to
  // whatever the cart still holds, so a second call without a sale between makes two lamps and KSh
  // 3,000.00. Several tests count on that.
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(page, code)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await summary(page).getByRole('button', { name: method }).click()
}

test('a gift card is held while the rest is paid, and free again when that is given up', async ({ page }) => {
  const store = await openTill({ cash_instore: true, paystack_instore: true })
  await keepSecrets(store, 'paystack', ['paystack_secret_key'])
  const goods = await shelve(store, [{ name: 'Lamp', price: 1500, barcode: CODE }])
  const { data: card } = await store.client
    .rpc('issue_gift_card', { p_store_id: store.id, p_card: { code: 'GIFT-500', value: 500 } })
    .throwOnError()
  // Asks the server directly, as a second till would, for the price of the same lamp with the same
  // card. The answer is 1500 while the card is held and 1500 − 500 = 1000 when it is free.
  const totalAtAnotherTill = async () => {
    const p_input = { items: [{ variant_id: goods('Lamp').variant, quantity: 1 }], gift_card_id: card.id }
    return (await store.client.rpc('compute_checkout_totals', { p_store_id: store.id, p_input })).data
  }
  await signIn(page, await hireCashier(store), '/sales/new')
  await payBy(page, 'Paystack')
  // A code that no card has is tried first, and must not keep the right one from being taken. The
  // link is asked for once the summary shows 1500 − 500 = 1000, so that it is made out for the
  // rest and not for the full price.
  async function askForTheRest() {
    await page.getByRole('button', { name: 'Enter a code' }).click()
    await page.getByLabel('Gift card code').click()
    await scan(page, 'GIFT-USED')
    await expect(page.getByText('Gift card not found').first()).toBeVisible()
    await scan(page, 'GIFT-500')
    await expect(summary(page)).toContainText('KSh 1,000.00')
    await summary(page).getByLabel('Customer Email (Required)').fill('ada@mail.test')
    await summary(page).getByRole('button', { name: 'Show QR to customer' }).click()
    await expect(summary(page).getByRole('img', { name: 'Paystack payment QR code' })).toBeVisible()
  }

  await askForTheRest()
  expect(await totalAtAnotherTill()).toMatchObject({ total: 1500 })
  // A reload must not lose the open payment, or the cashier could no longer cancel it and the card
  // would stay held.
  await page.reload()
  await summary(page).getByRole('button', { name: 'Cancel payment' }).click()
  // The card is released some time after the click, hence the polling.
  await expect.poll(totalAtAnotherTill).toMatchObject({ total: 1000 })

  await summary(page).getByRole('button', { name: 'Paystack' }).click()
  // The code is entered anew, as giving up the payment also let go of the card.
  await askForTheRest()
  await providers.settle(latestPayment(), 'paid')
  await expect(page.getByText('Sale completed: KSh 1,000.00').first()).toBeVisible()
  // The sale is announced with the 1,000 that was paid, and the card's 500 is kept beside it.
  expect(await lastSale(store)).toMatchObject({ gift_card_amount: 500 })
})

test('a payment link is refused, given up, and paid; a sale that fails then is not charged again', async ({
  page,
}) => {
  // Triples the time limit, as this test goes through three links, a reload and a sale.
  test.slow()
  const store = await openTill({ cash_instore: true, paystack_instore: true })
  await keepSecrets(store, 'paystack', ['paystack_secret_key'])
  const goods = await shelve(store, [{ name: 'Lamp', price: 1500, barcode: CODE, stock: 1 }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await payBy(page, 'Paystack')
  const start = summary(page).getByRole('button', { name: 'Show QR to customer' })
  const code = summary(page).getByRole('img', { name: 'Paystack payment QR code' })
  // The link cannot be asked for until there is an email address.
  await expect(start).toBeDisabled()
  await summary(page).getByLabel('Customer Email (Required)').fill('ada@mail.test')

  await start.click()
  await expect(code).toBeVisible()
  // While a link is open, the customer of the sale cannot be changed either.
  await expect(page.getByLabel('Customer', { exact: true })).toBeDisabled()
  await providers.settle(latestPayment(), 'refused')
  await expect(page.getByText('Paystack payment was not completed.')).toBeVisible()

  // A refusal leaves the checkout ready for another try, and this second link is given up by the
  // cashier instead.
  await start.click()
  await expect(code).toBeVisible()
  await summary(page).getByRole('button', { name: 'Cancel payment' }).click()
  await expect(start).toBeEnabled()

  // Someone else sells the last one while the customer pays.
  await start.click()
  await expect(code).toBeVisible()
  // Sets the stock to the given number and does not add to it: 0 now, and 1 again once the money
  // has come.
  const shelf = (stock: number) =>
    store.client.rpc('change_variant_stock', {
      p_store_id: store.id,
      p_variant_id: goods('Lamp').variant,
      p_changes: { stock },
    })
  expect((await shelf(0)).error).toBeNull()
  // Counted after the third link exists and before it is paid. The same count at the end proves
  // that finishing the sale asked for no further payment.
  const paymentCount = providers.payments.size
  await providers.settle(latestPayment(), 'paid')
  await expect(
    page.getByText('This sale could not be completed: one of the items no longer has enough stock.'),
  ).toBeVisible()
  await expect(page.getByText('refund them')).toBeVisible()

  // Leaving the page raises a dialog, which has to be accepted for the reload to go on. The
  // handler is set beforehand and serves one dialog.
  page.once('dialog', (dialog) => void dialog.accept())
  await page.reload()
  // The payment is remembered over the reload, so the sale can be finished with the money that is
  // already there.
  await expect(page.getByText('The customer has paid KSh 1,500.00.')).toBeVisible()
  expect((await shelf(1)).error).toBeNull()
  // The receipt may start downloading as soon as the sale is done, so the wait begins before the
  // click.
  const receipt = page.waitForEvent('download')
  await summary(page).getByRole('button', { name: 'Complete Payment' }).click()
  // No link was made after the paid one, so the latest payment is the one that the sale must name.
  await expectSold(page, store, receipt, { payment_provider: 'paystack', payment_reference: latestPayment() })
  expect(providers.payments.size).toBe(paymentCount)
  // The one lamp put back has been sold, so the failed attempt took nothing off the shelf for
  // itself.
  await expectStock(store, goods('Lamp'), 0)
})

test('a customer who pays a link that was given up does not pay twice', async ({ page }) => {
  const store = await openTill({ cash_instore: true, paystack_instore: true })
  await keepSecrets(store, 'paystack', ['paystack_secret_key'])
  await shelve(store, [{ name: 'Lamp', price: 1500, barcode: CODE }])
  await signIn(page, await hireCashier(store), '/sales/new')
  // `payBy` puts one more lamp into the cart each time, which matters further down, where the cart
  // is not emptied in between.
  const showLink = async () => {
    await payBy(page, 'Paystack')
    await summary(page).getByLabel('Customer Email (Required)').fill('ada@mail.test')
    await summary(page).getByRole('button', { name: 'Show QR to customer' }).click()
    await expect(summary(page).getByRole('img', { name: 'Paystack payment QR code' })).toBeVisible()
  }
  await showLink()
  await summary(page).getByRole('button', { name: 'Cancel payment' }).click()
  // The till has given up this link, yet the customer still has it open and pays.
  await providers.settle(latestPayment(), 'paid')

  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await summary(page).getByRole('button', { name: 'Cash' }).click()
  await summary(page).getByRole('button', { name: 'Complete Payment' }).click()
  // Completing in cash finds the late payment first. The sale is then booked as paid by Paystack
  // and without change, so no cash is owed.
  await expect(page.getByText('The customer has already paid by Paystack')).toBeVisible()
  await expect(page.getByText('Sale completed: KSh 1,500.00').first()).toBeVisible()
  expect(await lastSale(store)).toMatchObject({ payment_provider: 'paystack', change: 0 })

  // What was paid for another cart buys nothing by itself, and the cashier hears of it.
  await showLink()
  // Without `exact` the name would also fit “Cancel payment”.
  await summary(page).getByRole('button', { name: 'Cancel', exact: true }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Leave' }).click()
  await providers.settle(latestPayment(), 'paid')
  // The lamp from the link that was left is still in the cart, so this scan makes two, or KSh
  // 3,000.00. The late payment of 1,500.00 does not match that, and is reported but not used.
  await payBy(page, 'Cash')
  await summary(page).getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByRole('alert')).toContainText('The customer has paid KSh 1,500.00 by Paystack')
  await expect(page.getByRole('alert')).toContainText('press “Paystack” and pick the payment')
  // Only those who buy for as much are asked whether they have paid it.
  const lateNote = summary(page).getByText('Paid without a sale')
  await expect(lateNote).toBeHidden()
  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  // With one lamp less the total is 1,500.00, the same as the late payment, and the note appears.
  await page.getByRole('button', { name: 'One less: Lamp' }).first().click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await summary(page).getByRole('button', { name: 'Cash' }).click()
  await expect(lateNote).toBeVisible()
  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  // It pays for half of what is in the cart then.
  await payBy(page, 'Paystack')
  // The button bears the payment's own reference. With 1,500.00 of 3,000.00 covered, a second link
  // is needed for the other half.
  await summary(page).getByRole('button', { name: latestPayment() }).click()
  await expect(summary(page).getByText('KSh 1,500.00 is missing.')).toBeVisible()
  await summary(page).getByLabel('Customer Email (Required)').fill('ada@mail.test')
  await summary(page).getByRole('button', { name: 'Show QR to customer' }).click()
  await expect(summary(page).getByRole('img', { name: 'Paystack payment QR code' })).toBeVisible()
  // The provider counts in hundredths: 150,000 is KSh 1,500.00, so the link asks for the missing
  // half. The full price would have been 300,000.
  expect(providers.payments.get(latestPayment())).toMatchObject({ amount: 150_000 })
  await providers.settle(latestPayment(), 'paid')
  await expect(page.getByText('Sale completed: KSh 3,000.00').first()).toBeVisible()
})

test('a closed payment page takes no more money', async ({ page }) => {
  const store = await openTill({ stripe_instore: true })
  await keepSecrets(store, 'stripe', ['stripe_secret_key'])
  await shelve(store, [{ name: 'Lamp', price: 1500, barcode: CODE }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await payBy(page, 'Stripe (International)')
  await summary(page).getByRole('button', { name: 'Show QR to customer' }).click()
  await expect(summary(page).getByRole('img', { name: 'Stripe payment QR code' })).toBeVisible()
  await summary(page).getByRole('button', { name: 'Cancel payment' }).click()
  // The test settles nothing here: the payment ends up refused because cancelling at the till
  // closes it at the provider too. That reaches the provider after the click, hence the polling.
  await expect.poll(() => providers.payments.get(latestPayment())?.state).toBe('refused')
})

/** A cashier has a lamp in the cart, and its customer wants to pay by PayPal. */
async function sellLampByPayPal(page: Page): Promise<FreshStore> {
  // PayPal needs two secrets where Paystack and Stripe need one here. The store is returned for
  // tests that look up the sale afterwards.
  const store = await openTill({ paypal_instore: true, paypal_default_currency: 'KES' })
  await keepSecrets(store, 'paypal', ['paypal_client_id', 'paypal_secret'])
  await shelve(store, [{ name: 'Lamp', price: 1500, barcode: CODE }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await payBy(page, 'PayPal')
  return store
}

test('the wait for a link outlives a reload, and the cart is fixed until it ends', async ({ page }) => {
  const store = await sellLampByPayPal(page)
  await summary(page).getByRole('button', { name: 'Show QR to customer' }).click()
  const code = summary(page).getByRole('img', { name: 'PayPal payment QR code' })
  // The whole code has to be in view without scrolling, or the customer could not scan it.
  await expect(code).toBeInViewport({ ratio: 1 })
  await expectAccessible(page)

  page.once('dialog', (dialog) => void dialog.accept())
  // Loading the page again must bring back the same open payment with its code.
  await page.goto('/sales/new')
  await expect(code).toBeVisible()
  // Another lamp would change the total while the customer is paying the old one, so the scan is
  // turned down.
  await scan(page, CODE)
  await expect(page.getByText('Finish or cancel the payment first.')).toBeVisible()

  // PayPal has the customer's money but holds it for review: asking again must not charge them twice.
  const payment = providers.payments.get(latestPayment())
  if (!payment) throw new Error('PayPal was not asked')
  // Set before the payment is settled, so that the provider reports the money as held and not as
  // received.
  payment.isHeld = true
  await providers.settle(latestPayment(), 'paid')
  const held = page.getByText('PayPal holds the money for review')
  await expect(held).toBeVisible()
  const paymentCount = providers.payments.size
  const askAgain = summary(page).getByRole('button', { name: 'Show QR to customer' })
  await askAgain.click()
  // The note stays on the page, also beside the cash that would charge them twice, and a toast repeats it.
  await expect(held).toHaveCount(2)
  // Asking again looked at the held payment and opened no new one.
  expect(providers.payments.size).toBe(paymentCount)
  // The note has to outlive a second load as well, and to show at the checkout before a method is
  // chosen.
  await page.goto('/sales/new')
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByRole('alert').filter({ has: held })).toBeVisible()
  await summary(page).getByRole('button', { name: 'PayPal' }).click()
  // The provider lets the money go. The next click then finds the old payment paid and completes
  // the sale with it, which is why the wait for the receipt starts first.
  payment.isHeld = false
  const receipt = page.waitForEvent('download')
  await askAgain.click()
  // The sale names the capture and not the order, hence the prefix before the payment's id.
  await expectSold(page, store, receipt, {
    payment_method: 'paypal',
    payment_reference: `capture_${latestPayment()}`,
  })
})

test('money that a provider holds is remembered when the cart changes', async ({ page }) => {
  await sellLampByPayPal(page)
  const ask = summary(page).getByRole('button', { name: 'Show QR to customer' })
  await ask.click()
  await expect(summary(page).getByRole('img', { name: 'PayPal payment QR code' })).toBeVisible()
  const payment = providers.payments.get(latestPayment())
  if (!payment) throw new Error('PayPal was not asked')
  // `payment` keeps pointing at this first payment, also after newer ones have been made, so it
  // can be released at the end.
  payment.isHeld = true
  await providers.settle(latestPayment(), 'paid')
  // Limited to the main part of the page, so that the toast with the same words is not matched as
  // well.
  const note = page
    .getByRole('main')
    .getByRole('alert')
    .filter({ hasText: 'PayPal holds the money for review' })
  await expect(note).toBeVisible()

  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  // The scan adds a second lamp. A cart that has grown to 3,000.00 may still be the same
  // customer's, so the held money goes on blocking a new link.
  await payBy(page, 'PayPal')
  await expect(summary(page)).toContainText('KSh 3,000.00')
  await expect(note).toBeVisible()
  const paymentCount = providers.payments.size
  await ask.click()
  // Two matches are the note on the page and the toast that the click brings up.
  await expect(page.getByText('PayPal holds the money for review')).toHaveCount(2)
  expect(providers.payments.size).toBe(paymentCount)

  // The customer wants other goods, or the next one has come: the cashier can tell, and may ask again.
  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  // Taking the lamp out altogether empties the cart, and the next scan starts a new one. From here
  // on the held payment is still mentioned but no longer blocks a new link.
  await page.getByRole('button', { name: 'Remove Lamp' }).click()
  await payBy(page, 'PayPal')
  await expect(note).toBeVisible()
  await ask.click()
  await expect(summary(page).getByRole('img', { name: 'PayPal payment QR code' })).toBeVisible()
  await summary(page).getByRole('button', { name: 'Cancel payment' }).click()

  payment.isHeld = false
  // The click finds the first payment free. It belongs to an earlier cart, so the cashier is told
  // of it and it does not pay for this one.
  await ask.click()
  await expect(page.getByRole('alert').filter({ hasText: 'has paid KSh 1,500.00 by PayPal' })).toBeVisible()
  await expect(note).toBeHidden()
})

test('money that a provider holds for one customer outlives the sales to others', async ({ page }) => {
  const store = await openTill({ cash_instore: true, paypal_instore: true, paypal_default_currency: 'KES' })
  await keepSecrets(store, 'paypal', ['paypal_client_id', 'paypal_secret'])
  // Two prices tell the payments apart: 1,500.00 is the first customer's and 100.00 the second's.
  await shelve(store, [
    { name: 'Lamp', price: 1500, barcode: CODE },
    { name: 'Soap', price: 100, barcode: '6001000000001' },
  ])
  await signIn(page, await hireCashier(store), '/sales/new')
  const ask = summary(page).getByRole('button', { name: 'Show QR to customer' })
  const note = page.getByRole('main').getByRole('alert').filter({ hasText: 'PayPal holds the money' })
  // Opens a payment and has the provider hold it. The id is read once the code is visible, because
  // before that the latest payment would be an earlier one. The object returned is the provider's
  // own, so a caller can release the money later by changing `isHeld`.
  const holdPayment = async () => {
    await ask.click()
    await expect(summary(page).getByRole('img', { name: 'PayPal payment QR code' })).toBeVisible()
    const id = latestPayment()
    const payment = providers.payments.get(id)
    if (!payment) throw new Error('PayPal was not asked')
    payment.isHeld = true
    await providers.settle(id, 'paid')
    await expect(note).toBeVisible()
    return payment
  }
  // Starts afresh for the next customer, since `payBy` adds to what is in the cart.
  const emptyCart = async (product: string) => {
    await page.getByRole('button', { name: 'Back to New Transaction' }).click()
    await page.getByRole('button', { name: `Remove ${product}` }).click()
  }
  await payBy(page, 'PayPal')
  const payment = await holdPayment()
  await emptyCart('Lamp')

  // The next one's payment is held as well: theirs is what keeps them from paying twice.
  await payBy(page, 'PayPal', '6001000000001')
  // The second customer's cart carries the note about the first one's money, and can still get a
  // link of its own.
  await expect(note).toContainText('KSh 1,500.00 for an earlier cart')
  const secondPayment = await holdPayment()
  const paymentCount = providers.payments.size
  await ask.click()
  await expect(page.getByText('PayPal holds the money')).toHaveCount(2)
  // With a payment of this cart held as well, the note speaks of that one, and asking again makes
  // no further payment.
  await expect(note).not.toContainText('earlier cart')
  expect(providers.payments.size).toBe(paymentCount)
  secondPayment.isHeld = false
  // Releasing the second payment completes the sale of the soap, while the first payment stays
  // held.
  await ask.click()
  await expect(page.getByText('Sale completed: KSh 100.00').first()).toBeVisible()

  // Who pays in cash reads nothing of it.
  await payBy(page, 'Cash', '6001000000001')
  await expect(note).toBeHidden()
  await page.getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByText('Sale completed: KSh 100.00').first()).toBeVisible()

  // The first customer is back.
  await payBy(page, 'PayPal')
  // The lamp is in a new cart, so the held money counts as that of an earlier one even though the
  // amount is the same.
  await ask.click()
  await expect(note).toContainText('KSh 1,500.00 for an earlier cart')
  payment.isHeld = false
  // The first click met money still on hold. This one finds it released, and the cashier learns
  // that it has been paid.
  await ask.click()
  await expect(page.getByRole('alert').filter({ hasText: 'has paid KSh 1,500.00 by PayPal' })).toBeVisible()
})

test('mobile money: a prompt on the phone is refused, then paid', async ({ page }) => {
  const store = await openTill({ mpesa_instore: true, mpesa_business_number: '600100' })
  // A prompt on the phone takes three secrets, besides the business number in the till's settings.
  await keepSecrets(store, 'mpesa', ['mpesa_api_key', 'mpesa_api_secret', 'mpesa_passkey'])
  await shelve(store, [{ name: 'Lamp', price: 1500, barcode: CODE }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await payBy(page, 'M-Pesa (STK Push)')
  // One thing more is no phone number, and asks for no payment.
  await summary(page).getByLabel('Phone Number').click()
  // The cursor is in the phone field, where a scanner's keystrokes would land. The cart growing to
  // 2 × 1,500.00 shows that the code was taken as a product.
  await scan(page, CODE)
  await expect(page.getByRole('region', { name: 'Shopping Cart' })).toContainText('KSh 3,000.00')
  // Both lamps go, so the next `payBy` makes a cart for 1,500.00 again.
  await page.getByRole('button', { name: 'Remove Lamp' }).click()
  await payBy(page, 'M-Pesa (STK Push)')
  await expect(page.getByText('Test mode — no real payment will be taken.')).toBeVisible()
  await summary(page).getByLabel('Phone Number').fill('0712345678')
  // While the total is being computed, the till takes no payment.
  await expect(summary(page).getByRole('button', { name: 'Complete Payment' })).toBeEnabled()
  // Playwright waits for a button before it clicks, but not before a key press, so the check above
  // has to do the waiting.
  await page.keyboard.press('Enter')
  await expect(page.getByText('STK Push sent to 0712345678.')).toBeVisible()
  // `report` is handed over because M-Pesa tells the result by calling back, and that call has to
  // reach the server under test.
  await providers.settle(latestPayment(), 'refused', report)
  await expect(page.getByText('Request cancelled by user')).toBeVisible()

  // M-Pesa sends the prompt, but its answer is lost, and the cashier reloads the page.
  const paymentCount = providers.payments.size
  providers.loseNextPushAnswer()
  await summary(page).getByRole('button', { name: 'Complete Payment' }).click()
  // One payment more proves that the request got through although its answer did not. Reloading
  // before that could cut the request off.
  await expect.poll(() => providers.payments.size).toBe(paymentCount + 1)
  page.once('dialog', (dialog) => void dialog.accept())
  await page.reload()
  // The page takes up the wait again by itself, without knowing how the request ended.
  await expect(summary(page).getByText('Waiting for customer confirmation…')).toBeVisible()
  // No click completes this sale: the report does. The wait for the receipt therefore starts
  // before the payment is settled.
  const receipt = page.waitForEvent('download')
  await providers.settle(latestPayment(), 'paid', report)
  await expectSold(page, store, receipt, {
    payment_method: 'mpesa',
    payment_provider: 'mpesa_api',
    payment_reference: `R${latestPayment()}`,
  })
})

test('mobile money: the customer pays to the store’s own number', async ({ page }) => {
  const store = await openTill({
    cash_instore: true,
    mpesa_c2b_instore: true,
    mpesa_business_number: '600100',
  })
  await shelve(store, [{ name: 'Lamp', price: 1500, barcode: CODE }])
  await signIn(page, await hireCashier(store), '/sales/new')
  await payBy(page, 'M-Pesa (Till/Paybill)')
  await summary(page).getByRole('button', { name: 'Wait for M-Pesa payment' }).click()
  await expect(page.getByText('Till/Paybill 600100 · Amount KSh 1,500.00')).toBeVisible()
  // The customer pays without being asked by the program, so the test posts the confirmation
  // itself. The query tells which store it is for, and the shortcode in the body is the one set
  // for the till above.
  const path = `/functions/v1/mpesa-c2b-callback?store_id=${store.id}&type=confirmation`
  // The pattern for each payment in this test. `pay` gets a copy with another number or amount:
  // QK6 brings 1,000, QK7 500, QK8 20, and QK9 the full 1,500.
  const paid = { TransID: 'QK7', TransAmount: '1500', MSISDN: '254700000001', BusinessShortCode: '600100' }
  const pay = (payment: object) =>
    fetch(`${process.env.E2E_ADDRESS}${path}`, { method: 'POST', body: JSON.stringify(payment) })
  await pay({ ...paid, TransID: 'QK6', TransAmount: '1000' })
  // The amount differs from the price, so the cashier picks the payment by hand, and 1,500 − 1,000
  // leaves 500.
  await summary(page).getByRole('button', { name: 'QK6' }).click()
  await expect(page.getByText('KSh 500.00 is missing. Ask the customer to pay the rest')).toBeVisible()
  await expectAccessible(page)
  // With the rest in cash, the drawer would miss what has been paid by M-Pesa.
  await summary(page).getByRole('button', { name: 'Cash', exact: true }).click()
  await expect(page.getByLabel('Cash Amount')).toHaveValue('1500.00')
  await expect(page.getByRole('button', { name: 'Complete Payment' })).toBeDisabled()
  // It counts on once the cart is another.
  await scan(page, CODE)
  // The cart goes to two lamps and back to one. The payment stays picked through both changes, so
  // 500 is missing as before.
  await page.getByRole('button', { name: 'One less: Lamp' }).first().click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  await expect(page.getByText('KSh 500.00 is missing.')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Complete Payment' })).toBeDisabled()
  await summary(page).getByRole('button', { name: 'M-Pesa (Till/Paybill)' }).click()
  await summary(page).getByRole('button', { name: 'Wait for M-Pesa payment' }).click()
  // The till now waits for the rest and not for the whole price.
  await expect(page.getByText('Till/Paybill 600100 · Amount KSh 500.00')).toBeVisible()
  await pay({ ...paid, TransAmount: '500' })
  // A payment of just the missing amount is taken by itself while the till waits for it.
  await expect(page.getByText('KSh 500.00 · 254700000001')).toBeVisible()
  // It was another customer's after all, so this one is asked anew.
  await page
    .getByRole('listitem')
    .filter({ hasText: 'QK7' })
    .getByRole('button', { name: "Don't use" })
    .click()
  await expect(summary(page).getByRole('button', { name: 'Wait for M-Pesa payment' })).toBeEnabled()
  await summary(page).getByRole('button', { name: 'QK7' }).click()
  // Picked again by hand, QK7 closes the gap: 1,000 + 500 = 1,500.
  await expect(page.getByText('Click "Complete" to finish the sale.')).toBeVisible()
  // Enter works in the next step because the focus has moved to this button.
  await expect(page.getByRole('button', { name: 'Complete Payment' })).toBeFocused()
  const receipt = page.waitForEvent('download')
  await page.keyboard.press('Enter')
  // Two payments went into this sale, and its reference is the one that was picked first.
  await expectSold(page, store, receipt, { payment_method: 'mpesa_c2b', payment_reference: 'QK6' })

  // The money is late, and comes when the cashier has turned to cash. She takes the sale for one in cash all the same.
  await payBy(page, 'M-Pesa (Till/Paybill)')
  const wait = summary(page).getByRole('button', { name: 'Wait for M-Pesa payment' })
  await wait.click()
  await summary(page).getByRole('button', { name: 'Stop waiting' }).click()
  await page.getByRole('button', { name: 'Back to New Transaction' }).click()
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  // Once the cashier has stopped waiting, a return to the checkout must not take the wait up
  // again, so the button is free.
  await expect(wait).toBeEnabled()
  await summary(page).getByRole('button', { name: 'Cash', exact: true }).click()
  await pay({ ...paid, TransID: 'QK8', TransAmount: '20' })
  await pay({ ...paid, TransID: 'QK9' })
  // QK9 brings exactly the price and is offered beside the cash. QK8 with its 20 is not.
  await expect(summary(page).getByText('QK9')).toBeVisible()
  await expect(summary(page).getByText('QK8')).toBeHidden()
  // Completing in cash leaves QK9 without a sale, which is what the list of payments is needed for
  // below.
  await summary(page).getByRole('button', { name: 'Complete Payment' }).click()
  await expect(page.getByText('Sale completed: KSh 1,500.00').first()).toBeVisible()
  await page.goto('/sales/history?tab=payments')
  await expect(page.getByText('ask a manager to find the sale')).toBeVisible()
  // The cashier can see such a payment but is sent to a manager, so the owner signs in to settle
  // it.
  await signIn(page, store, '/sales/history?tab=payments')
  const row = (number: string) => page.getByRole('row', { name: number })
  await row('QK9').getByRole('button', { name: 'Find its sale' }).click()
  // The sale is recognised by its amount, as QK9 and the cash sale are both 1,500.00.
  await page.getByRole('dialog').getByRole('button', { name: 'KSh 1,500.00' }).click()
  await expect(page.getByText('The sale has its payment')).toBeVisible()
  await expect(row('QK9')).toHaveCount(0)
  // Matching the payment rewrites the sale: it was in cash and is now by M-Pesa, with the
  // payment's number.
  expect(await lastSale(store)).toMatchObject({ payment_method: 'mpesa_c2b', payment_reference: 'QK9' })
  await row('QK8').getByRole('button', { name: 'Given back' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Mark as given back' }).click()
  // QK9 has its sale and QK8 has been given back, so nothing is left to settle.
  await expect(page.getByText('Every payment has its sale')).toBeVisible()
  await page.getByLabel('Payments', { exact: true }).selectOption('Settled by hand')
  await expect(row('QK8')).toContainText('Given back · Ada Owner')
  // Payments picked at the till count as settled by hand too, which is why QK6 is in this list.
  await expect(row('QK6')).toContainText('picked at the till by')
  // QK9 was for another sale.
  await row('QK9').getByRole('button', { name: 'Wrong sale' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Take it off' }).click()
  // Taking the payment off undoes the match on both sides: the row leaves this list, and the sale
  // is in cash again without a reference.
  await expect(row('QK9')).toHaveCount(0)
  expect(await lastSale(store)).toMatchObject({ payment_method: 'cash', payment_reference: null })
  await expectAccessible(page)
})

test('a merchant switches payment methods on and tries the keys, which nobody sees again', async ({
  page,
}) => {
  const store = await openStore()
  const answers: string[] = []
  // Listens from before the sign-in, so that answers to the first load are collected too. A body
  // can be gone once the page has moved on, and then counts as blank so that the test does not
  // fail for it.
  page.on('response', async (response) => {
    if (/functions|rpc/.test(response.url())) answers.push(await response.text().catch(() => ''))
  })
  await signIn(page, store, '/settings/payment')
  const card = (name: string) => page.getByRole('region', { name, exact: true })
  const save = async () => {
    await page.getByRole('button', { name: 'Save Changes' }).click()
    await page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).click()
    await expect(page.getByText('Payment settings saved.')).toBeVisible()
  }
  await page.getByRole('switch', { name: 'Stripe online' }).click()
  // Switching Stripe on for online sales has switched it on in the store as well.
  await expect(page.getByRole('switch', { name: 'Stripe in-store' })).toBeChecked()
  // The keys typed in this test all end in “_e2e”, so a single pattern can find any of them in the
  // answers at the end.
  await card('Stripe').getByLabel('Publishable Key').fill('pk_test_e2e')
  await card('Stripe').getByLabel('Secret Key').fill('sk_test_e2e')
  // The test code needs a key that has been saved. After saving, the same button works.
  await expect(card('Stripe').getByRole('button', { name: 'Generate test QR code' })).toBeDisabled()
  await page.getByRole('switch', { name: 'M-Pesa in-store' }).click()
  // The till would call every payment to the store's number a test if this could not be changed.
  const toNumber = card('M-Pesa').getByRole('switch', { name: 'C2B — Till / Paybill' })
  await toNumber.click()
  await expect(card('M-Pesa').getByRole('radio', { name: 'Production' })).toBeVisible()
  // Switched off again, so that what is saved and tested below is the prompt on the phone.
  await toNumber.click()
  await card('M-Pesa').getByRole('switch', { name: 'STK Push (automated prompt)' }).click()
  await card('M-Pesa').getByLabel('Business Shortcode').fill('174379')
  for (const key of ['Consumer Key', 'Consumer Secret', 'Passkey']) {
    await card('M-Pesa').getByLabel(key).fill('mpesa_e2e')
  }
  await expectAccessible(page)
  await save()
  // Once saved, the field shows dots in place of the key.
  await expect(card('Stripe').getByLabel('Secret Key')).toHaveValue(/^•+$/)

  await card('Stripe').getByRole('button', { name: 'Generate test QR code' }).click()
  await expect(card('Stripe').getByRole('img', { name: 'Test payment QR code' })).toBeVisible()
  await card('M-Pesa').getByRole('button', { name: 'Test connection' }).click()
  await expect(card('M-Pesa').getByText('✅ M-Pesa accepts your credentials.')).toBeVisible()

  await page.reload()
  await expect(card('M-Pesa')).toContainText('In-store only')
  await card('M-Pesa').getByRole('button', { name: 'Configure' }).click()
  // The dots are still there after a reload, so the page knows that a key is stored without having
  // to show it.
  await expect(card('M-Pesa').getByLabel('Passkey')).toHaveValue(/^•+$/)
  // Looks through the collected answers of the functions and procedures, since a key could be sent
  // to the browser without ever being displayed.
  expect(answers.join()).not.toMatch(/_e2e/)
})
