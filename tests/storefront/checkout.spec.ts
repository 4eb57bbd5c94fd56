/*
 * Takes shoppers through the marketplace checkout as guests and with accounts, on one device or
 * two, and through closed payment windows, lost answers, ended sessions and reloads. openSeller
 * makes a store with one product on sale, openShopper an account with goods in its bag, and
 * openBuying and goToPay chain these with a test payment provider. payInWindow has to be set up on
 * a page before its pay button is clicked, and its optional callback decides the outcome or acts
 * while the payment is open. The provider's record of payments then shows whether somebody was
 * charged too often. A test that opens a provider also closes it.
 */
import type { Page } from '@playwright/test'
import { openProviders, type Providers } from '../../backend/testing/providers.ts'
import { connect, expect, expectAccessible, keys, mailTo, openStore, test } from '../support/fixtures.ts'
import { payInWindow } from '../support/payment-window.ts'
import { onHost } from '../support/servers.ts'
import { expectStock, shelve } from '../support/shop.ts'

// Applies to the whole file. The location permission is granted in advance, so detecting the
// location needs no prompt. The position is 0.01 degrees of latitude, about 1.1 km, from the
// stores that openSeller places, which is near enough for delivery.
test.use({
  deploymentMode: 'marketplace',
  permissions: ['geolocation'],
  geolocation: { latitude: -1.29, longitude: 36.82 },
})

/**
 * Opens a store that shoppers on the marketplace can buy from. Besides the ids of its goods it
 * returns a cart line in the form that the shop keeps for guests in localStorage.
 */
async function openSeller(name: string, product: string, price: number) {
  const store = await openStore(name)
  const goods = (await shelve(store, [{ name: product, price }]))(product)
  const service = connect(keys().service)
  const standing = { marketplace_status: 'active', listing_status: 'approved' } as const
  // Both statuses, the position and the permission to schedule orders are set with the service
  // key, after the store has its goods.
  await service
    .from('stores')
    .update({ ...standing, latitude: -1.28, longitude: 36.82, allow_order_scheduling: true })
    .eq('id', store.id)
    .throwOnError()
  // The product has a switch of its own besides the store's statuses. takeOffSale turns the same
  // one off.
  await service.from('products').update({ is_online_enabled: true }).eq('id', goods.product).throwOnError()
  // The stored price is stale on purpose.
  const line = {
    productId: goods.product,
    variantId: goods.variant,
    storeId: store.id,
    quantity: 1,
    unitPrice: 1,
    productName: product,
    storeName: name,
    slug: 'stale',
  }
  return { store, goods, line }
}

/**
 * One update for the whole list of products, so the goods of several sellers leave the sale
 * together.
 */
const takeOffSale = (products: string[]) =>
  connect(keys().service)
    .from('products')
    .update({ is_online_enabled: false })
    .in('id', products)
    .throwOnError()

interface Goods {
  product: string
  variant: string
}

/** Somebody with an account, and one of these goods in its bag. */
async function openShopper(goods: Goods) {
  // Eight random characters keep the address from clashing with accounts of other tests or earlier
  // runs.
  const account = { email: `shopper-${crypto.randomUUID().slice(0, 8)}@e2e.co.ke`, password: 'Sunny-day-42' }
  const client = connect()
  await client.auth.signUp({ ...account, options: { data: { full_name: 'Wanjiku' } } })
  // The client that signed up also fills the bag, so the bag belongs to the account and is there
  // on whichever device signs in. Adding the same goods again adds to the quantity: 1 and then 5
  // make 6.
  const add = async ({ product, variant }: Goods, quantity = 1) => {
    const added = {
      p_product_id: product,
      p_variant_id: variant,
      p_quantity: quantity,
      p_session_id: 'phone',
    }
    await client.rpc('add_to_cart', added).throwOnError()
  }
  await add(goods)
  // Fills in the form on the page as it stands and doesn't navigate, so it also serves where the
  // checkout itself asks for a new sign-in.
  const signInTo = async (page: Page) => {
    await page.getByLabel('Email Address').fill(account.email)
    await page.getByLabel('Password', { exact: true }).fill(account.password)
    await page.getByRole('button', { name: 'Sign In' }).click()
  }
  /** As far as the button that pays. */
  const checkOut = async (page: Page) => {
    await page.goto(onHost('shop', '/login?redirect=/checkout'))
    await signInTo(page)
    // Collecting from the store needs no delivery address, so a phone number is the one detail
    // typed below.
    await page.getByText('Collect from store').click()
    await page.getByRole('button', { name: 'Continue to Shipping' }).click()
    await page.getByLabel('Phone').fill('0712345678')
    await page.getByRole('button', { name: 'Continue to Payment' }).click()
    await page.getByRole('button', { name: 'Review Order' }).click()
  }
  return { client, add, signInTo, checkOut }
}

