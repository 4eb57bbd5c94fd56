/*
 * Drives the shop host in a real browser and checks what a shopper keeps across signing up, a
 * forgotten password, going back, keyboard use and a failed request. The first two tests create
 * the accounts they need under random addresses, so runs don't meet each other's data. The others
 * only read the pages as a guest finds them, or answer a request themselves. Rows are prepared
 * through API clients before the browser opens a page, and mails are read from the program's
 * outbox. The steps within a test build on each other, so their order matters.
 */
import { connect, expect, expectAccessible, keys, mailTo, openStore, test } from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { onHost } from '../support/servers.ts'
import { shelve } from '../support/shop.ts'

test("a guest's bag and wishlist survive signing up, which leads back to the checkout", async ({ page }) => {
  const store = await openStore('Lamu Baskets')
  const { product } = (await shelve(store, [{ name: 'Kiondo', price: 900 }]))('Kiondo')
  const service = connect(keys().service)
  // The store's statuses and the product's online flag are set before the listings are asked for,
  // because the address of the product page is built from the slug they return.
  await service
    .from('stores')
    .update({ marketplace_status: 'active', listing_status: 'approved' })
    .eq('id', store.id)
    .throwOnError()
  await service.from('products').update({ is_online_enabled: true }).eq('id', product).throwOnError()
  // Without an argument, connect uses the anonymous key, so the listing is read with a visitor's
  // rights and not with those of the service client.
  const listings = await connect().rpc('storefront_listings', { p_product_ids: [product] })
  const main = page.getByRole('main')
  const dialog = page.getByRole('dialog')

  await page.goto(onHost('shop', `/product/${listings.data?.[0]?.product_slug}`))
  await main.getByRole('button', { name: 'Add Kiondo to wishlist' }).first().click()
  await page.getByRole('banner').getByRole('button', { name: 'Wishlist' }).click()
  // Two quick presses must count as one. The bag then holds 1 piece, and one increase on the cart
  // page makes 2 × 900 = 1,800; had both presses counted, it would be 3 × 900 = 2,700.
  await dialog.getByRole('button', { name: 'Add to Bag' }).dblclick({ delay: 150 })
  await expect(page.getByText('Kiondo has been added to your cart')).toBeVisible()
  await page.goto(onHost('shop', '/cart'))
  await main.getByRole('button', { name: 'Increase quantity' }).click()
  await expect(main.getByText('KES 1,800').first()).toBeVisible()
  await expectAccessible(page)

  await main.getByRole('link', { name: 'Checkout' }).click()
  await main.getByText('Collect from store').click()
  await main.getByRole('button', { name: 'Continue to Shipping' }).click()
  // Pickup and this number are entered as a guest and looked for again after signing up, spaces
  // included.
  await main.getByLabel('Phone').fill('0700 123 456')
  await main.getByRole('link', { name: 'Sign In' }).click()
  await page.getByLabel('Email Address').fill(store.email.replace('owner', 'shopper'))
  await page.getByLabel('Password', { exact: true }).fill(store.password)
  await page.getByRole('button', { name: 'Sign In' }).click()
  await expect(page.getByRole('alert').filter({ hasText: 'Invalid' })).toBeVisible()
  // This press only switches to the form with the full name; the one after the accessibility check
  // submits it. Email and password aren't filled in again, so they have to carry over from the
  // refused sign-in.
  await page.getByRole('button', { name: 'Create Account' }).click()
  await page.getByLabel('Full Name').fill('Amina Otieno')
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Create Account' }).click()
  await expect(main.getByText('KES 1,800').first()).toBeVisible()
  await expect(page).toHaveURL(/\/checkout$/)
  await expect(main.getByRole('radio', { name: 'Pickup' })).toBeChecked()
  await main.getByRole('button', { name: 'Continue to Shipping' }).click()
  await expect(main.getByLabel('Full Name')).toHaveValue('Amina Otieno')
  await expect(main.getByLabel('Phone')).toHaveValue('0700 123 456')

  await page.goto(onHost('shop', '/account?tab=wishlist'))
  await expect(main.getByRole('heading', { name: 'Hello, Amina' })).toBeVisible()
  await expect(main.getByText('You have 1 item in your collection')).toBeVisible()
  await page.getByRole('banner').getByRole('button', { name: 'Cart' }).click()
  // The 2 pieces were put in the bag before the account existed, so this shows that they moved
  // into it.
  await expect(dialog.getByLabel('Quantity', { exact: true })).toHaveText('2')
  await dialog.getByRole('button', { name: 'Close' }).click()

  await main.getByRole('button', { name: 'Order History' }).click()
  await expect(main.getByRole('link', { name: 'Mail Me a Link' })).toBeVisible()
  await main.getByRole('button', { name: 'Addresses' }).click()
  await main.getByRole('button', { name: 'Add New' }).click()
  await dialog.getByLabel('Phone Number').fill('0700123456')
  await dialog.getByLabel('Street Address').fill('1 Moi Avenue')
  await dialog.getByLabel('City').fill('Mombasa')
  await dialog.getByRole('button', { name: 'Save Address' }).click()
  await expect(main.getByText('Mombasa, Kenya')).toBeVisible()
  await expectAccessible(page)

  // Pressed before the bag has loaded, as on a slow phone.
  const release = await holdRequests(page, '**/rpc/get_shopper_cart')
  // The hold is in place before the page opens, so the first request for the bag is already
  // caught.
  await page.goto(onHost('shop', `/product/${listings.data?.[0]?.product_slug}`))
  await main.getByRole('button', { name: 'Add to Bag' }).click()
  // From here the held request goes on, and later ones pass without waiting. The earlier press
  // must not have been lost meanwhile.
  release()
  await expect(page.getByText('Kiondo has been added to your cart')).toBeVisible()
  await page.goto(onHost('shop', '/account'))

  // Nothing of the account stays behind for the device's next user.
  await main.getByRole('button', { name: 'Sign Out' }).click()
  await page.getByRole('link', { name: 'Continue as Guest' }).click()
  await page.getByRole('banner').getByRole('button', { name: 'Cart' }).click()
  // The account's bag still had the Kiondo in it, so an empty one means that the guest sees none
  // of it.
  await expect(dialog.getByText('Your bag is empty')).toBeVisible()
})

