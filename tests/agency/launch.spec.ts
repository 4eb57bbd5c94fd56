/*
 * Follows an agency from its application through approval, branding and going live to its first
 * merchant, then checks how roles change within a team. In the long test the visitor's page
 * becomes the operator's and at last the merchant's, while the agency's owner keeps a separate
 * context throughout. The random slug ties the steps together, as it names the application, the
 * agency's record and its host. Where a state would be slow or impossible to reach through the
 * pages, it is written directly with the service key, and an open page then has to load it anew.
 */
import type { Page } from '@playwright/test'
import { enterAgencyCode, invitationTo, signInAgency } from '../support/agency.ts'
import { connect, expect, expectAccessible, keys, mailTo, submitSignIn, test } from '../support/fixtures.ts'
import { mailedCode, signInOperator } from '../support/operator.ts'
import { onHost } from '../support/servers.ts'

const password = 'a good password'
/**
 * The browser reports colours in this form. It is the #14532d of the draft stored below: 0x14 is
 * 20, 0x53 is 83 and 0x2d is 45.
 */
const GREEN = 'rgb(20, 83, 45)'

/**
 * The code is sent only once the button is pressed, so it has to be looked up after that. The
 * address must belong to whoever is signed in on the given page: the owner in one place, the
 * operator in the other.
 */
async function confirmWithCode(page: Page, email: string) {
  const stepUp = page.getByRole('dialog').filter({ hasText: 'You are about to' })
  await stepUp.getByRole('button', { name: /send|email/i }).click()
  await stepUp.getByRole('textbox').fill(await mailedCode(email, 'Confirm a change'))
  await stepUp.getByRole('textbox').press('Enter')
}