/**
 * The part of the fixture that the helpers use. Tests pass it in, since a plain function can't ask
 * Playwright for fixtures.
 */
type StandInFor = (names: ['paystack'], standIn: Providers) => Promise<void>

/** A shopper with one product of a new seller in the bag, and who takes the payment. */
async function openBuying(standInFor: StandInFor, seller: string, price: number) {
  const { goods } = await openSeller(seller, 'Mat', price)
  const providers = await openProviders()
  await standInFor(['paystack'], providers)
  return { goods, providers, shopper: await openShopper(goods) }
}

/** The same, at the button that pays. */
async function goToPay(page: Page, standInFor: StandInFor, seller: string, price: number) {
  const buying = await openBuying(standInFor, seller, price)
  // Comes before the checkout so that the payment window is already being handled when the test
  // clicks the button.
  await payInWindow(page, buying.providers)
  await buying.shopper.checkOut(page)
  return buying
}

test('a guest closes the payment window, keeps the cart, and then pays once for both stores', async ({
  page,
  standInFor,
}) => {
  // The prices add up to the 1,550.50 on the pay button. The cart lines say 1 for each, so that
  // sum shows the stored price is not used.
  const sellers = [
    await openSeller('Pwani Weavers', 'Kikoi', 1200),
    await openSeller('Chai House', 'Tea', 350.5),
  ]
  const providers = await openProviders()
  await standInFor(['paystack'], providers)
  // Read through the callback when a payment window opens: false closes it unpaid, true pays.
  // Flipping the variable later changes the outcome without setting the window up again.
  let isPaying = false
  await payInWindow(page, providers, () => isPaying)
  // An empty cart leads from the checkout to the cart page. The visit also puts the browser on the
  // shop's origin, without which the next step would write to another localStorage.
  await page.goto(onHost('shop', '/checkout'))
  await expect(page).toHaveURL(/\/cart$/)
  const cart = JSON.stringify(sellers.map(({ line }) => line))
  await page.evaluate((lines) => localStorage.setItem('brellix_shop_guest_cart', lines), cart)

  const email = sellers[0]?.store.email.replace('owner', 'guest') ?? ''
  // Two days are 2 × 86,400,000 ms, and the first ten characters of the ISO form are the date.
  const inTwoDays = new Date(Date.now() + 2 * 86_400_000).toISOString().slice(0, 10)
  await page.goto(onHost('shop', '/checkout'))
  const time = page.getByLabel('Delivery time')
  // A date alone survives the pricing of the location, and is not ordered as "as soon as possible".
  await time.pressSequentially('12')
  await page.getByRole('button', { name: 'Detect My Location' }).click()
  await page.getByRole('button', { name: 'Continue to Shipping' }).click()
  // With the time only half entered, the step must not go on but lead the shopper back to the
  // field.
  await expect(time).toBeFocused()
  await time.fill(`${inTwoDays}T12:30`)
  await page.getByRole('button', { name: 'Continue to Shipping' }).click()
  await page.getByLabel('Full Name').fill('Amina Otieno')
  await page.getByRole('main').getByLabel('Email').fill(email)
  await page.getByLabel('Phone').fill('0712345678')
  await page.getByLabel('Delivery Address').fill('1 Moi Avenue')
  // Too far for these stores, until it is corrected.
  await page.getByLabel('City').fill('Mombasa')
  await page.getByRole('button', { name: 'Continue to Payment' }).click()
  await expect(page.getByText('Outside the delivery area').first()).toBeVisible()
  await page.goBack()
  await page.getByLabel('City').fill('Westlands')
  await page.getByRole('button', { name: 'Continue to Payment' }).click()
  // The number given as contact is offered for the payment, so it needn't be typed twice.
  await expect(page.getByLabel('M-Pesa Phone Number')).toHaveValue('0712345678')
  await page.getByRole('button', { name: 'Review Order' }).click()
  const payButton = page.getByRole('button', { name: 'Pay KES 1,550.50' })
  await payButton.click()
  await expect(page.getByText('Payment not completed')).toBeVisible()
  await expectAccessible(page)

  isPaying = true
  // The money is taken while the server restarts, then its database is away, and then the processor can't be asked: paying
  // again must only find it.
  const away = { error: { code: 'busy', message: 'The database does not answer.' } }
  // Counts the attempts to confirm. The first gets no answer and the second a 503, and both are
  // followed by another. The third gets a 500, after which the page gives up, which is why exactly
  // three are expected.
  let confirmations = 0
  await page.route('**/storefront-checkout', (route) => {
    // The endpoint serves several actions, told apart by the text of the request's body. Whatever
    // is not a confirmation goes through to the backend.
    if (!route.request().postData()?.includes('"confirm"')) return route.continue()
    confirmations++
    if (confirmations === 1) return route.abort()
    if (confirmations === 2) return route.fulfill({ status: 503, json: away })
    return route.fulfill({ status: 500, json: { error: 'Not now' } })
  })
  // As when a phone drops the page for the payment prompt.
  await page.reload()
  // The steps are walked again without typing, so the answers must have survived the reload.
  for (const name of ['Continue to Shipping', 'Continue to Payment', 'Review Order'])
    await page.getByRole('button', { name }).click()
  await payButton.click()
  await expect(page.getByText('Payment not confirmed')).toBeVisible()
  expect(confirmations).toBe(3)
  // What both sellers take off sale meanwhile leaves the cart, but not the page on which it is being paid.
  await page.route('**/storefront-checkout', async (route) => {
    if (route.request().postData()?.includes('"place"'))
      await takeOffSale(sellers.map(({ goods }) => goods.product))
    await route.fallback()
  })
  await payButton.click()
  await expect(page.getByRole('heading', { name: 'Order Confirmed' })).toBeVisible()
  // The mail may go to a mistyped address.
  await expect(page.getByRole('link', { name: /^#/ }).first()).toHaveAttribute('href', /\/order#\w+/)
  // The pay button was pressed three times, yet there are two payments in all.
  expect(providers.payments.size).toBe(2)
  await mailTo(email)
  for (const { store, goods } of sellers) {
    const { data } = await store.client
      .from('online_orders')
      .select('payment_status, estimated_delivery')
      .eq('store_id', store.id)
    // One entry means one order for this store, and its time must be the 12:30 that was chosen.
    // The stock of nine is ten less the one sold, so the repeated attempts did not take a second
    // piece.
    expect(data).toEqual([{ payment_status: 'paid', estimated_delivery: expect.stringMatching(/12:30 PM$/) }])
    await expectStock(store, goods, 9)
  }
  // The confirmation doesn't outlive a reload. The cart is empty by now, so the shopper ends on
  // the cart page as at the start.
  await page.reload()
  await expect(page).toHaveURL(/\/cart$/)
  await providers.close()
})

test('what a shopper paid for on one device is not sold to them again on another', async ({
  page,
  browser,
  standInFor,
}) => {
  const { providers, shopper } = await openBuying(standInFor, 'Siku Soaps', 300)
  // A page opened from the browser gets a context of its own, sharing no cookies or storage with
  // the other page, as a second device would.
  const phone = await browser.newPage()
  const payButton = { name: 'Pay KES 300' }
  // Both devices stand at an enabled pay button before either pays, so the phone still shows a bag
  // that will have been bought by then.
  for (const device of [phone, page]) {
    await payInWindow(device, providers)
    await shopper.checkOut(device)
    await expect(device.getByRole('button', payButton)).toBeEnabled()
  }
  await page.getByRole('button', payButton).click()
  await expect(page).toHaveURL(/\/account\?tab=orders$/)
  await phone.getByRole('button', payButton).click()
  await expect(phone.getByText('What you ordered on another device is in your account')).toBeVisible()
  await expect(phone).toHaveURL(/\/cart$/)
  // The phone's click must discover the purchase before a payment starts, so the count stays at
  // one.
  expect(providers.payments.size).toBe(1)
  await phone.close()
  await providers.close()
})

test('whoever pays for the same bag on two devices at once gets one payment back, and is not asked for a third', async ({
  page,
  browser,
  standInFor,
}) => {
  const { providers, shopper } = await openBuying(standInFor, 'Nuru Candles', 250)
  const phone = await browser.newPage()
  const pay = (device: Page) => device.getByRole('button', { name: 'Pay KES 250' }).click()
  await payInWindow(phone, providers)
  // The callback runs while this page's payment is open. In it the phone pays and reaches its
  // orders, and only then does the page's own payment go through. Both are really paid, which
  // forces the later one to be given back.
  await payInWindow(page, providers, async () => {
    await pay(phone)
    await expect(phone).toHaveURL(/\/account\?tab=orders$/)
    return true
  })
  // Both devices must be at the pay button first, since the phone is clicked from within the
  // page's payment.
  for (const device of [phone, page]) await shopper.checkOut(device)
  await pay(page)
  await expect(page.getByText('Nothing was bought with this payment')).toBeVisible()
  await expect(page).toHaveURL(/\/cart$/)
  expect(providers.payments.size).toBe(2)
  await phone.close()
  await providers.close()
})

test('what another device puts into the bag during a payment stays there', async ({ page, standInFor }) => {
  const added = await openSeller('Jua Mirrors', 'Mirror', 120)
  const { goods, providers, shopper } = await openBuying(standInFor, 'Mwezi Lamps', 800)
  // More than will be left in stock.
  await shopper.add(goods, 5)
  // Another seller's product enters the bag while the payment is open, and then the payment
  // succeeds.
  await payInWindow(page, providers, () => shopper.add(added.goods).then(() => true))
  await shopper.checkOut(page)
  await page.getByRole('button', { name: 'Pay KES 4,800' }).click()
  await expect(page.getByText('Payment successful')).toBeVisible()
  // At once, since such a notice goes by itself.
  expect(await page.getByText('We changed the quantity in your bag').count()).toBe(0)
  await expect(page).toHaveURL(/\/account\?tab=orders$/)
  await page.goto(onHost('shop', '/cart'))
  // The lamps are gone and the mirror at 120 stays. Label and amount are separate elements, so
  // their joined text has no space between them.
  await expect(page.getByRole('main')).toContainText('SubtotalKES 120')
  await providers.close()
})

test('a shopper whose session ends amid the checkout signs in again and finds the bag and the answers there', async ({
  page,
  standInFor,
}) => {
  const { shopper, providers } = await goToPay(page, standInFor, 'Mtepe Mats', 450)
  const pay = page.getByRole('button', { name: 'Pay KES 450' })
  await expect(pay).toBeEnabled()
  // The global scope ends the account's sessions everywhere, the browser's included. It is done
  // from the other client, so the page learns of it only when the shopper pays.
  await shopper.client.auth.signOut({ scope: 'global' })
  await pay.click()
  await expect(page.getByText('You are signed out')).toBeVisible()
  await shopper.signInTo(page)
  await expect(page).toHaveURL(/\/checkout/)
  await expect(page.getByRole('main')).toContainText('KES 450')
  await expect(page.getByRole('radio', { name: 'Pickup' })).toBeChecked()
  await page.getByRole('button', { name: 'Continue to Shipping' }).click()
  await expect(page.getByLabel('Phone')).toHaveValue('0712345678')
  // The ended session is noticed before a payment begins, so nothing was charged.
  expect(providers.payments.size).toBe(0)
  await providers.close()
})

test('a payment whose order is lost, as after a restored backup, is not taken once more', async ({
  page,
  standInFor,
}) => {
  const { providers, shopper } = await goToPay(page, standInFor, 'Dhow Sails', 700)
  const lost = { error: { code: 'order_lost', message: 'Please don’t pay again' } }
  // Registered when the page already stands at the pay button. It replaces just the confirmation,
  // so placing the order and paying happen as usual.
  await page.route('**/storefront-checkout', async (route) => {
    if (!route.request().postData()?.includes('"confirm"')) return route.fallback()
    // What was put into the bag since the backup is lost too.
    await shopper.client.rpc('clear_shopper_cart').throwOnError()
    await route.fulfill({ status: 409, json: lost })
  })
  const pay = page.getByRole('button', { name: 'Pay KES 700' })
  await pay.click()
  await expect(page.getByText('Please don’t pay again')).toBeVisible()
  // The button stays on the page but can't be pressed, even though the bag on the server is empty:
  // a second press could charge the shopper again.
  await expect(pay).toBeDisabled()
  await providers.close()
})

test('the browser’s Back and a reload keep what was typed', async ({ page }) => {
  const { line } = await openSeller('Lakeside Pots', 'Pot', 900)
  await page.goto(onHost('shop', '/cart'))
  await page.evaluate((cart) => localStorage.setItem('brellix_shop_guest_cart', cart), JSON.stringify([line]))
  await page.goto(onHost('shop', '/checkout'))
  const main = page.getByRole('main')
  const toContact = page.getByRole('button', { name: 'Continue to Shipping' })
  // A window this low leaves part of the step outside the view, so the message about the delivery
  // area has to be brought into sight to pass.
  await page.setViewportSize({ width: 390, height: 500 })
  await expect(page.getByText('To continue, choose a place')).toBeVisible()
  await page.getByRole('button', { name: 'Mombasa' }).click()
  await expect(page.getByText('Outside the delivery area')).toBeInViewport()
  // Collecting the goods lifts the limit on distance, so the step can be finished despite the town
  // chosen before.
  await page.getByRole('radio', { name: 'Pickup' }).click()
  await toContact.click()
  await main.getByLabel('Full Name').fill('Amina Otieno')
  await page.goBack()
  await toContact.click()
  await expect(main.getByLabel('Full Name')).toHaveValue('Amina Otieno')
  await main.getByLabel('Email').fill('amina@example.com')
  await main.getByLabel('Phone').fill('0712345678')
  await page.getByRole('button', { name: 'Continue to Payment' }).click()
  await page.getByRole('button', { name: 'Review Order' }).click()
  await expect(page.getByRole('heading', { name: 'Review Order' })).toBeVisible()
  // Twice back leads from the review over the payment to the contact details.
  await page.goBack()
  await page.goBack()
  await main.getByLabel('Phone').fill('0733999888')
  await page.getByRole('button', { name: 'Continue to Payment' }).click()
  // The payment number was already filled from the old phone number, and must follow the
  // correction.
  await expect(page.getByLabel('M-Pesa Phone Number')).toHaveValue('0733999888')
  await page.goBack()
  await main.getByLabel('Full Name').fill('Amina Wanjiru')
  // The new name has not been submitted with a button yet, so it survives only if typing alone
  // saves it.
  await page.reload()
  await expect(page.getByRole('radio', { name: 'Pickup' })).toBeChecked()
  // The reload returns to the first step, with its choice kept, so the contact details are one
  // click away.
  await toContact.click()
  await expect(main.getByLabel('Full Name')).toHaveValue('Amina Wanjiru')
  await expect(main.getByLabel('Phone')).toHaveValue('0733999888')
})

test('a checkout that is half done takes an address that is corrected in the account', async ({ page }) => {
  const { goods } = await openSeller('Nakuru Lamps', 'Lamp', 300)
  const shopper = await openShopper(goods)
  const where = { full_name: 'Wanjiku', phone: '0712345678', city: 'Nairobi', country: 'Kenya' }
  // Saved as the account's default, so the checkout fills it in by itself.
  const address = { ...where, address_line1: '1 Moi Avenue', is_default: true }
  const added = await shopper.client.rpc('save_shopper_address', { p_address: address }).throwOnError()
  const toContact = page.getByRole('button', { name: 'Continue to Shipping' })
  await page.goto(onHost('shop', '/login?redirect=/checkout'))
  await shopper.signInTo(page)
  await toContact.click()
  await expect(page.getByLabel('Delivery Address')).toHaveValue('1 Moi Avenue')
  // From here the checkout has a phone number that differs from the account's.
  await page.getByLabel('Phone').fill('0733999888')
  // Sends the changed field alone, with the id of the saved address.
  const corrected = { p_address_id: added.data.id, p_address: { address_line1: '7 Biashara Street' } }
  await shopper.client.rpc('save_shopper_address', corrected).throwOnError()
  await page.reload()
  await toContact.click()
  // The two sources must be merged by field: the phone typed here wins over the account, while the
  // address line, untouched in the checkout, takes the account's new value.
  await expect(page.getByLabel('Phone')).toHaveValue('0733999888')
  await expect(page.getByLabel('Delivery Address')).toHaveValue('7 Biashara Street')
})
