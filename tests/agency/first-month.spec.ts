/*
 * Plays an agency's dealings with its team and its merchants in the browser: which sections a
 * colleague may open, how merchants join by invitation or through the agency's address, and what
 * they can do in their stores afterwards. Each test begins with signInAgency, whose slug makes up
 * the agency's host and many of the mail addresses. Other people get browser contexts of their
 * own, so that their sessions do not replace the agency's. Mailed invitation links carry control
 * from one context to the next, and pages already open are reloaded where they must show a change
 * made elsewhere.
 */
import { execFile } from 'node:child_process'
import { promisify } from 'node:util'
import type { Browser, Page } from '@playwright/test'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
import { enterAgencyCode, invitationTo, signInAgency } from '../support/agency.ts'
import {
  confirmAddress,
  connect,
  expect,
  keys,
  openStore,
  signIn,
  submitSignIn,
  test,
} from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'
import { onHost } from '../support/servers.ts'

const password = 'a good password'
const CALLBACK = 'http://localhost:3000/callback'

/**
 * The keys are also written to the database as capabilities, so they must be spelled as the
 * backend knows them. The values are the exact names of the links in the console.
 */
const PAGES = {
  merchants: ['Merchants', 'Wholesale', 'Onboarding', 'Messages', 'Catalogue', 'Standing Rules'],
  team: ['Team'],
  branding: ['Brand & Theme', 'Appearance', 'Domains'],
  integrations: ['Connect apps', 'Integrations', 'Apps'],
  support: ['Support'],
}

/**
 * This reads the text of the body, not the title. It passes at once on a page that is still blank,
 * so wait for something visible before calling it.
 */
const expectNoPlatform = (page: Page) => expect(page.locator('body')).not.toContainText('Merovant')

/** Opens every page of the console: the member's own section, and the refusal of each other one. */
async function tryEverySection(page: Page, own: string) {
  for (const [section, names] of Object.entries(PAGES))
    for (const name of names) {
      // The links to refused sections are there too, and the refusal appears on the page behind
      // them. The exact match matters, since "Apps" would otherwise also find "Connect apps".
      await page.getByRole('link', { name, exact: true }).click()
      const refusal = page.getByText(/^Your access does not include the \w+ section$/)
      if (section === own) {
        // The heading is awaited first, because the check that no refusal is shown would also pass
        // before the page has loaded.
        await expect(page.getByRole('main').getByRole('heading', { level: 1 }).first()).toBeVisible()
        await expect(refusal).toBeHidden()
        const readOnly = page.getByText('Only an owner or admin can change it.')
        await expect(readOnly).toHaveCount(section === 'support' ? 0 : 1)
        // What the backend would refuse is locked; on the Wholesale page that is inside its dialogs.
        if (section !== 'support' && name !== 'Wholesale')
          await expect(page.locator('main :is(fieldset, button):disabled').first()).toBeAttached()
      } else await expect(refusal).toBeVisible()
    }
}

/** Invites a merchant from the agency's open list of merchants, and signs them in to the store they open. */
async function joinMerchant(page: Page, browser: Browser, slug: string, store: string) {
  // The address is made from the store's name and the slug, so two merchants of one agency need
  // different store names. The page must already show the agency's list of merchants, as nothing
  // here navigates to it.
  const email = `${store.toLowerCase()}-${slug}@e2e.test`
  await page.getByLabel('Email').fill(email)
  await page.getByRole('button', { name: 'Send invitation' }).click()
  // The new link in the list shows that the invitation was stored, so its mail can be looked up
  // next.
  await expect(page.getByRole('link', { name: email })).toBeVisible()

  const merchant = await (await browser.newContext()).newPage()
  await merchant.goto(await invitationTo(email))
  await expect(merchant.getByRole('heading', { name: 'Join Harbour Studio' })).toBeVisible()
  await expectNoPlatform(merchant)
  await merchant.getByLabel('Email').fill(email)
  await merchant.getByLabel('Password', { exact: true }).fill(password)
  await merchant.getByLabel('Store name').fill(store)
  await merchant.getByLabel('Country').click()
  await merchant.getByPlaceholder('Search countries…').fill('Kenya')
  await merchant.getByRole('option', { name: 'Kenya' }).click()
  // The currency is never chosen by hand; it has to follow from the country. The dashboard's "KSh
  // 0" further down shows that the store was really opened with it.
  await expect(merchant.getByLabel('Store currency')).toContainText('KES')
  await merchant.getByRole('button', { name: 'Create my store' }).click()
  // Creating the store does not sign the merchant in. The login that follows uses the address and
  // password just given.
  await merchant.getByRole('button', { name: 'Sign in' }).click()
  await submitSignIn(merchant, { email, password })
  await expect(merchant).toHaveTitle(/Dashboard/)
  await expectNoPlatform(merchant)
  await expect(merchant.getByRole('main')).toContainText('KSh 0')
  // It would lead to the platform's site.
  await expect(merchant.getByRole('link', { name: 'Build Storefront' })).toBeHidden()
  return { merchant, email }
}

