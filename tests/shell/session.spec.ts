/*
 * Plays through the life of a session in a real browser: renewal, expiry, signing out, and several
 * people in tabs side by side. Pages of one browser context share localStorage and cookies, while
 * sessionStorage belongs to a single tab, so the order in which tabs sign in, reload and sign out
 * is what many of these tests are about. They bring a session to its end from outside the app, by
 * editing or removing its stored entry, by ending it on the server, or by posting a sign-out
 * message to the tabs. Waits and held requests fix the moment at which a page learns of it.
 */
import type { Locator, Page } from '@playwright/test'
import { namespacedKey, storageNamespace } from '../../src/foundation/runtime/local-storage.ts'
import { changeAccessToken } from '../support/access-token.ts'
import { expect, openStore, signIn, signInWithForm, submitSignIn, test } from '../support/fixtures.ts'
import { holdRequests } from '../support/held-requests.ts'
import { onHost } from '../support/servers.ts'
import { hireCashier, lastSale, openTill, shelve } from '../support/shop.ts'

const HOURS = 3_600_000
/**
 * Built with the app's own helpers, so the tests read and change the entries the app uses. The
 * tests also use this key as the name of the broadcast channel on which tabs hear of a sign-out.
 */
const SESSION_KEY = namespacedKey(storageNamespace(), 'backend_session')
const USER_KEY = namespacedKey(storageNamespace(), 'user')

/** The next page has to renew it. */
const expireSession = (page: Page) =>
  page.evaluate((key) => {
    // Needs a page of the same origin with a stored session: without the entry, parsing the empty
    // string throws. An `expires_at` of 1 is one second into 1970, so the session counts as
    // expired on any realistic clock, while its tokens stay as they were.
    const session = JSON.parse(localStorage.getItem(key) ?? '')
    localStorage.setItem(key, JSON.stringify({ ...session, expires_at: 1 }))
  }, SESSION_KEY)

/**
 * Leaves the dialog open and unsaved, and returns it so that callers can check or submit it. The
 * button that saves has the same name as the one that opens the dialog, which is why callers look
 * for it inside the returned form.
 */
async function fillInCustomer(page: Page): Promise<Locator> {
  await page.getByRole('button', { name: 'Add Customer' }).first().click()
  const form = page.getByRole('dialog')
  await form.getByPlaceholder('Enter customer name').fill('Ada')
  await form.getByPlaceholder('Enter email address').fill('ada@e2e.test')
  await form.getByPlaceholder('Enter phone number').fill('0700')
  return form
}

test('a device whose clock is hours off neither renews its session all the time nor gets stuck', async ({
  page,
}) => {
  const store = await openStore()
  let renewals = 0
  // Listens from before the sign-in, so that no renewal escapes the count. Signing in with a
  // password uses another grant type and doesn't add to it.
  page.on('request', (request) => {
    if (request.url().includes('grant_type=refresh_token')) renewals++
  })
  // The clock has to be in place before the app loads. For a page three hours ahead, a token that
  // lasts one hour looks as if it had expired two hours ago, yet it must not be renewed.
  await page.clock.install({ time: Date.now() + 3 * HOURS })
  await signInWithForm(page, store, '/customers')
  await expect(page.getByRole('heading', { name: 'Customer Management' })).toBeVisible()
  expect(renewals).toBe(0)

  // Set back since, it holds a token to be valid that has expired.
  await changeAccessToken(page, { exp: Math.floor(Date.now() / 1000) - 1 })
  await page.goto('/categories')
  await expect(page.getByText('Active Categories')).toBeVisible()
  // The count has run since before the sign-in, so exactly one renewal means that the expired
  // token was replaced once and not over and over.
  expect(renewals).toBe(1)
})

