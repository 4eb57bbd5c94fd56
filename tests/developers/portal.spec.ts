/*
 * Browser tests of the developer portal and of the consent page on which a merchant connects an
 * application. They follow an application from registration through approval to its secret, then a
 * merchant's grant up to the exchange of the code, and lastly an operator's work on applications
 * and clients. Where two people take part, each has a page or client of their own, and a page is
 * reloaded to see what the other one did.
 */
import { randomBytes } from 'node:crypto'
import type { Page } from '@playwright/test'
import { DEFAULT_DEMO_PASSWORD } from '../../backend/server/settings.ts'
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
import { onHost } from '../support/servers.ts'

/**
 * Without exact, a plain name matches any button that contains it. Short names are therefore given
 * as anchored patterns: 'Grant' would also find 'Grant developer access'.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name })

test('a developer registers, is let in, applies, is approved and sees the secret once', async ({
  page,
  browser,
  baseURL,
}) => {
  // Four random bytes give eight hex digits, which keep the address, the application and its slug
  // apart from those of other runs.
  const tag = randomBytes(4).toString('hex')
  const email = `dev-${tag}@e2e.test`
  await page.goto('/developers/register')
  await page.getByLabel('Full Name').fill('Dana Developer')
  // Registered in capitals and used in lower case from here on, so the account must be found
  // regardless of case.
  await page.getByLabel('Email Address').fill(email.toUpperCase())
  await page.getByLabel('Password', { exact: true }).fill(`secret-${tag}`)
  await page.getByLabel('Confirm Password').fill(`secret-${tag}`)
  await button(page, 'Create developer account').click()
  await expect(page.getByRole('heading', { name: 'Developer access required' })).toBeVisible()

  await button(page, 'Email me the link').click()
  // Takes the first address in the mail's text. Without one the test goes to the start page and
  // fails at the missing password field.
  await page.goto((await mailTo(email, 'Choose a new password')).text?.match(/http\S+/)?.[0] ?? '')
  const password = `Secret-1-${tag}`
  await page.getByLabel('New password').fill(password)
  await page.getByLabel('Confirm password').fill(password)
  await button(page, 'Update password').click()
  await expect(page).toHaveURL('/developers/login')
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await button(page, 'Sign in').click()
  await expect(page.getByRole('heading', { name: 'Developer access required' })).toBeVisible()
  // The account has now used a link sent to its address, so the page no longer offers to send one,
  // though access still has to be granted.
  await expect(button(page, 'Email me the link')).toBeHidden()

  // A page opened from the browser has its own context, so the operator's session does not replace
  // the developer's.
  const review = await browser.newPage({ baseURL })
  await signInOperator(review, '/super/admins')
  await review.getByRole('tab', { name: 'Developers' }).click()
  await button(review, 'Grant developer access').click()
  await review.getByRole('dialog').getByLabel('Email').fill(email)
  await button(review, /^Grant$/).click()
  await expect(review.getByText('now has developer portal access').first()).toBeVisible()

  // Access was granted in the other context, so this page must load again to learn of it.
  await page.reload()
  await button(page, 'New Application').click()
  await page.getByLabel('App Name').fill(`Order Sync ${tag}!`)
  // The blank line and the spaces around the second address are deliberate: such input has to be
  // accepted.
  await page.getByLabel('Redirect URIs').fill('https://app.example/callback\n\n http://localhost:3000/back ')
  const choosing = page.waitForEvent('filechooser')
  await button(page, 'Upload image').click()
  await (await choosing).setFiles('public/branding/mv-icon-blue.png')
  // The field is filled once the upload is done. Submitting earlier could send the application
  // without its logo.
  await expect(page.getByLabel('App Logo')).toHaveValue(/\/storage\//)
  await button(page, 'Submit Application').click()
  await expect(page.getByText('Pending review')).toBeVisible()

  await review.goto('/super/developer-apps')
  await review.getByRole('article', { name: tag }).getByRole('button', { name: 'Approve' }).click()
  // The proposed slug is the name in lower case, with hyphens for spaces and without the
  // exclamation mark: 'Order Sync 1a2b3c4d!' gives 'order-sync-1a2b3c4d'.
  await expect(review.getByLabel('Client ID slug')).toHaveValue(`order-sync-${tag}`)
  await button(review, 'Approve & Generate Secret').click()
  await expect(review.getByText('Application approved').first()).toBeVisible()
  await review.getByRole('tab', { name: 'Active Clients' }).click()
  await expect(review.getByText(`order-sync-${tag}`)).toBeVisible()
  await review.close()

  await page.reload()
  // Matches any secret of 64 hex digits, so the same locator serves for the first secret and for
  // the rotated one.
  const secret = page.getByText(/^[0-9a-f]{64}$/)
  await expect(secret).toBeVisible()
  await button(page, "I've saved my client secret").click()
  await expect(secret).toBeHidden()
  await page.reload()
  // The details are opened first, because a secret inside a closed section would count as hidden
  // anyway.
  await button(page, /^Details of/).click()
  await expect(secret).toBeHidden()
  await button(page, 'Rotate secret').click()
  await button(page, 'Yes, rotate now').click()
  await expect(secret).toBeVisible()
})

test("on the portal's own host, signing in returns to the page that was asked for", async ({ page }) => {
  await page.goto(onHost('developers', '/docs?from=mail'))
  await page.getByLabel('Email Address').fill('builder@demo.test')
  await page.getByLabel('Password', { exact: true }).fill(DEFAULT_DEMO_PASSWORD)
  await button(page, 'Sign in').click()
  // Both the path and the query must survive the detour through the login form.
  await expect(page).toHaveURL(onHost('developers', '/docs?from=mail'))
  await expect(page).toHaveTitle('Documentation · Developers')
  await expectAccessible(page)
  await button(page, /^Account of/).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page).toHaveURL(/developers\.[^/]+\/login/)
})

test('a merchant declines, then grants less than an application asks for', async ({ page, request }) => {
  // A second client signed in as the application's owner, who alone can fetch the secret needed
  // for the exchange below. The merchant signs in separately, in the browser.
  const builder = connect()
  await builder.auth.signInWithPassword({ email: 'builder@demo.test', password: DEFAULT_DEMO_PASSWORD })
  const client_id = 'shelf-sync'
  const { data: client_secret } = await builder.rpc('get_my_connect_pending_secret', {
    p_client_id: client_id,
  })
  const redirect_uri = 'http://localhost:3000/callback'
  // Answers in place of the application, so nothing has to listen at the redirect address.
  await page.route(`${redirect_uri}*`, (route) =>
    route.fulfill({ contentType: 'text/html', body: 'The application' }),
  )
  const link = `/connect/authorize?${new URLSearchParams({ client_id, redirect_uri, scope: 'read write orders:read', state: 'xyz', environment: 'production' })}`

  await signIn(page, await openStore(), link)
  await button(page, "Cancel — don't allow").click()
  // A refusal also returns to the application, with the state it sent, so that it can match the
  // answer to its request.
  await expect(page).toHaveURL(`${redirect_uri}?error=access_denied&state=xyz`)

  await page.goto(link)
  await button(page, 'Granting 3 permissions').click()
  await expectAccessible(page)
  await expect(page.getByRole('heading', { name: 'wants access to Corner Shop' })).toBeVisible()
  await expect(page.getByLabel('View orders')).toHaveAccessibleDescription(
    /Not available to apps yet|cannot look/,
  )
  await page.getByLabel('Write store data').uncheck()
  // Only the first attempt fails. The narrowed choice has to outlast it, which the text '2 of 3'
  // shows before the second attempt.
  await page.route('/v1/connect/authorize', (route) => route.abort(), { times: 1 })
  await button(page, 'Authorize Shelf Sync').click()
  await expect(page.getByRole('alert')).toContainText('Authorization failed')
  await expect(page.getByText('Granting 2 of 3 permissions')).toBeVisible()
  await button(page, 'Authorize Shelf Sync').click()
  await page.waitForURL(`${redirect_uri}*`)
  const code = new URL(page.url()).searchParams.get('code')
  // Sent outside the page, as an application's server would do it. The scopes in the answer must
  // lack 'write', which the merchant unchecked.
  const answer = await request.post('/v1/connect/token', {
    data: { code, client_id, client_secret, redirect_uri },
  })
  expect(await answer.json()).toMatchObject({ scopes: ['read', 'orders:read'], environment: 'production' })

  await page.goto(link)
  // The same link now finds the grant made above and says so.
  await expect(page.getByText('Shelf Sync is already connected')).toBeVisible()
})

test('an operator rejects one application, then edits a client and rotates its secret', async ({ page }) => {
  const tag = randomBytes(4).toString('hex')
  const service = connect(keys().service)
  // The operator's own account doubles as the applicant, so no developer has to be registered for
  // this test.
  const { id: applicant_user_id, email } = await signInOperator(page, '/super', ['platform_config'])
  const redirect_uris = ['https://app.example/callback']
  await service
    .from('mv_connect_applications')
    .insert({
      applicant_user_id,
      applicant_email: email,
      app_name: tag,
      redirect_uris,
      requested_scopes: ['read'],
    })
    .throwOnError()
  // Inserted directly, because the rejected application does not lead to a client. Both carry the
  // tag as name, each on its own tab.
  await service
    .from('mv_connect_clients')
    .insert({ client_id: tag, name: tag, redirect_uris, allowed_scopes: ['read'] })
    .throwOnError()

  await page.goto('/super/developer-apps')
  const application = page.getByRole('article', { name: tag })
  await application.getByRole('button', { name: 'Reject' }).click()
  // A rejection needs a reason, so the button stays disabled until one is written.
  await expect(button(page, 'Reject application')).toBeDisabled()
  await page.getByLabel('Rejection reason').fill('Too many scopes')
  await button(page, 'Reject application').click()
  await expect(page.getByText('Application rejected').first()).toBeVisible()
  // Once rejected, the application is looked up under that status, where its details have to show
  // the reason.
  await page.getByLabel('Status').selectOption('rejected')
  await application.getByRole('button', { name: 'Details' }).click()
  await expect(application).toContainText('Too many scopes')

  await page.getByRole('tab', { name: 'Active Clients' }).click()
  const client = page.getByRole('row').filter({ hasText: tag })
  await client.getByRole('button', { name: 'Manage' }).click()
  await button(page, /^Rotate$/).click()
  await button(page, 'Rotate secret').click()
  // Being in the page is not enough: the new secret must be on the screen without scrolling.
  await expect(page.getByText(/^[0-9a-f]{64}$/)).toBeInViewport()
  await page.getByLabel('Website').fill('http://app.example')
  await button(page, 'Save changes').click()
  await expect(page.getByText('The website must be an https address.').first()).toBeVisible()
  await page.getByLabel('Website').fill('https://app.example')
  // The label counts the scopes held so far. The blank line and spaces are meant to be dropped,
  // leaving 'read' and 'orders:read'.
  await page.getByLabel('Scopes (1)').fill('read\n\n orders:read ')
  await button(page, 'Save changes').click()
  await expect(client).toContainText('orders:read')
})
