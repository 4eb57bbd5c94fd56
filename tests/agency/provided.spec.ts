/*
 * Tests what an agency provides to its merchants: an integration under its own credentials, a
 * custom field, a Connect app, catalogue entries and an app on its own servers. Both tests press
 * buttons through one helper and confirm changes that call for it with a code from the owner's
 * mail. Forms are first submitted with something wrong or missing, then corrected in place, so
 * later steps rely on the form staying open with its other values. Secrets are checked by their
 * shape, as their values differ from run to run.
 */
import type { Page } from '@playwright/test'
import { signInAgency } from '../support/agency.ts'
import { expect, expectAccessible, mailTo, test } from '../support/fixtures.ts'

/**
 * Of several buttons with the same name, the last in the document is pressed. That suits a dialog
 * that comes after the page it was opened from and repeats the name of the button that opened it.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()

/**
 * Asks for a code, reads it from the mail to the given address and submits it with Enter. The
 * caller must already have saved its form, so that the request for a code is on screen, and must
 * check the outcome itself.
 */
async function confirmWithCode(page: Page, email: string) {
  await press(page, 'Send code')
  const input = page.getByLabel('Enter the code from your email')
  await expect(input).toBeVisible()
  // The word boundaries demand a run of exactly six digits, so a longer number such as 1234567
  // does not yield a part of itself.
  const code = /\b\d{6}\b/.exec((await mailTo(email, 'Confirm a change')).text ?? '')?.[0] ?? ''
  await input.fill(code)
  await page.keyboard.press('Enter')
}

test('an agency offers a provider under one code, adds a field and registers a Connect app', async ({
  page,
}) => {
  const { owner, slug } = await signInAgency(page, '/agency/integrations')
  const card = page.getByRole('region', { name: 'Google Ads' })
  await card.getByRole('button', { name: 'Configure' }).click()
  // The address has to lie on the agency's own subdomain. The port is left open, since it depends
  // on the server that the test runs against.
  await expect(page.getByRole('textbox', { name: 'Redirect URL' })).toHaveValue(
    new RegExp(`^http://${slug}.localhost:\\d+/integrations`),
  )
  await page.getByText('Offer this to my merchants').click()
  await page.getByLabel('Developer token').fill('token')
  await page.getByLabel('OAuth client ID').fill('client')
  // Two of the four fields are filled by now, and the notice has to name precisely the two that
  // are left.
  await expect(page.getByText('Add OAuth client secret, Manager account ID (MCC) before')).toBeVisible()
  await page.getByLabel('OAuth client secret').fill('secret')
  await page.getByLabel('Manager account ID').fill('123')
  await press(page, 'Save')
  await confirmWithCode(page, owner.email)
  // Four fields were filled but the card reports 2 credentials, so this number is not a count of
  // the fields.
  await expect(card).toContainText(/Live.*2 credentials saved/)

  // The locator names no switch, so it relies on there being a single one on the page: Playwright
  // refuses to click when several match.
  await page.getByRole('switch').click()
  await expect(page.getByLabel('Your specification', { exact: true })).toHaveValue(
    new RegExp(`^http://${slug}.localhost:\\d+/v1/`),
  )
  await press(page, 'Add a field')
  // A name that begins with a digit is refused and the form stays open. The next name is accepted
  // with its spaces and brackets, so the rule concerns the first character.
  await page.getByLabel('Field name').fill('2024')
  await press(page, 'Add to every client')
  await expect(page.getByText('Start the name with a letter.')).toBeVisible()
  await page.getByLabel('Field name').fill('Delivery window (days)')
  await press(page, 'Add to every client')
  await expect(page.getByRole('row', { name: /Delivery window/ })).toBeVisible()
  await expectAccessible(page)

  await page.getByRole('link', { name: 'Connect apps' }).click()
  await press(page, 'Register app')
  // No webhook address can be given here.
  await expect(page.getByLabel('View orders')).toHaveAccessibleDescription(/No address serves it yet$/)
  await page.getByLabel('App name').fill('Order Sync')
  // Enter submits the form without a redirect URI. After the refusal just the URI is filled in, so
  // the app name must have survived.
  await page.keyboard.press('Enter')
  await expect(page.getByText('Add at least one redirect URI')).toBeVisible()
  await page.getByLabel('Redirect URIs').fill('https://sync.test/back')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('textbox', { name: 'Client secret' })).toHaveValue(/^\w{64}$/)
  await press(page, "I've saved my secret — done")
  // The test ticks no scope, so the 28 are those that the form starts with. A change to that set
  // has to be followed here.
  await expect(page.getByRole('row', { name: /Order Sync.*28 scopes.*Active/ })).toBeVisible()
})

test('an agency builds its catalogue and adds an app', async ({ page }) => {
  const { owner } = await signInAgency(page, '/agency/taxonomy')
  await press(page, 'Add category')
  await page.getByLabel('Name', { exact: true }).fill('Hats')
  await page.getByLabel('Shown to merchants as').fill('Headwear')
  await press(page, 'Save')
  await page
    .getByRole('row', { name: /Headwear/ })
    .getByRole('button', { name: 'Edit' })
    .click()
  // An emptied merchant-facing name must not leave the category nameless: the row then shows a
  // dash in its place and goes by Hats.
  await page.getByLabel('Shown to merchants as').clear()
  await press(page, 'Save')
  await expect(page.getByRole('row', { name: /Hats Yours — — On/ })).toBeVisible()

  await page.getByRole('tab', { name: 'Product specifications' }).click()
  await press(page, 'Add specification')
  await page.getByLabel('Name', { exact: true }).fill('Millinery')
  // The two labels differ in case alone and must still count as the same name. last() picks the
  // field that was just added.
  for (const label of ['Size', 'size']) {
    await press(page, 'Add field')
    await page.getByLabel('Label').last().fill(label)
  }
  await press(page, 'Save')
  await expect(page.getByText('Two fields have the same name')).toBeVisible()
  await page.getByLabel('Label').last().fill('Brim')
  await press(page, 'Save')
  // Correcting the second label leaves Size and Brim, hence the 2. The test picks no category, yet
  // the row names Hats, the one created above.
  await expect(page.getByRole('row', { name: /Hats Millinery Size, Brim 2 On/ })).toBeVisible()

  await page.getByRole('link', { name: 'Apps', exact: true }).click()
  await press(page, 'Add an app')
  await page.getByLabel('Name', { exact: true }).fill('Courier')
  await page.getByLabel('Address on your servers').fill('https://courier.test/rates')
  await press(page, 'Add app')
  await confirmWithCode(page, owner.email)
  await expect(page.getByRole('row', { name: /Courier Listed under Extensions/ })).toBeVisible()

  const { text = '' } = await mailTo(owner.email, 'The signing secret of Courier')
  await page.goto(/http\S+app-secret\?token=[\w-]+/.exec(text)?.[0] ?? '')
  await press(page, 'Show the secret')
  await expect(page.getByLabel('Signing secret')).toHaveValue(/^\w{64}$/)
  // The link works once. Reloading brings the button back, and the refusal comes when it is
  // pressed a second time.
  await page.reload()
  await press(page, 'Show the secret')
  await expect(page.getByText('This link has been used or has expired.')).toBeVisible()
})
