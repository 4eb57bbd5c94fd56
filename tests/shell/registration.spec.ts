/*
 * Walks through opening a store at `/register/owner`, as a newcomer, an existing account, a
 * signed-in owner and an unconfirmed shopper. Tests take an identity from `newcomer`, run
 * `fillDetails` and then `fillStore`, and where the address is unconfirmed type the code that
 * `mailedCode` reads from the mail. The order matters, since the store step only appears once the
 * details are accepted. Some tests refuse or lose the request that creates the store and then
 * repeat it; the last one replaces the configuration to show the request to join instead.
 */
import { randomBytes } from 'node:crypto'
import type { Page } from '@playwright/test'
import {
  confirmAddress,
  connect,
  expect,
  expectAccessible,
  mailTo,
  openStore,
  signIn,
  signInWithForm,
  test,
} from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'

const PASSWORD = 'Sunny-day-42'

/**
 * Three random bytes make six hex digits, such as A1B2C3, which serve as the store code and, in
 * lower case, keep the email address unique too. Tests split off `code` so that the rest is just
 * the email and password that signing in takes.
 */
function newcomer() {
  const code = randomBytes(3).toString('hex').toUpperCase()
  return { code, email: `ada-${code.toLowerCase()}@e2e.co.ke`, password: PASSWORD }
}

/**
 * Fills in the first step and ends on the store step. It loads the page only if the browser isn't
 * there yet, so a test that has reloaded it or signed in to it goes on with the form as it stands.
 */
async function fillDetails(page: Page, email: string) {
  if (!page.url().endsWith('/register/owner')) await page.goto('/register/owner')
  await page.getByLabel('Full Name').fill('Ada Lovelace')
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(PASSWORD)
  await page.getByLabel('Confirm Password').fill(PASSWORD)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Continue to Store Setup' }).click()
}

/**
 * Expects the store step to be open and leaves it with the given code, Kenya and KES. On the way
 * it takes wrong turns, a code in use and a country in another currency, to see that their
 * messages come and the form recovers.
 */
async function fillStore(page: Page, code: string) {
  await page.getByLabel('Store Name').fill('Ada & Daughters')
  // The suggested code is made from the name: Ada & Daughters without the spaces and the
  // ampersand, in capitals, cut to six letters.
  await expect(page.getByLabel('Store Code')).toHaveValue('ADADAU')
  await page.getByLabel('Store Code').fill('KETTLE')
  await expect(page.getByText('The store code KETTLE is already in use')).toBeVisible()
  // For A1B2C3 this types a space, a1b2c3 and a hyphen; the field has to drop the extra characters
  // and turn the letters into capitals.
  await page.getByLabel('Store Code').fill(` ${code.toLowerCase()}-`)
  await expect(page.getByLabel('Store Code')).toHaveValue(code)
  await expect(page.getByText('Available')).toBeVisible()
  await page.getByLabel('Country').click()
  await page.keyboard.type('United Kingdom')
  await page.keyboard.press('Enter')
  await expect(page.getByText('The built-in storefront sells in KES only')).toBeVisible()
  await page.getByLabel('Country').click()
  await page.keyboard.type('Kenya')
  await page.keyboard.press('Enter')
  await expect(page.getByLabel('Store currency')).toHaveText('KES — Kenyan Shilling')
  await expect(page.getByText('The built-in storefront sells in KES only')).toHaveCount(0)
}

/**
 * Takes the first run of exactly six digits from the mail's text. If there is none the result is
 * empty, and the test fails later, at the step that needs the code.
 */
async function mailedCode(email: string) {
  return (await mailTo(email)).text?.match(/\b\d{6}\b/)?.[0] ?? ''
}

test('what a new owner has filled in is still there when a phone drops the page for the mail', async ({
  page,
}) => {
  const { code, email } = newcomer()
  await fillDetails(page, email)
  await fillStore(page, code)
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await expect(page.getByLabel('Verification Code')).toBeFocused()
  page.on('dialog', (question) => question.accept())
  await page.reload()
  await expect(page.getByLabel('Email Address')).toHaveValue(email)
  await expect(page.getByLabel('Password', { exact: true })).toHaveValue('')
  // The first step is filled in again, but `fillStore` isn't, so the code and the currency checked
  // next can only have survived the reload.
  await fillDetails(page, email)
  await expect(page.getByLabel('Store Code')).toHaveValue(code)
  await expect(page.getByLabel('Store currency')).toHaveText('KES — Kenyan Shilling')
})