test('Back leads past the sign-in, and dismissing its notice leaves a field as it was', async ({ page }) => {
  // A notice stays until somebody looks at the page, however slow this is.
  await page.addInitScript(() => Object.defineProperty(document, 'hidden', { value: true }))
  await page.goto('/forgot-password')
  await signInWithForm(page, await openStore(), '/customers')
  const name = (await fillInCustomer(page)).getByPlaceholder('Enter customer name')
  await name.focus()
  await name.press('End')
  await page.getByRole('button', { name: 'Dismiss' }).click()
  // The keys go to whatever has the focus, not to a given field. "Ada Otieno" therefore comes out
  // only if dismissing the notice gave the focus back with the caret still behind "Ada".
  await page.keyboard.type(' Otieno')
  await expect(name).toHaveValue('Ada Otieno')
  await page.reload()
  await page.goBack()
  // A single step back has to arrive here, so the sign-in may leave no entry of its own in the
  // history.
  await expect(page).toHaveURL(/\/forgot-password$/)
})

test('a new role opens the page that was refused, without signing in again', async ({ page }) => {
  const store = await openStore()
  await signIn(page, await hireCashier(store), '/reports')
  await expect(page.getByRole('dialog')).toContainText('Access denied')
  await store.client
    .from('user_stores')
    .update({ role: 'manager' })
    .match({ store_id: store.id, role: 'cashier' })
    .throwOnError()
  await page.reload()
  await expect(page.getByRole('heading', { name: 'Reports', level: 1 })).toBeVisible()
})

test('a session ends with the browser unless it is to be kept', async ({ page }) => {
  const { email, password } = await openStore()
  for (const isKept of [true, false]) {
    await page.goto('/login')
    await page.getByLabel('Email').fill(email)
    await page.getByLabel('Password', { exact: true }).fill(password)
    await page.getByLabel('Keep me signed in').setChecked(isKept)
    await page.getByRole('button', { name: 'Sign in' }).click()
    await page.waitForURL(/dashboard/)
    // Shows first that the session survives a page load with its cookies in place, so that a
    // redirect after they are cleared can be put down to the cookies.
    await page.goto('/inventory')
    await expect(page).toHaveURL(/\/inventory$/)
    // As closing the browser does.
    await page.context().clearCookies()
    // Clearing cookies leaves localStorage alone. The session to be kept must still open the page,
    // while the other has to end although its stored entries were not touched.
    await page.goto('/inventory')
    await expect(page).toHaveURL(isKept ? /\/inventory$/ : /\/login/)
  }
})

test('who opens the sign-in page with a session that has ended gets where they wanted to go', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/customers')
  // Takes away the session alone. The entry under USER_KEY is left untouched, so the browser is
  // not in the state that an ordinary sign-out leaves.
  await page.evaluate((key) => localStorage.removeItem(key), SESSION_KEY)
  await page.goto('/login?redirect=/customers')
  await expect(page.getByText('Session expired')).toBeVisible()
  await submitSignIn(page, store)
  await expect(page).toHaveURL(/\/customers$/)
})

test('the sign-in page stays open to who types there while an earlier session turns out to have ended', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/customers')
  // This address has the same origin, and so the same localStorage, but doesn't run the app, which
  // could otherwise renew or rewrite the session while it is being changed.
  await page.goto('/manifest.json')
  await expireSession(page)
  // Ends the person's other sessions on the server, the browser's among them, but keeps the one of
  // this client. The browser's next attempt to renew will be refused.
  await store.client.auth.signOut({ scope: 'others' })
  // Holding the renewal back lets the email be typed before the page learns that the earlier
  // session is over.
  const refuse = await holdRequests(page, '**/token?grant_type=refresh_token')
  await page.goto('/login')
  await page.getByLabel('Email').click()
  await page.getByLabel('Email').fill(store.email)
  refuse()
  await expect(page.getByText('Session expired')).toBeVisible()
  await page.getByLabel('Password', { exact: true }).fill(store.password)
  await page.getByRole('button', { name: 'Sign in' }).click()
  await expect(page).toHaveURL(/\/dashboard$/)
})

test('an invitation opens at once in a browser where a colleague’s session has ended', async ({ page }) => {
  await signIn(page, await openStore(), '/customers')
  await page.evaluate((key) => localStorage.removeItem(key), SESSION_KEY)
  await page.goto('/join?token=new')
  await expect(page.getByText('Choose a password to finish setting up your account.')).toBeVisible()
  // The address must keep its token: a redirect to the sign-in would lose the invitation.
  await expect(page).toHaveURL(/\/join\?token=new$/)
})