test('a colleague for each section opens its pages and is refused the others', async ({
  page,
  browser,
  baseURL,
}) => {
  test.slow()
  const { id, slug } = await signInAgency(page)
  for (const section of Object.keys(PAGES)) {
    const member = { email: `${section}-${slug}@e2e.test`, password }
    const { data } = await connect().auth.signUp(member)
    // The membership is written with the service key and skips the invitation, so that each
    // colleague has exactly one section. Five colleagues open fourteen pages each, which is why
    // the test needs the longer time limit.
    await connect(keys().service)
      .from('agency_members')
      .insert({ agency_id: id, user_id: data.user?.id ?? '', role: 'member', capabilities: [section] })
      .throwOnError()
    const colleague = await (await browser.newContext({ baseURL })).newPage()
    await signIn(colleague, member, '/agency')
    await enterAgencyCode(colleague, member.email)
    await tryEverySection(colleague, section)
    await colleague.context().close()
  }
})

test('a merchant sells wholesale beside the till, and another meets only the agency', async ({
  page,
  browser,
  baseURL,
}) => {
  test.slow()
  const { slug } = await signInAgency(page, '/agency/clients')
  const { merchant: florist } = await joinMerchant(page, browser, slug, 'Florist')
  await florist.goto(onHost(slug, '/terms'))
  await expect(florist).toHaveTitle('Terms of Service · Harbour Studio')
  await expect(florist.getByRole('banner')).toHaveText('Harbour Studio')
  // For a signed-in merchant the agency's name in the banner leads back to their own dashboard,
  // not to a public home page.
  await florist.getByRole('banner').getByRole('link').click()
  await expect(florist).toHaveTitle(/Dashboard/)
  // The platform's site isn't theirs.
  await florist.goto(onHost(slug, '/contact'))
  await expect(florist).toHaveTitle(/Dashboard/)
  await florist.goto(onHost(slug, '/no-such-page'))
  await expect(florist.getByRole('heading', { name: 'Page Not Found' })).toBeVisible()
  await expect(florist.getByRole('link', { name: 'help center' })).toBeHidden()
  for (const file of ['/robots.txt', '/llms.txt'])
    expect(await (await florist.goto(onHost(slug, file)))?.text()).not.toContain('Merovant')

  // The agency's page is still on the list of merchants, so a second one can be invited without
  // going back to it. The address is kept this time because it names the link to the client.
  const { merchant: bakery, email } = await joinMerchant(page, browser, slug, 'Bakery')
  await page.getByRole('link', { name: email }).click()
  await page.getByRole('button', { name: 'Request wholesale' }).click()
  await expect(page.getByText('Under review')).toBeVisible()

  // The operator works in a separate context, so the agency stays signed in on its own page. Both
  // that page and the bakery's are reloaded afterwards to show the conversion.
  const review = await (await browser.newContext({ baseURL })).newPage()
  await signInOperator(review, '/super/b2b-conversions')
  await review.getByLabel('Search merchant or agency').fill('Bakery')
  await review
    .getByRole('row', { name: /^Bakery Harbour Studio/ })
    .first()
    .click()
  await review.getByRole('button', { name: 'Convert to wholesale' }).click()
  await expect(review.getByText('Store converted to wholesale').first()).toBeVisible()
  await page.reload()
  await expect(page.getByText('sells wholesale to business buyers, alongside retail')).toBeVisible()
  await bakery.reload()
  for (const group of ['Sales', 'Wholesale'])
    await expect(bakery.getByRole('button', { name: group, exact: true })).toBeVisible()
})