test('an owner registers with the mailed code, gets a whole store, signs out and in again', async ({
  page,
}) => {
  const { code, ...owner } = newcomer()
  await page.goto('/login')
  await page.getByRole('link', { name: 'Create a store' }).click()
  // Sent empty, the form shows five alerts, as many as `fillDetails` has things to fill in or
  // tick, and moves to the first field.
  await page.getByRole('button', { name: 'Continue to Store Setup' }).click()
  await expect(page.getByLabel('Full Name')).toBeFocused()
  await expect(page.getByRole('alert')).toHaveCount(5)
  await expectAccessible(page)

  await fillDetails(page, owner.email)
  await fillStore(page, code)
  // Whoever presses Back to see the step before can stay, with all that was typed.
  const question = page.waitForEvent('dialog')
  // The timer lets `evaluate` return first, so it can't be left waiting on a page that is asking
  // its question. Dismissing the question means staying.
  await page.evaluate(() => setTimeout(() => history.back()))
  await (await question).dismiss()
  await expect(page.getByLabel('Store Code')).toHaveValue(code)
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  const typed = page.getByLabel('Verification Code')
  await expect(typed).toBeFocused()
  await expectAccessible(page)
  const right = await mailedCode(owner.email)
  // The wrong code must differ from the mailed one, so 222222 is typed if that happens to be
  // 111111.
  await typed.fill(right === '111111' ? '222222' : '111111')
  await typed.press('Enter')
  await expect(typed).toHaveAccessibleDescription(/^That code is incorrect\./)
  // A code typed in two groups counts as well: 123456 goes in as 123 456.
  await typed.fill(`${right.slice(0, 3)} ${right.slice(3)}`)
  await typed.press('Enter')
  await expect(page).toHaveURL(/\/app\/dashboard$/)

  const client = connect()
  await client.auth.signInWithPassword(owner)
  const { data: store } = await client.from('stores').select('*').eq('store_code', code).single()
  expect(store).toMatchObject({
    store_name: 'Ada & Daughters',
    country: 'Kenya',
    currency: 'KES',
    timezone: 'Africa/Nairobi',
  })
  const storeId = store?.id ?? ''
  const parts = await Promise.all([
    client.from('categories').select('id').eq('store_id', storeId),
    client.from('chart_of_accounts').select('id').eq('store_id', storeId),
    client.from('payment_settings').select('id').eq('store_id', storeId),
    client.from('roles').select('id').eq('store_id', storeId),
  ])
  // If a query fails its `data` is null and the length undefined, which is no number above zero,
  // so a failure doesn't pass for a filled table.
  for (const { data } of parts) expect(data?.length).toBeGreaterThan(0)

  await page.getByRole('button', { name: /Ada Lovelace/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page).toHaveURL(/\/login$/)
  await signInWithForm(page, owner)
  await expect(page).toHaveURL(/\/dashboard$/)
})

test('a store that could not be created at once needs no second code', async ({ page }) => {
  const { code, email } = newcomer()
  let refusals = 1
  // The count is compared before it goes down: the first request finds 1 and is refused, the next
  // finds 0 and goes through to the server.
  await page.route('**/rpc/create_owner_store', (route) =>
    refusals-- > 0
      ? route.fulfill({ status: 400, json: { code: '22023', message: 'The store is not ready yet.' } })
      : route.continue(),
  )
  await fillDetails(page, email)
  await fillStore(page, code)
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await expect(page.getByText('No mail server is set up')).toBeVisible()
  await page.getByLabel('Verification Code').fill(await mailedCode(email))
  await page.keyboard.press('Enter')
  await expect(page.getByRole('main').getByRole('alert')).toHaveText('The store is not ready yet.')
  // The second try sends no code. The address was confirmed on the first one, and only the
  // creation of the store has to be repeated.
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await expect(page).toHaveURL(/\/app\/dashboard$/)
})

test('a store whose response was lost is not opened a second time', async ({ page }) => {
  const { code, ...owner } = newcomer()
  await loseNextResponse(page, '**/rpc/create_owner_store')
  await fillDetails(page, owner.email)
  await fillStore(page, code)
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await page.getByLabel('Verification Code').fill(await mailedCode(owner.email))
  await page.keyboard.press('Enter')
  await expect(page.getByRole('main').getByRole('alert')).toHaveText('Check your connection and try again.')
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await expect(page).toHaveURL(/\/app\/dashboard$/)
  const client = connect()
  await client.auth.signInWithPassword(owner)
  const { data } = await client.from('user_stores').select('stores(store_code)')
  // A store from each of the two tries would give two rows here.
  expect(data).toEqual([{ stores: { store_code: code } }])
})

test('an address with an account opens its store with the password that it has', async ({ page }) => {
  const { code, email } = newcomer()
  const password = 'Rainy-day-42'
  await connect().auth.signUp({ email, password })
  // The account has another password than the one `fillDetails` types, so the first try has to be
  // turned away.
  await confirmAddress({ email, password })
  await fillDetails(page, email)
  await fillStore(page, code)
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await expect(page.getByText(`An account already exists for ${email}.`)).toBeVisible()
  await expect(page.getByRole('link', { name: 'Sign in instead' })).toBeVisible()
  await page.getByRole('button', { name: 'Create Store' }).click()
  await expect(page.getByRole('main').getByRole('alert')).toContainText('enter your existing password')

  await page.getByRole('button', { name: 'Back' }).click()
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Continue to Store Setup' }).click()
  await page.getByRole('button', { name: 'Create Store' }).click()
  await expect(page).toHaveURL(/\/app\/dashboard$/)
})

test('the signed-in owner of a store adds another without saying again who they are', async ({ page }) => {
  const owner = await openStore()
  // A confirmed address is what lets this owner press Create Store without a code; the shopper
  // further down, who has none, is asked to verify.
  await confirmAddress(owner)
  const { code } = newcomer()
  await signIn(page, owner)
  await page.goto('/register/owner')
  await expect(page.getByLabel('Full Name')).toHaveValue('Ada Owner')
  await expect(page.getByLabel('Email Address')).toHaveValue(owner.email)
  await expect(page.getByText('You are signed in with this account.')).toBeVisible()
  await expect(page.getByLabel('Password', { exact: true })).toHaveCount(0)
  await page.getByRole('checkbox').check()
  await page.getByRole('button', { name: 'Continue to Store Setup' }).click()
  await fillStore(page, code)
  await page.getByRole('button', { name: 'Create Store' }).click()
  await expect(page).toHaveURL(/\/app\/dashboard$/)
  await owner.client.auth.signInWithPassword(owner)
  const stores = await owner.client.from('user_stores').select('role').eq('is_active', true)
  expect(stores.data).toEqual([{ role: 'owner' }, { role: 'owner' }])

  // The work goes on in the new store, also when the page is loaded again.
  await expect(page.getByRole('banner').getByRole('button', { name: 'Ada & Daughters' })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('banner').getByRole('button', { name: 'Ada & Daughters' })).toBeVisible()
})

test('a shopper who never confirmed the address does so to open a store', async ({ page }) => {
  const { code, ...shopper } = newcomer()
  await connect().auth.signUp(shopper)
  await signIn(page, shopper, '/register/owner')
  // Being signed in isn't enough here: the form still has the password fields that a confirmed
  // owner is spared.
  await fillDetails(page, shopper.email)
  await fillStore(page, code)
  await page.getByRole('button', { name: 'Verify Email & Create' }).click()
  await page.getByLabel('Verification Code').fill(await mailedCode(shopper.email))
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/app\/dashboard$/)
})