test('a page of the public site stays open, with what is typed there, where a session has ended', async ({
  page,
}) => {
  const store = await openStore()
  await page.goto(onHost('www', '/login?redirect=/contact'))
  await submitSignIn(page, store)
  await expect(page.getByLabel('Full name')).toBeVisible()
  // The other host has a localStorage of its own, so the session has to be expired there, where
  // the sign-in took place.
  await page.goto(onHost('www', '/manifest.json'))
  await expireSession(page)
  await store.client.auth.signOut({ scope: 'others' })
  const refuse = await holdRequests(page, '**/token?grant_type=refresh_token')
  await page.goto(onHost('www', '/contact'))
  await page.getByLabel('Full name').fill('Ada')
  refuse()
  // The page drops this entry once it has dealt with the end of the session. Without the wait, the
  // field could be checked before anything had happened to it.
  await page.waitForFunction((key) => !localStorage.getItem(key), USER_KEY)
  await expect(page.getByLabel('Full name')).toHaveValue('Ada')
})

test('a tab keeps its page through the end of the session, also where another tab has heard of it first', async ({
  page,
}) => {
  await signIn(page, await openStore(), '/transaction-lookup')
  const beside = await page.context().newPage()
  await beside.goto('/inventory')
  await expect(beside.getByRole('button', { name: /^Account of/ })).toBeVisible()
  await page.evaluate((key) => localStorage.removeItem(key), SESSION_KEY)
  await page.reload()
  await page.waitForFunction((key) => !localStorage.getItem(key), USER_KEY)
  // Reaches the other channels of this name on the same origin. By now the shared user entry is
  // gone, so the second tab hears of the end only after the first has cleaned up, and must still
  // keep its page.
  await page.evaluate((key) => {
    new BroadcastChannel(key).postMessage({ event: 'SIGNED_OUT', session: null })
  }, SESSION_KEY)
  await expect(beside.getByText('Session expired')).toBeVisible()
  await expect(beside).toHaveURL(/\/inventory$/)
})

test('a tab that was unloaded while somebody else signed in says whose it is now', async ({ page }) => {
  const store = await openStore()
  await signIn(page, await hireCashier(store), '/sales')
  await expect(page.getByRole('button', { name: 'Account of Kip Cashier' })).toBeVisible()
  // Leaving the app unloads it, so this tab can't hear of the sign-in beside it. Going back has to
  // bring up the change of person, whether the page is loaded anew or restored.
  await page.goto('/manifest.json')
  const beside = await page.context().newPage()
  await signInWithForm(beside, store, '/customers')
  await page.goBack()
  await expect(page.getByText('Signed in as Ada Owner')).toBeVisible()
})

test('who signs in after somebody has signed out begins at their own first page, in each tab', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/customers')
  const beside = await page.context().newPage()
  await beside.goto('/inventory')
  await expect(beside.getByRole('button', { name: /^Account of/ })).toBeVisible()
  // Keeps the script of the sign-in page waiting, so that the second message about the end of the
  // session arrives while this tab is still on its way there.
  const showSignIn = await holdRequests(page, /login-page[^/]*\.js/)
  await page.getByRole('button', { name: /^Account of/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page.getByText('Logged out', { exact: true })).toBeVisible()
  await expect(beside).toHaveURL(/\/login$/)
  // As when a request of the other tab is refused: both learn that the session has ended.
  await beside.evaluate((key) => {
    new BroadcastChannel(key).postMessage({ event: 'SIGNED_OUT', session: null })
  }, SESSION_KEY)
  // Waits for a frame and a task after it, which gives the page time to act on the message before
  // the sign-in page may appear.
  await page.evaluate(() => new Promise((painted) => requestAnimationFrame(() => setTimeout(painted))))
  showSignIn()
  await expect(page.getByLabel('Email')).toBeVisible()
  // The pattern ends right after "login", so an address with a `redirect` to the former person's
  // page would fail.
  await expect(page).toHaveURL(/\/login$/)
})