test('an app that follows the documentation keeps the shelves of a merchant until it is disconnected', async ({
  page,
  browser,
  baseURL,
}) => {
  test.slow()
  const { id, slug } = await signInAgency(page, '/agency/clients')
  // The logo's address leads to no picture, so the consent page has to spell out the agency's
  // name, which is checked below.
  await connect(keys().service)
    .from('agencies')
    .update({ brand: { logo_url: onHost(slug, '/no-such-logo.png') } })
    .eq('id', id)
    .throwOnError()
  const { merchant } = await joinMerchant(page, browser, slug, 'Bakery')
  const developer = await (await browser.newContext({ baseURL })).newPage()
  await signIn(developer, 'builder', '/developers/docs')
  // The command and the scope are taken from the documentation page as a developer would copy
  // them, so a mistake in the documentation fails this test.
  const documented = await developer.getByText(/^curl -X POST/).innerText()
  const scope = /scope=(\S+)/.exec(await developer.getByText(/&scope=/).innerText())?.[1] ?? ''
  const builder = connect()
  await builder.auth.signInWithPassword({ email: 'builder@demo.test', password: DEFAULT_DEMO_PASSWORD })
  const client_id = 'shelf-sync'
  const { data: client_secret } = await builder.rpc('get_my_connect_pending_secret', {
    p_client_id: client_id,
  })
  // The app's callback is answered by the browser itself, so no server has to listen there. The
  // trailing star lets the address match with the code in its query.
  await merchant.route(`${CALLBACK}*`, (route) =>
    route.fulfill({ contentType: 'text/html', body: 'Shelf Sync' }),
  )
  const link = {
    client_id,
    redirect_uri: CALLBACK,
    scope: decodeURIComponent(scope),
    environment: 'production',
  }
  await merchant.goto(onHost(slug, `/connect/authorize?${new URLSearchParams(link)}`))
  await expect(merchant.getByRole('heading', { name: 'Shelf Sync wants access to Bakery' })).toBeVisible()
  await expect(merchant).toHaveTitle('Connect Shelf Sync')
  await expect(merchant.getByText('Harbour Studio', { exact: true })).toBeVisible()
  await expectNoPlatform(merchant)
  await merchant.getByRole('button', { name: 'Authorize Shelf Sync' }).click()
  await merchant.waitForURL(`${CALLBACK}*`)
  const code = new URL(merchant.url()).searchParams.get('code')
  const exchange = { code, client_id, client_secret, redirect_uri: CALLBACK }
  const connection = await (await developer.request.post('/v1/connect/token', { data: exchange })).json()
  // Nothing but the key is replaced in the documented command. The shell call rejects when the
  // command exits with an error, so a refusal by the server must also arrive as JSON on the output
  // for the last check to read it.
  const call = async () => {
    const pasted = documented.replace('YOUR_SECRET_KEY', connection.sk)
    return JSON.parse((await promisify(execFile)('sh', ['-c', pasted])).stdout)
  }
  expect(await call()).toMatchObject({ status: 'success' })
  await merchant.goto(onHost(slug, '/inventory'))
  await expect(merchant.getByText('Breakfast tea').first()).toBeVisible()

  await merchant.goto(onHost(slug, '/integrations?section=api-keys'))
  await merchant.getByRole('button', { name: 'Configure' }).last().click()
  await merchant.getByRole('button', { name: 'Disconnect' }).click()
  const question = merchant.getByRole('alertdialog')
  // The question names what this connection can do, which is to change products, and must not
  // mention being told about changes.
  await expect(question).toContainText('It can no longer add or change your products.')
  await expect(question).not.toContainText('told about changes')
  await expectNoPlatform(merchant)
  await question.getByRole('button', { name: 'Disconnect & Revoke Keys' }).click()
  // The dialog closes before the same command is run again with the same key. A call made earlier
  // could overtake the revocation and still succeed.
  await expect(question).toBeHidden()
  expect(await call()).toMatchObject({ error: { code: 'invalid_api_key' } })
})