test('a visitor applies, is approved, joins and goes live, and a merchant joins under the brand', async ({
  page,
  browser,
}) => {
  test.slow()
  // This is typed in as the agency's name and later used as its slug and host. Small letters,
  // digits and a hyphen let the name serve as the slug unchanged, and the random part keeps
  // repeated runs apart.
  const slug = `north-${crypto.randomUUID().slice(0, 8)}`
  const [email, merchant] = [`${slug}@northwind.dev`, `merchant-${slug}@e2e.test`]
  const service = connect(keys().service)

  await page.goto('/agencies')
  await page.getByLabel('Work email').fill(email)
  await page.getByRole('button', { name: 'Send code' }).click()
  await page.getByLabel('Verification code').fill(await mailedCode(email))
  await page.getByRole('button', { name: 'Verify', exact: true }).click()
  await expect(page.getByLabel('Work email')).toBeDisabled()
  await page.getByLabel('Your name').fill('Nia')
  await page.getByLabel('Business / agency name').fill(slug)
  await page.getByLabel('Phone').fill('+254 700 000 123')
  // The text comes to 10 × 26 + 15 = 275 characters, and its last words are looked for on the
  // operator's page, so an application that is cut short there fails the test.
  await page.getByLabel('Anything else').fill(`${'We build shops for cafés. '.repeat(10)}Call after ten.`)
  await page.getByRole('button', { name: 'Submit application' }).click()
  await expect(page.getByText('We’ll review it and email')).toBeVisible()

  const operator = await signInOperator(page, '/super/agency-applications?tab=pending')
  await expect(page).toHaveURL(/\?tab=pending$/)
  for (const given of ['+254 700 000 123', 'Call after ten.'])
    await expect(page.getByText(given).first()).toBeVisible()
  // Several applications may be pending, each with its own Approve button. The right form is the
  // one with a field that holds this slug.
  await page
    .locator('form', { has: page.locator(`input[value="${slug}"]`) })
    .getByRole('button', { name: 'Approve' })
    .click()
  await expect(page.getByText('No mail server is set up')).toBeVisible()

  const owner = await (await browser.newContext()).newPage()
  await owner.goto(await invitationTo(email))
  await owner.getByLabel('Password', { exact: true }).fill(password)
  await owner.getByRole('button', { name: 'Accept invitation' }).click()
  await owner.getByRole('button', { name: 'Sign in' }).click()
  await submitSignIn(owner, { email, password })
  await enterAgencyCode(owner, email)
  await expect(owner.getByText('2 of 4 done')).toBeVisible()
  await expectAccessible(owner)

  await owner.getByRole('link', { name: 'Brand & Theme' }).click()
  await owner.getByLabel('Brand name').fill('Northwind')
  await owner.getByLabel('Support email').fill(email)
  await owner.getByRole('button', { name: 'Save brand' }).click()
  await expect(owner.getByText('Brand saved', { exact: true })).toBeVisible()

  // This server has no language model, so the draft is stored as a build would store it.
  const { data: agency } = await service
    .from('agencies')
    .select('id')
    .eq('slug', slug)
    .single()
    .throwOnError()
  await service
    .from('agency_appearance_versions')
    .insert({ agency_id: agency.id, version: 1, state: 'draft', overrides: { palette: { 600: '#14532d' } } })
    .throwOnError()
  await owner.getByRole('link', { name: 'Appearance' }).click()
  // The preview has to show the draft's colour before it is applied. Merchants get it only after
  // the confirmation that follows.
  await expect(owner.getByRole('img', { name: /Northwind/ }).getByText('#1042')).toHaveCSS('color', GREEN)
  await owner.getByRole('button', { name: 'Apply to my merchants' }).click()
  await confirmWithCode(owner, email)
  await expect(owner.getByText('Applied (version 1)')).toBeVisible()
  // On the agency's own host the page around the preview has colours too.
  await owner.evaluate(() => document.documentElement.style.setProperty('--brand-100', '1 2 3'))
  // The page's own variable was just set to a nearly black 1 2 3. If the preview took it over,
  // this pale blue would be gone.
  await expect(owner.getByText('Fulfilled', { exact: true })).toHaveCSS(
    'background-color',
    'rgb(219, 234, 254)',
  )

  await page.goto('/super/agencies')
  await page.getByRole('row', { name: slug }).getByRole('button', { name: 'Review & go live' }).click()
  await page.getByRole('button', { name: 'Take live' }).click()
  // The button in the dialog has the same name as the one that opened it, so the search is limited
  // to the dialog.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Take live' }).click()
  await confirmWithCode(page, operator.email)
  await expect(page.getByText('Agency is live', { exact: true })).toBeVisible()

  // The address is built from the one the owner is on, which keeps the host and with it the
  // session, since a browser stores sign-ins by host.
  await owner.goto(new URL('/agency/clients', owner.url()).href)
  await owner.getByLabel('Email').fill(merchant)
  await owner.getByRole('button', { name: 'Send invitation' }).click()
  await expect(owner.getByRole('link', { name: merchant })).toBeVisible()

  const manifest = await page.goto(onHost(slug, '/manifest.json'))
  expect(await manifest?.json()).toMatchObject({ name: 'Northwind' })
  // The response holds the HTML as the server sent it, before any script has run. The agency's
  // name must already be in it, or a visitor would see another one while the page loads.
  const firstVisit = await page.goto(await invitationTo(merchant))
  expect(await firstVisit?.text()).toMatch(/<title>Northwind<.*id="mv-boot"[^>]*>Northwind</s)
  await expect(page.getByRole('heading', { name: 'Join Northwind' })).toBeVisible()
  await expect(page.locator('body')).not.toContainText('Merovant')
  await expect(page.getByRole('button', { name: 'Create my store' })).toHaveCSS('background-color', GREEN)
  await page.getByLabel('Email').fill(merchant)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByLabel('Store name').fill('Bea’s Bakery')
  await page.getByLabel('Country').click()
  await page.getByRole('option', { name: 'Kenya' }).click()
  await page.getByRole('button', { name: 'Create my store' }).click()
  await expect(page.getByText('You can now sign in to Northwind.')).toBeVisible()
  await mailTo(merchant, 'Welcome to Northwind')
  await page.getByRole('button', { name: 'Sign in' }).click()
  await page.getByLabel('Email').fill(merchant)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect(page).toHaveTitle(/Dashboard/)
  // The dashboard has to be there before the body is searched, because a missing name proves
  // nothing on an empty page.
  await expect(page.getByRole('main')).toBeVisible()
  await expect(page.locator('body')).not.toContainText('Merovant')

  await owner.getByRole('link', { name: merchant }).click()
  await owner.getByRole('button', { name: 'Request wholesale' }).click()
  await expect(owner.getByText('Under review')).toBeVisible()
  await owner.context().close()
})