test('a session that isn’t to be kept ends with the browser also in a tab that outlives a sign-in beside it', async ({
  page,
}) => {
  const store = await openStore()
  const cashier = await hireCashier(store)
  await page.goto('/login')
  await page.getByLabel('Keep me signed in').uncheck()
  await submitSignIn(page, cashier)
  await page.waitForURL(/sales/)
  const beside = await page.context().newPage()
  await signInWithForm(beside, store, '/customers')
  // The owner's sign-in has changed the storage that both tabs share, yet the reloaded tab must
  // still be the cashier's.
  await page.reload()
  await expect(page.getByRole('button', { name: 'Account of Kip Cashier' })).toBeVisible()
  // The browser opens its former tabs again, with their storage but without such cookies.
  await page.context().clearCookies()
  await page.reload()
  // Neither the cashier's session nor the owner's beside it may open this tab's page now.
  await expect(page).toHaveURL(/\/login/)
})

test('signing out clears the screen before the server answers, and holds where the window is closed', async ({
  page,
  browser,
}) => {
  // Has to come before the app loads, so that its timers run on the clock that is paused later.
  await page.clock.install()
  await signIn(page, await openStore(), '/customers')
  await page.getByRole('button', { name: /^Account of/ }).click()
  // The handler neither answers the request nor passes it on, so the call stays open for as long
  // as the page waits.
  await page.route('**/rpc/close_operator_sessions', () => undefined)
  // It waits for the server for some seconds, which pass at once on a busy machine.
  await page.clock.pauseAt(Date.now() + 60_000)
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  // Time stands still for the page from the pause on, so the screen has to clear without the wait
  // for the server running out.
  await expect(page.getByRole('heading', { name: 'Customer Management' })).toBeHidden()
  // Takes the cookies and localStorage while the server's answer is still due. A new context that
  // starts with them stands for a window opened after this one was closed halfway through signing
  // out.
  const left = await page.context().storageState()

  const next = await (await browser.newContext({ storageState: left })).newPage()
  await next.goto('/customers')
  await expect(next).toHaveURL(/\/login/)
  // The auth client looks for its session again when somebody comes back to the window.
  await next.waitForFunction(
    (key) => {
      // Not before it listens.
      window.dispatchEvent(new Event('visibilitychange'))
      return localStorage.getItem(key)
    },
    namespacedKey(storageNamespace(), 'session'),
    { polling: 100 },
  )
  // Opened once more because the stored entry is back by now, and even so it must not let anybody
  // in.
  await next.goto('/customers')
  await expect(next).toHaveURL(/\/login/)
})

test('a session that was ended elsewhere leaves the form as it was, and its save goes on after signing in', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/customers')
  const form = await fillInCustomer(page)
  // Not before the save is on its way: another request might find out first, and the question cover the button.
  let isEnded = false
  await page.route('**/v1/**', async (route) => {
    // Only the first request that carries the new customer's address ends the session; requests
    // without a body are passed over. The sign-out is awaited before the request goes on, so the
    // save reaches the server with a session that has already ended.
    if (!isEnded && route.request().postData()?.includes('ada@e2e.test')) {
      isEnded = true
      await store.client.auth.signOut({ scope: 'others' })
    }
    await route.continue()
  })
  await form.getByRole('button', { name: 'Add Customer' }).click()

  await expect(page.getByText('Session expired')).toBeVisible()
  const password = page.getByLabel('Password', { exact: true })
  // Else the password would be typed into the form behind.
  await expect(password).toBeFocused()
  // A refused password must leave the question open and the waiting save intact, so the right one
  // can follow.
  await password.fill('not this one')
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
  await expect(page.getByText('Invalid email or password')).toBeVisible()
  await password.fill(store.password)
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
  await expect(page.getByText('Session expired')).toBeHidden()
  await expect(page.getByText('ada@e2e.test').first()).toBeVisible()
  // Nobody has pressed "Add Customer" again, so the one row shows that the interrupted save was
  // repeated, and that it was stored once.
  expect((await store.client.from('customers').select('name')).data).toEqual([{ name: 'Ada' }])
})