test('a shopper who forgot the password chooses another on the storefront, and is let in with it', async ({
  page,
}) => {
  const email = `wanjiku-${crypto.randomUUID().slice(0, 8)}@e2e.co.ke`
  await connect().auth.signUp({
    email,
    password: 'long forgotten',
    options: { data: { full_name: 'Wanjiku' } },
  })
  await page.goto(onHost('shop', '/login'))
  await page.getByLabel('Email Address').fill(email)
  await page.getByRole('link', { name: 'Forgot your password?' }).click()
  await expect(page.getByLabel('Email', { exact: true })).toHaveValue(email)
  await page.getByRole('button', { name: 'Send reset link' }).click()
  await expect(page.getByText('If an account exists for this email')).toContainText(
    'No mail server is set up',
  )
  await expectAccessible(page)

  // mailTo waits until the mail is there. The link is taken from its text, from http up to the
  // next white space.
  await page.goto((await mailTo(email, 'Choose a new password')).text?.match(/http\S+/)?.[0] ?? '')
  // Only the beginning is compared, since the link may carry more after the path.
  await expect(page).toHaveURL((url) => url.href.startsWith(onHost('shop', '/reset-password')))
  await page.getByLabel('New password').fill('Sunny-day-42')
  await page.getByLabel('Confirm password').fill('Sunny-day-42')
  await expectAccessible(page)
  // Filling in the last field left the focus there, so Enter submits the form.
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(onHost('shop', '/login'))
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password', { exact: true }).fill('Sunny-day-42')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('heading', { name: 'Hello, Wanjiku' })).toBeVisible()
})

