/*
 * Checks who gets into which console, and what people see when they may not enter or the server
 * fails. Accounts come from the sign-in helpers, and the service key then changes their
 * memberships behind the page's back, which shows at the next navigation or sign-in. An agency
 * needs a mailed code on top of the password, so the tests also watch when that code is asked for
 * and when it is not. The last group repeats one test for three consoles.
 */
import { enterAgencyCode, signInAgency } from '../support/agency.ts'
import {
  connect,
  expect,
  expectAccessible,
  keys,
  openStore,
  signIn,
  submitSignIn,
  test,
} from '../support/fixtures.ts'

test('agency staff come back to the console that they had opened, and a colleague of a shop gets to both', async ({
  page,
}) => {
  const { id, owner } = await signInAgency(page)
  await page.getByRole('button', { name: /^Account of/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page.getByLabel('Password', { exact: true })).toBeVisible()
  // Opening a deep link while signed out leads to the password and then the code. The path and its
  // query must come through both steps, which is why ?from=mail is part of the final check.
  await page.goto('/agency/members?from=mail')
  await submitSignIn(page, owner)
  await enterAgencyCode(page, owner.email)
  await expect(page).toHaveURL(/\/agency\/members\?from=mail$/)
  // Someone who works only here gets here from anywhere.
  await page.goto('/')
  await expect(page).toHaveURL(/\/agency$/)

  const shop = await openStore()
  // The store's user id is read through its own signed-in client, because the membership row needs
  // it.
  const { data } = await shop.client.auth.getUser()
  const member = { agency_id: id, user_id: data.user?.id ?? '', role: 'member' as const }
  await connect(keys().service).from('agency_members').insert(member).throwOnError()
  // Signing in after the insert makes this account an owner of a shop and a member of the agency
  // at once. The account menu then has to lead both ways, with a code on the way into the agency.
  await signIn(page, shop)
  await page.getByRole('button', { name: /^Account of/ }).click()
  await page.getByRole('menuitem', { name: 'Harbour Studio' }).click()
  await enterAgencyCode(page, shop.email)
  await page.getByRole('button', { name: /^Account of/ }).click()
  await page.getByRole('menuitem', { name: 'Back office' }).click()
  await expect(page).toHaveURL(/\/dashboard$/)
})

test('a server that is out of order asks agency staff for no new code', async ({ page }) => {
  await signInAgency(page, '/agency/brand')
  const session = '**/rest/v1/rpc/has_agency_session*'
  // The session check fails with a server error, which is different from an answer that there is
  // no session. The page must offer a retry and not send the person back for a code.
  await page.route(session, (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  await page.reload()
  await page.getByText('Could not open the agency console').waitFor()
  // The route has to go before the retry, or that would meet the same error. The heading then
  // appears without enterAgencyCode being called, which proves that the earlier session still
  // counts.
  await page.unroute(session)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page.getByRole('heading', { name: 'Brand & Theme' })).toBeVisible()
})

test('a member sees which sections their access leaves out, and no empty lists', async ({ page }) => {
  const { id } = await signInAgency(page)
  const members = connect(keys().service).from('agency_members')
  // The filter names the agency and no person, so the signed-in owner's own row is turned into a
  // member with support access. The sign-in has to come first, and the pages opened afterwards see
  // the reduced access.
  await members
    .update({ role: 'member', capabilities: ['support'] })
    .eq('agency_id', id)
    .throwOnError()
  for (const [path, section] of [
    ['onboarding', 'Merchants'],
    ['standing-rules', 'Merchants'],
    ['wholesale-applications', 'Merchants'],
    ['domains', 'Branding'],
  ]) {
    await page.goto(`/agency/${path}`)
    await expect(page.getByText(`Your access does not include the ${section} section`)).toBeVisible()
  }
  await expectAccessible(page)
  // The one section that was granted still opens, so the refusals above are not a blanket lockout.
  await page.getByRole('link', { name: 'Support' }).click()
  await expect(page.getByRole('tab', { name: 'My requests' })).toBeVisible()
})

// The tests are registered while the module loads, and the path in the title keeps their names
// apart. The fresh store's account belongs to none of these three consoles.
for (const [path, heading] of [
  ['/super/merchants', "This is the operators' console"],
  ['/developers/apps', 'Developer access required'],
  ['/agency/brand', 'This is the agency console'],
])
  test(`${path}, opened with another account, says whose it is and offers to change`, async ({ page }) => {
    // Changing the account signs this one out everywhere.
    const somebody = await openStore()
    await signIn(page, somebody, path)
    await expect(page.getByRole('heading', { name: heading })).toBeVisible()
    await expect(page.getByText(`You are signed in as ${somebody.email}.`)).toBeVisible()
    await expectAccessible(page)
    await page.getByRole('button', { name: 'Use another account' }).click()
    await expect(page.getByLabel('Password', { exact: true })).toBeVisible()
    await expect(page).toHaveURL(/\/login/)
  })