test('where operators choose the merchants, people ask to join', async ({ page }) => {
  // Only what the browser reads is replaced; the deployment itself keeps its mode.
  await page.route('**/rest/v1/deployment_config*', (route) =>
    route.fulfill({ json: { mode: 'marketplace', feature_overrides: {}, branding: {} } }),
  )
  await page.goto('/register/owner')
  await expect(page.getByRole('heading', { name: 'Request to join' })).toBeVisible()
  await expectAccessible(page)
  // Only the holder of the address learns that it has an account.
  const { code: _, ...known } = newcomer()
  await connect().auth.signUp(known)
  await page.getByLabel('Your name').fill('Ada')
  await page.getByLabel('Email').fill(known.email)
  await page.getByLabel('Password', { exact: true }).fill('Sunny-day-42')
  await page.getByRole('button', { name: 'Continue' }).click()
  await expect(page.getByText(`We sent a 6-digit code to ${known.email}`)).toBeVisible()
  await page.getByLabel('Verification Code').fill(await mailedCode(known.email))
  await page.getByRole('button', { name: 'Verify & Continue' }).click()
  await expect(page.getByText(`An account already exists for ${known.email}`)).toBeVisible()

  await page.route('**/rpc/resolve_onboarding_template', (route) => route.fulfill({ json: [] }))
  await page.route('**/rest/v1/categories*', (route) =>
    route.fulfill({ json: [{ id: crypto.randomUUID(), name: 'Food' }] }),
  )
  const owner = await openStore()
  await confirmAddress(owner)
  await signIn(page, owner, '/register/owner')
  await expect(page.getByRole('heading', { name: 'Apply to sell on the marketplace' })).toBeVisible()
  // No form is set up for the category, so it asks the usual questions.
  await expect(page.getByLabel('About your business')).toBeVisible()
})