test('a merchant who opens a further store on an agency’s address becomes its client', async ({
  page,
  browser,
}) => {
  const agency = await signInAgency(page)
  const owner = await openStore()
  await confirmAddress(owner)
  const merchant = await (await browser.newContext()).newPage()
  // No invitation is sent in this test. The agency's host, on which the owner signs in and
  // registers, is all that connects the new store with the agency.
  await merchant.goto(onHost(agency.slug, '/login?redirect=/register/owner'))
  await submitSignIn(merchant, owner)
  await expect(merchant.getByLabel('Full Name')).toHaveValue('Ada Owner')
  await merchant.getByRole('checkbox').check()
  await merchant.getByRole('button', { name: 'Continue to Store Setup' }).click()
  await merchant.getByLabel('Store Name').fill('Second Branch')
  await merchant.getByLabel('Country').click()
  await merchant.keyboard.type('Kenya')
  await merchant.keyboard.press('Enter')
  await merchant.getByRole('button', { name: 'Create Store' }).click()
  await expect(merchant).toHaveTitle(/Dashboard/)
  await page.goto('/agency/clients')
  await expect(page.getByRole('link', { name: 'Second Branch' })).toBeVisible()
})

test('a merchant whom another agency invites joins with the account that they have', async ({
  page,
  browser,
}) => {
  await signInAgency(page, '/agency/clients')
  const owner = await openStore()
  await confirmAddress(owner)
  await page.getByLabel('Email').fill(owner.email)
  await page.getByRole('button', { name: 'Send invitation' }).click()
  await expect(page.getByRole('link', { name: owner.email })).toBeVisible()

  const merchant = await (await browser.newContext()).newPage()
  await merchant.goto(await invitationTo(owner.email))
  await merchant.getByRole('link', { name: 'Sign in' }).click()
  await expect(merchant).toHaveURL(/\/login/)
  await expect(merchant.getByRole('heading', { name: 'Welcome back' })).toBeVisible()
  await submitSignIn(merchant, owner)
  await merchant.getByLabel('Store name').fill('Second Branch')
  // Back from the login, the form knows the account: the address is filled in and no password is
  // asked for. Waiting for the address first keeps the check for a hidden password from passing on
  // an unfinished page.
  await expect(merchant.getByLabel('Email')).toHaveValue(owner.email)
  await expect(merchant.getByLabel('Password', { exact: true })).toBeHidden()
  await merchant.getByLabel('Country').click()
  await merchant.getByRole('option', { name: 'Kenya' }).click()
  await merchant.getByRole('button', { name: 'Create my store' }).click()
  // The merchant is signed in already, so the last step is Continue and not Sign in. The exact
  // title shows that the new store opens and not the one they had before.
  await merchant.getByRole('button', { name: 'Continue' }).click()
  await expect(merchant).toHaveTitle('Dashboard · Second Branch')
})

test('a colleague without an account joins in a browser where somebody else is signed in', async ({
  page,
  browser,
}) => {
  const { slug } = await signInAgency(page, '/agency/members')
  const email = `colleague-${slug}@e2e.test`
  await page.getByLabel('Email').fill(email)
  // It would invite them before their role is chosen.
  await page.getByLabel('Email').press('Enter')
  await page.getByRole('button', { name: 'Invite' }).click()

  const other = await openStore()
  await confirmAddress(other)
  const shared = await (await browser.newContext()).newPage()
  const link = await invitationTo(email)
  await shared.goto(link)
  await shared.getByRole('link', { name: 'Sign in' }).click()
  await expect(shared.getByRole('heading', { name: 'Welcome back' })).toBeVisible()
  await submitSignIn(shared, other)
  // The invitation is for another address, so the page must say who is signed in and offer a way
  // out. Signing out has to lead back to the same invitation, where the password is set next.
  await expect(shared.getByText(`Signed in as ${other.email}.`)).toBeVisible()
  await shared.getByRole('link', { name: 'Sign out' }).click()
  await shared.getByLabel('Password', { exact: true }).fill(password)
  await shared.getByRole('button', { name: 'Accept invitation' }).click()
  await shared.getByRole('button', { name: 'Sign in' }).click()
  await submitSignIn(shared, { email, password })
  await enterAgencyCode(shared, email)

  // Later the mail is still a way in.
  await shared.goto(link)
  await expect(shared.getByText('This invitation has already been used')).toBeVisible()
  await shared.getByRole('button', { name: 'Continue' }).click()
  await expect(shared.getByText('Agency portal')).toBeAttached()
})