test('a tab stays its person’s, also loaded anew, and leaves alone who has signed in beside it', async ({
  page,
}) => {
  const store = await openStore()
  const { product } = (await shelve(store, [{ name: 'Soap', price: 120 }]))('Soap')
  await signIn(page, await hireCashier(store), '/customers')
  const form = await fillInCustomer(page)
  const beside = await page.context().newPage()
  await signInWithForm(beside, store, '/customers')

  await store.client
    .from('user_stores')
    .update({ role: 'manager' })
    .match({ store_id: store.id, role: 'cashier' })
    .throwOnError()
  await expect(page.getByText('Your role was changed')).toBeVisible()
  // Plays somebody coming back to the cashier's tab. The reload of the other tab then reads the
  // shared storage afresh, and would show the cashier if this tab had written its own session over
  // the owner's.
  await page.evaluate(() => window.dispatchEvent(new Event('focus')))
  await beside.reload()
  await expect(beside.getByRole('button', { name: 'Account of Ada Owner' })).toBeVisible()
  await expect(form.getByPlaceholder('Enter customer name')).toHaveValue('Ada')

  // The customer form is still open with unsaved entries, so leaving may raise a question.
  // Accepting it lets the navigation go on.
  page.on('dialog', (question) => question.accept())
  await page.goto('/profile')
  await page.getByLabel('Name').fill('Kip Renamed')
  // Saving reloads the page.
  await page.getByRole('button', { name: 'Save Changes' }).click()
  await expect(page.getByRole('button', { name: 'Account of Kip Renamed' })).toBeVisible()

  // The cart stays where it is.
  await page.goto(`/sales/new?product=${product}`)
  await expect(page.getByRole('button', { name: 'Proceed to Checkout' })).toBeVisible()
  // Starts waiting before the clicks, as the event of a tab that opens at once could otherwise be
  // missed.
  const opened = page.context().waitForEvent('page')
  const link = page.getByRole('link', { name: 'Back to Sales' })
  await link.click({ button: 'right', modifiers: ['Shift'] })
  await link.click({ modifiers: ['ControlOrMeta'] })
  const linked = await opened
  // The first tab, the owner's and the linked one make three. The right click with Shift must not
  // have opened another.
  expect(page.context().pages()).toHaveLength(3)
  await expect(linked).toHaveURL(/\/sales$/)
  // The new tab has to take over the person of the tab it was opened from, not the owner, who
  // signed in last. The cart, checked next, must not come along.
  await expect(linked.getByRole('button', { name: 'Account of Kip Renamed' })).toBeVisible()
  await linked.goto('/sales/new')
  await expect(linked.getByText('Your cart is empty')).toBeVisible()

  await page.getByRole('button', { name: 'Account of Kip Renamed' }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page).toHaveURL(/\/login/)
  await page.goto('/customers')
  // With the cashier signed out, this tab no longer has a person of its own and falls to the
  // owner, whose session in the other tab has to have outlived that sign-out.
  await expect(page.getByRole('button', { name: 'Account of Ada Owner' })).toBeVisible()
})

test('signing out keeps what is typed in another tab for its person, also while somebody else is signed in', async ({
  page,
}) => {
  const store = await openStore()
  const cashier = await hireCashier(store)
  await signIn(page, cashier, '/customers')
  const form = await fillInCustomer(page)

  const beside = await page.context().newPage()
  await beside.goto('/customers')
  // Both tabs are the cashier's here, so signing out in one ends the session under the half-filled
  // form in the other.
  await beside.getByRole('button', { name: /^Account of/ }).click()
  await beside.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page.getByText(`Signed out: ${cashier.email}`)).toBeVisible()
  await signInWithForm(beside, store, '/customers')

  await page.getByLabel('Password', { exact: true }).fill(cashier.password)
  await page.getByRole('button', { name: 'Sign in', exact: true }).click()
  // Submits the dialog that was filled in before the sign-out. It works only if the form was kept
  // through the question and the owner's sign-in.
  await form.getByRole('button', { name: 'Add Customer' }).click()
  await expect(page.getByText('ada@e2e.test').first()).toBeVisible()
  await beside.evaluate(() => window.dispatchEvent(new Event('focus')))
  await expect(beside.getByRole('button', { name: 'Account of Ada Owner' })).toBeVisible()
  // The last who signed in.
  await page.reload()
  await expect(page.getByRole('button', { name: 'Account of Kip Cashier' })).toBeVisible()
})