test('the team shows a new role though its sections were refused', async ({ page }) => {
  const { id, slug } = await signInAgency(page, '/agency/members')
  const service = connect(keys().service)
  // This changes every member of the agency, so it must run while the signed-in owner is still the
  // only one. The owner and the member added next keep their own roles, and the reload makes the
  // page notice that its user is now an admin.
  await service.from('agency_members').update({ role: 'admin' }).eq('agency_id', id).throwOnError()
  for (const role of ['owner', 'member'] as const) {
    const { data } = await connect().auth.signUp({ email: `${role}-${slug}@e2e.test`, password })
    const colleague = { agency_id: id, user_id: data.user?.id ?? '', role }
    await service.from('agency_members').insert(colleague).throwOnError()
  }
  await page.reload()
  const row = page.getByRole('row', { name: `member-${slug}` })
  await row.getByRole('button', { name: "Change this member's role" }).click()
  await page.getByRole('radio', { name: /^Admin/ }).check()
  await page.getByRole('checkbox', { name: /^Team/ }).check()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(
    page.getByText('Only an owner can decide what someone can open.', { exact: true }),
  ).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()
  // One save carries two changes with different outcomes: the sections are refused to an admin,
  // but the new role is kept. Cancel closes the form and does not take the role back.
  await expect(row).toContainText('Admin')
})

test('an owner steps down and keeps the chosen sections', async ({ page }) => {
  const { id, slug, owner } = await signInAgency(page, '/agency/members')
  const { data } = await connect().auth.signUp({ email: `heir@${slug}.test`, password })
  const heir = { agency_id: id, user_id: data.user?.id ?? '', role: 'owner' as const }
  const members = connect(keys().service).from('agency_members')
  // A second owner is needed first, because the last one may not give up the role.
  await members.insert(heir).throwOnError()
  const row = page.getByRole('row', { name: owner.email })
  async function stepDown(hasTeam: boolean) {
    await row.getByRole('button', { name: "Change this member's role" }).click()
    await page.getByRole('radio', { name: /^Member/ }).check()
    await page.getByRole('checkbox', { name: /^Team/ }).setChecked(hasTeam)
    await page.getByRole('button', { name: 'Save' }).click()
    await expect(page.getByText('is now Member.')).toBeVisible()
  }
  // Merchants and Support are not ticked by the test; choosing Member selects them beforehand, and
  // Team is added to them.
  await stepDown(true)
  await expect(row).toContainText('Merchants, Support, Team')

  await members.update({ role: 'owner' }).eq('agency_id', id).throwOnError()
  await page.reload()
  // The members page itself belongs to the Team section. Stepping down without it therefore closes
  // the page to the person who is using it. The reload before this also removes the earlier
  // message, which stepDown would otherwise take for the new one.
  await stepDown(false)
  await expect(page.getByText('Your access does not include the Team section')).toBeVisible()
})

test('the last owner keeps the role, a custom domain needs its setting, and a support request takes a reply', async ({
  page,
}) => {
  await signInAgency(page, '/agency/members')
  await page.getByRole('button', { name: "Change this member's role" }).click()
  await page.getByRole('radio', { name: /^Member/ }).check()
  await expect(page.getByRole('checkbox', { name: /^Support/ })).toBeChecked()
  await page.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('An agency always keeps at least one owner.', { exact: true })).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()

  await page.getByRole('link', { name: 'Domains' }).click()
  await page.getByLabel('Host name').fill('app.harbour.example')
  await page.getByRole('button', { name: 'Add domain' }).click()
  await expect(page.getByText('Custom domains not available yet')).toBeVisible()

  await page.getByRole('link', { name: 'Support' }).click()
  await page.getByRole('tab', { name: 'My requests' }).click()
  await page.getByRole('button', { name: 'New request' }).first().click()
  await page.getByLabel('Subject').fill('Payouts are late')
  await page.getByLabel('Message').fill('Since Monday.')
  await page.getByRole('button', { name: 'Send request' }).click()
  await page.getByRole('cell', { name: 'Payouts are late' }).click()
  await page.getByLabel('Your reply').fill('Still late.')
  await page.getByRole('button', { name: 'Send reply' }).click()
  // The field empties once the reply is sent, so the words found next are those in the
  // conversation and not the draft.
  await expect(page.getByLabel('Your reply')).toBeEmpty()
  await expect(page.getByRole('dialog')).toContainText('Still late.')
})