test('Back from a product finds the list as it was filtered, and an unknown address leads on', async ({
  page,
}) => {
  const main = page.getByRole('main')
  const count = main.getByRole('status').first()
  await page.goto(onHost('shop', '/categories'))
  await main.getByRole('link', { name: /^Furniture/ }).click()
  // The demo's trade sells out other pieces on other days.
  const filtered = page.waitForResponse(
    (response) => response.request().postData()?.includes('"minPrice":9000') ?? false,
  )
  // Typed key by key, the price passes through 9, 90 and 900. The wait above began before the
  // first key and takes only an answer whose request has 9000.
  await main.getByLabel('Minimum price').pressSequentially('9000')
  await expect(page).toHaveURL(/min=9000/)
  const { total } = await (await filtered).json()
  await expect(count).toHaveText(`${total} Items`)
  await main.getByRole('article').getByRole('link').first().click()
  // Makes sure that the product has opened before going back.
  await expect(main.getByRole('button', { name: 'Add to Bag' })).toBeVisible()
  await page.goBack()
  await expect(main.getByLabel('Minimum price')).toHaveValue('9000')
  await expect(count).toHaveText(`${total} Items`)

  await page.goto(onHost('shop', '/no-such-page'))
  await expect(main.getByRole('link', { name: 'View All Products' })).toBeVisible()
  // The first stop of the page has to lead past the header when pressed, or the second Tab would
  // not reach the link.
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await expect(main.getByRole('link', { name: 'View All Products' })).toBeFocused()
})

test('the keyboard gets past the filters to the products, and begins at the top of the one it opens', async ({
  page,
}) => {
  const main = page.getByRole('main')
  const product = main.getByRole('article').first().getByRole('link').first()
  await page.goto(onHost('shop', '/products'))
  await expect(product).toBeVisible()
  await main.getByRole('button', { name: 'Sort by' }).focus()
  await page.keyboard.press('Tab')
  await expect(main.getByRole('button', { name: 'Skip to the products' })).toBeFocused()
  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await expect(main.getByRole('button', { name: /to wishlist$/ }).first()).toBeFocused()
  await product.press('Enter')
  await expect(main.getByRole('button', { name: 'Add to Bag' })).toBeVisible()
  // The focus must be on the main element itself, not on something inside it, so that the next Tab
  // starts at its top.
  await expect(main).toBeFocused()
})

test('the keyboard gets past a notice, and back to where it was by dismissing it', async ({ page }) => {
  await page.goto(onHost('shop', '/products'))
  const add = page.getByRole('button', { name: /^Quick Add/ }).first()
  await add.focus()
  await add.press('Enter')
  const dismiss = page.getByRole('button', { name: 'Dismiss' })
  await expect(dismiss).toBeVisible()
  const last = page.getByRole('contentinfo').getByRole('link').last()
  await last.focus()
  await last.press('Tab')
  await expect(dismiss).toBeFocused()
  // The notice must not trap the keyboard or send it straight back to the footer.
  await dismiss.press('Tab')
  await expect(last).not.toBeFocused()
  // The notice is entered from the last link again, so that there is a known place to return to
  // when it is dismissed.
  await last.focus()
  await last.press('Tab')
  await dismiss.press('Enter')
  await expect(last).toBeFocused()
})

test('the page of an order opens where the database was away for a moment', async ({ page }) => {
  const away = { error: { code: 'busy', message: 'The database does not answer.' } }
  // Only the first request gets the 503; the next one reaches the server.
  await page.route('**/storefront-order', (route) => route.fulfill({ status: 503, json: away }), { times: 1 })
  await page.goto(onHost('shop', '/order#from-a-mail'))
  await expect(page.getByText("This link doesn't lead to an order")).toBeVisible()
})