/** Sets the page's clock an hour ahead, at which it renews its session. */
async function letTokenExpire(page: Page): Promise<void> {
  // The wait is set up before the clock moves, since the focus event may send the renewal at once.
  const renewal = page.waitForResponse((response) => response.url().includes('grant_type=refresh_token'))
  await page.evaluate((hour) => {
    // Each call wraps the function it finds, so the hours add up: after two calls the page is two
    // hours ahead.
    const now = Date.now
    Date.now = () => now() + hour
    window.dispatchEvent(new Event('focus'))
  }, HOURS)
  const { refresh_token } = await (await renewal).json()
  // The page counts the token's hour from when it has read it. Set ahead before that, the clock would let it expire later.
  await page.waitForFunction(
    (token) => Object.values(sessionStorage).some((entry) => entry.includes(token)),
    refresh_token,
  )
}

test('two tabs of one person go on for hours after somebody else has signed in beside them', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, await hireCashier(store), '/customers')
  const second = await page.context().newPage()
  await second.goto('/customers')
  const beside = await page.context().newPage()
  await signInWithForm(beside, store, '/customers')
  await second.reload()
  const form = await fillInCustomer(second)

  // The second tab lies behind the first, and would come with a token from before both renewals.
  await letTokenExpire(page)
  await letTokenExpire(page)
  // Moves this tab by the same two hours but sends no focus event, so nothing here prompts a
  // renewal ahead of the save.
  await second.evaluate((hours) => {
    const now = Date.now
    Date.now = () => now() + hours
  }, 2 * HOURS)
  await form.getByRole('button', { name: 'Add Customer' }).click()
  await expect(second.getByText('ada@e2e.test').first()).toBeVisible()
})

test('signing out also closes the tab that its person had open before somebody else signed in', async ({
  page,
}) => {
  const store = await openStore()
  await signIn(page, store, '/customers')
  const counter = await page.context().newPage()
  // The cashier's sign-in lies between two of the owner's. Signing out in the last tab must reach
  // the owner's first one and pass over the cashier's.
  await signInWithForm(counter, await hireCashier(store), '/customers')
  const latest = await page.context().newPage()
  await signInWithForm(latest, store, '/customers')
  await latest.getByRole('button', { name: /^Account of/ }).click()
  await latest.getByRole('menuitem', { name: 'Sign out' }).click()

  await expect(page).toHaveURL(/\/login/)
  await counter.getByRole('button', { name: 'Account of Kip Cashier' }).click()
  await expect(counter.getByRole('menuitem', { name: 'Sign out' })).toBeVisible()
})

test('a sale that is paid while somebody else signs in beside it stays its cashier’s', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Soap', price: 120 }])
  await signIn(page, await hireCashier(store), `/sales/new?product=${goods('Soap').product}`)
  await page.getByRole('button', { name: 'Proceed to Checkout' }).click()
  const pay = page.getByRole('button', { name: 'Complete Payment' })
  // The payment has to be ready before the owner signs in, so that the click on it is the first
  // step of the sale taken with somebody else in the shared storage.
  await expect(pay).toBeEnabled()

  const beside = await page.context().newPage()
  await signInWithForm(beside, store, '/customers')
  await expect(beside.getByRole('heading', { name: 'Customer Management' })).toBeVisible()
  await pay.click()
  await expect(page.getByText('Sale completed').first()).toBeVisible()
  // The owner was the last to sign in, so the cashier's name shows that the sale went by the tab's
  // person.
  expect(await lastSale(store)).toMatchObject({ processed_by_name: 'Kip Cashier', total: 120 })
})
