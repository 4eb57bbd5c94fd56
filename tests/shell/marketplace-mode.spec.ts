/*
 * Checks what changes for shoppers, sellers, agencies and visitors when the deployment runs as a
 * marketplace. The mode is set once for the file, before its tests, so none of them switches it
 * on. The first test compares rows read with the service key; the others drive a page and look for
 * what the mode shows, hides or renames.
 */
import { randomUUID } from 'node:crypto'
import { changeAccessToken } from '../support/access-token.ts'
import { signInAgency } from '../support/agency.ts'
import { connect, expect, keys, mailTo, openStore, signIn, test } from '../support/fixtures.ts'
import { onHost } from '../support/servers.ts'
import { changeCurrency } from '../support/shop.ts'

test.use({ deploymentMode: 'marketplace' })

test('the demo stores are sellers in the currency of the marketplace', async () => {
  const service = connect(keys().service)
  const config = await service.from('deployment_config').select('branding').single()
  // The whole list is compared, so a fifth approved store fails the test just as one in another
  // currency does.
  const sellers = await service.from('stores').select('currency').eq('listing_status', 'approved')
  expect(sellers.data).toEqual(Array(4).fill({ currency: config.data?.branding.currency }))
})

test('the storefront and its mails bear the name of the marketplace', async ({ page }) => {
  await page.goto(onHost('shop'))
  await expect(page).toHaveTitle(/Baraza Market/)
  // A fresh address keeps the mail of an earlier run from being taken for this one.
  const email = `shopper-${randomUUID()}@e2e.test`
  await connect().auth.signInWithOtp({ email })
  expect((await mailTo(email)).from?.name).toBe('Baraza Market')
})

test('visitors ask to join, and sellers can advertise', async ({ page }) => {
  await page.goto('/register/owner')
  await expect(page.getByRole('heading', { name: 'Request to join' })).toBeVisible()
  await signIn(page, await openStore(), '/customers')
  await expect(page.getByRole('link', { name: 'Advertisements' })).toBeVisible()
})

test('a store from before the marketplace can change to the currency of its checkout, and then no more', async ({
  page,
}) => {
  const store = await openStore()
  // Starts the store in USD, so that choosing KES below is a real change.
  await changeCurrency(store, 'USD')
  // Without a connection to the provider of exchange rates.
  await page.route('**/v6/latest/*', (route) => route.abort())
  await signIn(page, store, '/settings/general')
  await page.getByLabel('Currency').selectOption('KES')
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).click()
  // Waits for a field that stays, because a check for something hidden also passes while the page
  // is still empty.
  await expect(page.getByLabel('Store Name')).toBeVisible()
  await expect(page.getByLabel('Currency')).toBeHidden()
})

test('agencies choose no storefront builder, since sellers have no link to one', async ({ page }) => {
  await signInAgency(page, '/agency/brand')
  await expect(page.getByLabel('Brand name')).toBeVisible()
  await expect(page.getByLabel('Builder URL')).toBeHidden()
  await page.getByRole('link', { name: 'Overview' }).click()
  await expect(page.getByText('Live stores')).toBeVisible()
  await expect(page.getByText(/storefront builder/)).toBeHidden()
})

test('a page that opens with an ended session still knows that this is a marketplace', async ({ page }) => {
  await signIn(page, await openStore(), '/customers')
  await expect(page.getByRole('heading', { name: 'Customer Management' })).toBeVisible()
  // A random id names a session that was never opened, so the reload meets an ended session while
  // the browser still holds a token.
  await changeAccessToken(page, { session_id: randomUUID() })
  await page.reload()
  await expect(page.getByText('Session expired')).toBeVisible()
  await page.getByRole('button', { name: 'Sign in as someone else' }).click()
  await page.getByRole('link', { name: 'Create a store' }).click()
  await expect(page.getByRole('heading', { name: 'Request to join' })).toBeVisible()
})
