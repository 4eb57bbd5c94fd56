/*
 * Tests what surrounds the pages: the menu, the store switcher, the bell, the account menu and the
 * sign-in that leads to them. The tests open stores of their own, and where a state can't be
 * reached by clicking, they write it to the database with the service key. Failures are played by
 * routes that hold, abort or replace a request, so a route has to be in place before the step that
 * sends it. Several tests share helpers that give an owner a job in a second store and switch to
 * it.
 */
import { randomBytes } from 'node:crypto'
import type { Page, Route } from '@playwright/test'
import {
  connect,
  expect,
  expectAccessible,
  keys,
  openStore,
  signIn,
  signInWithForm,
  test,
} from '../support/fixtures.ts'
import { scan } from '../support/scanner.ts'
import { hire, hireCashier, shelve } from '../support/shop.ts'

/**
 * Looking inside the navigation keeps a link in the page itself from being taken for the menu's
 * entry of the same name.
 */
const menu = (page: Page) => page.getByRole('navigation', { name: 'Main' })

/** The owner of a shop who also works in another one. */
async function openWithSecondJob(role: string) {
  const [own, other] = [await openStore('Own Shop'), await openStore('Second Job')]
  const me = (await own.client.auth.getUser()).data.user?.id ?? ''
  const jobs = connect(keys().service).from('user_stores')
  await jobs.insert({ user_id: me, store_id: other.id, role }).throwOnError()
  // Nothing is deleted until leave is called, so a test can take the job away while the page still
  // has that store open.
  return { own, leave: () => jobs.delete().match({ user_id: me, store_id: other.id }).throwOnError() }
}

/**
 * The switcher carries the name of the open store, so this works only while Own Shop is open. It
 * returns right after the click on the option; callers have to wait for the outcome themselves.
 */
async function switchToSecondJob(page: Page) {
  await page.getByRole('button', { name: /^Own Shop/ }).click()
  await page.getByRole('combobox', { name: 'Store', exact: true }).click()
  await page.getByRole('option', { name: 'Second Job' }).click()
}

test('each person begins where they may work, and a refused page says so', async ({ page }) => {
  // Not the demo's owner: signing out would end that one's sessions in other tests too.
  await signInWithForm(page, await openStore())
  await expect(page).toHaveURL('/dashboard')
  // The till arrives late, and leaves open what was opened meanwhile.
  const till = new Promise<Route>((hold) =>
    page.route(/\/assets\/new-sale-page-[\w-]+\.js$/, hold, { times: 1 }),
  )
  // The route above holds the till's script until it is told to continue. Waiting for the whole
  // page to load could hang here if that script were fetched early.
  await page.goto('/sales', { waitUntil: 'commit' })
  await page.getByRole('link', { name: 'New Transaction' }).click()
  await expect(page).toHaveURL('/sales/new')
  await page.getByRole('button', { name: /^Account of/ }).click()
  // The till's script gets through only now. The account menu was opened before it, and the click
  // on Sign out works only if the arriving page hasn't closed that menu.
  await (await till).continue()
  await expect(page.getByText('No products yet')).toBeVisible()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await page.waitForURL('/login')

  await signInWithForm(page, 'manager')
  await expect(page).toHaveURL('/app/dashboard')
  await expect(menu(page).getByRole('button', { name: 'Sales' })).toBeVisible()
  await expect(menu(page).getByRole('button', { name: 'Integrations' })).toHaveCount(0)
  // A manager may open the payment settings but not change them: the page shows, and its switch is
  // disabled.
  await page.goto('/settings/payment')
  await expect(page.getByText('You can look at these settings.')).toBeVisible()
  await expect(page.getByRole('switch', { name: 'Cash online' })).toBeDisabled()

  // A developer sees the products but nothing that would start a sale.
  await signInWithForm(page, 'developer', '/sales')
  await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
  await expect(page.getByRole('link', { name: 'New Transaction' })).toHaveCount(0)
  await expect(page.getByRole('button', { name: /^Add to Cart/ })).toHaveCount(0)

  await signInWithForm(page, 'cashier')
  await expect(page).toHaveURL(/\/sales$/)
  await expect(menu(page).getByRole('link', { name: 'Dashboard' })).toHaveCount(0)

  await page.goto('/accounting')
  await expect(page.getByRole('dialog', { name: 'Access denied' })).toBeVisible()
  await expectAccessible(page)
  // Nothing is clicked here: Enter alone has to lead from the dialog back to where a cashier
  // begins.
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/sales$/)
})

test('after a switch everything on the page belongs to the other store', async ({ page }) => {
  const { email, password, client, id: first } = await openStore('Harbour')
  const service = connect(keys().service)
  // Three random bytes give six hex digits, enough to find this one store when the code is typed
  // into the switcher.
  const code = randomBytes(3).toString('hex').toUpperCase()
  const owner_id = (await client.auth.getUser()).data.user?.id
  const second = await service
    .from('stores')
    .insert({ store_name: 'Hillside', store_code: code, owner_id })
    .select('id')
    .single()
  const order = { store_id: first, order_number: first, total_amount: 80 }
  // The order gives the first store its one unread notification. After the switch the bell must
  // show no count, or it would still be telling of the other store.
  await service.from('online_orders').insert(order).throwOnError()

  await signIn(page, { email, password }, '/inventory')
  await page.getByRole('button', { name: /^Harbour/ }).click()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('button', { name: 'Notifications, 1 unread' })).toBeVisible()

  await page.getByRole('button', { name: /^Harbour/ }).click()
  await page.getByRole('combobox', { name: 'Store' }).click()
  await page.keyboard.type(code)
  const stores: (string | undefined)[] = []
  // Listening begins just before Enter makes the switch, so the list holds what is asked for from
  // then on, the reload included.
  page.on('request', (sent) => {
    // A request without the header gives undefined, which is kept in the list and fails the
    // comparison below if it comes after the switch.
    const store = sent.headers()['x-store-context']
    // Sales of all the user's stores are posted to the books from time to time, without one.
    if (sent.url().includes('/rest/') && store !== '') stores.push(store)
  })
  await page.keyboard.press('Enter')
  // The focus has to come back to the switcher, which by now bears the new store's name.
  await expect(page.getByRole('button', { name: /^Hillside/ })).toBeFocused()
  await expect(page).toHaveTitle('Inventory · Hillside')
  await expect(page.getByRole('button', { name: 'Notifications', exact: true })).toBeVisible()
  await page.reload()
  await expect(page.getByRole('button', { name: /^Hillside/ })).toBeVisible()
  // On a phone's width the store's name is read from the banner's own paragraph.
  await page.setViewportSize({ width: 390, height: 800 })
  await expect(page.getByRole('banner').getByRole('paragraph')).toHaveText('Hillside')
  await page.setViewportSize({ width: 1280, height: 720 })
  // On a slow machine, the page may still have been asking for the first store before the switch.
  const other = second.data?.id
  // The list is cut at the first request for the second store: first, first, second, second leaves
  // second alone. A later request for the first store would put two into the set. Had the second
  // never been asked for, indexOf gives -1, slice keeps the last entry, and the comparison fails
  // as well.
  expect(new Set(stores.slice(stores.indexOf(other)))).toEqual(new Set([other]))

  // Another tab goes back to the first store; a link opens its tab in the store of the page that it is on.
  const beside = await page.context().newPage()
  await beside.goto('/inventory')
  await beside.getByRole('button', { name: /^Hillside/ }).click()
  await beside.getByRole('combobox', { name: 'Store' }).click()
  await beside.getByRole('option', { name: 'Harbour' }).click()
  await expect(beside).toHaveTitle('Inventory · Harbour')
  // The modifier makes the click open a new tab, and the waiter has to be there before it does.
  const opened = page.context().waitForEvent('page')
  await menu(page)
    .getByRole('link', { name: 'Dashboard' })
    .click({ modifiers: ['ControlOrMeta'] })
  await expect(await opened).toHaveTitle('Dashboard · Hillside')
})

test('the bell tells each person only of what they may look at', async ({ page }) => {
  const store = await openStore()
  const service = connect(keys().service)
  // An order and a return are both waiting, but the cashier's bell must count one and list the
  // return alone.
  await service
    .from('online_orders')
    .insert({ store_id: store.id, order_number: 'B-1', total_amount: 80 })
    .throwOnError()
  await service.from('returns').insert({ store_id: store.id, channel: 'online' }).throwOnError()
  await signIn(page, await hireCashier(store), '/sales')
  await page.getByRole('button', { name: 'Notifications, 1 unread' }).click()
  await expect(page.getByRole('dialog', { name: 'Notifications' }).getByRole('listitem')).toHaveText(
    /Return requested/,
  )
})

test('a menu that could not be fetched says so, and opens at the next press', async ({ page }) => {
  await signIn(page, await openStore(), '/sales/new')
  const isMenu = /\/assets\/user-menu-[\w-]+\.js$/
  // Aborting the script plays a lost connection at the moment the menu is first wanted.
  await page.route(isMenu, (route) => route.abort())
  const opener = page.getByRole('button', { name: /^Account of/ })
  await opener.click()
  await expect(page.getByText('This could not be opened')).toBeVisible()
  // With the route gone, the next press must fetch the script again and not hand back the first
  // failure. The page isn't reloaded in between.
  await page.unroute(isMenu)
  await opener.click()
  await expect(page.getByRole('menuitem', { name: 'Sign out' })).toBeVisible()
})

test('a page that fails shows a way on, and the rest of the program stays', async ({ page }) => {
  await signIn(page, await openStore(), '/profile')
  // The script arrives and loads as a valid module, but what it exports throws when it is called.
  // This is a page that breaks while it is shown, unlike the failed download in the test before.
  await page.route(/\/assets\/sold-items-page-[\w-]+\.js$/, (route) =>
    route.fulfill({
      contentType: 'text/javascript',
      body: `export default () => { throw new Error('Broken') }`,
    }),
  )
  // The card's countdown stands still, or it would lead away while the card is being checked.
  await page.addInitScript('window.setInterval = () => 0')
  // Loading the address anew is what brings the init script and the replaced page into effect.
  await page.goto('/sales/sold-items')
  await expect(page.getByRole('heading', { name: 'This section hit a problem' })).toBeVisible()
  await expect(page.getByText(/in \d+s\./)).toBeVisible()
  await expectAccessible(page)
  // The menu is used from beside the broken page, which shows that the failure stayed inside the
  // page's own area.
  await menu(page).getByRole('link', { name: 'Dashboard' }).click()
  await expect(page).toHaveURL(/\/dashboard$/)
  await expect(page.getByRole('heading', { name: 'This section hit a problem' })).toBeHidden()
})

test('someone who is removed from the open store finds the way back to their own', async ({ page }) => {
  const { own, leave } = await openWithSecondJob('manager')
  await signIn(page, own)
  await switchToSecondJob(page)
  await expect(page.getByRole('button', { name: /^Second Job/ })).toBeVisible()

  // The browser still has Second Job as its open store when the job is taken away. The reload
  // makes the program ask for it again and find out.
  await leave()
  await page.reload()
  await expect(page.getByText('You no longer have access to Second Job')).toBeVisible()
  await page.getByRole('button', { name: 'Open Own Shop' }).click()
  await expect(page.getByRole('button', { name: /^Own Shop/ })).toBeVisible()
})

test('switching to a store where the open page is closed to one’s role leads to the first that isn’t', async ({
  page,
}) => {
  const { own } = await openWithSecondJob('cashier')
  // An owner may open the dashboard and a cashier may not, so the page can't stay where it is
  // after the switch.
  await signIn(page, own, '/dashboard')
  await switchToSecondJob(page)
  await expect(page).toHaveURL(/\/sales$/)
  await expect(page.getByRole('button', { name: /^Second Job/ })).toBeVisible()
})

test('a store switch, signing out and a scan ask before they drop unsaved settings, or leave them', async ({
  page,
}) => {
  const { own } = await openWithSecondJob('manager')
  await shelve(own, [{ name: 'Soap', price: 80, barcode: '6001234567893' }])
  await signIn(page, own, '/settings/tax')
  // Filling the field without saving is what makes the page ask before it is left.
  await page.getByLabel('Default Tax Rate (%)').fill('16')
  const questions: string[] = []
  // Once there is a listener, each dialog has to be answered, or the page would stand still.
  // Dismissing means staying, and the messages are kept to be counted.
  page.on('dialog', async (question) => {
    questions.push(question.message())
    await question.dismiss()
  })

  await switchToSecondJob(page)
  await page.keyboard.press('Escape')
  await page.getByRole('button', { name: /^Account of/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  // One question belongs to the switch and one to signing out. The scan comes after this count and
  // is judged by the field, which must keep its 16.
  expect(questions).toEqual(Array(2).fill('Leave this page? Anything unsaved here will be lost.'))
  await page.getByRole('heading', { name: 'Tax Configuration' }).click()
  await scan(page, '6001234567893')
  await expect(page.getByLabel('Default Tax Rate (%)')).toHaveValue('16')

  // Reset drops the change, so the same barcode that was held back before may now lead to the
  // till.
  await page.getByRole('button', { name: 'Reset' }).click()
  await scan(page, '6001234567893')
  await expect(page).toHaveURL(/\/sales\/new$/)
})

test('the whole frame works from the keyboard', async ({ page }) => {
  await signIn(page, await openStore(), '/dashboard')
  // The handle is to this very element, not to whatever matches later. At the end of the walk it
  // must still be in the document, which fails if a change of page builds the frame anew.
  const frame = await menu(page).elementHandle()
  const press = (key: string) => page.keyboard.press(key)
  await press('Tab')
  await expect(page.getByRole('button', { name: 'Skip to the page' })).toBeFocused()
  await press('Tab')
  await expect(menu(page).getByRole('link', { name: 'Dashboard' })).toBeFocused()
  // The stop after Dashboard is a group that Enter opens, and two more Tabs reach Orders. A new
  // entry or another order in the menu changes how many presses are needed here.
  await press('Tab')
  await press('Enter')
  await press('Tab')
  await press('Tab')
  await press('Enter')
  await expect(page).toHaveURL(/\/orders$/)
  await expect(menu(page).getByRole('link', { name: 'Orders' })).toHaveAttribute('aria-current', 'page')
  await expectAccessible(page)

  // openStore was called without a name, and the test counts on the store being called Corner
  // Shop.
  await page.getByRole('button', { name: /^Corner Shop/ }).focus()
  await press('Enter')
  await expect(page.getByRole('dialog', { name: 'Switch Store' })).toBeVisible()
  await expectAccessible(page)
  await press('Escape')
  // Closing has to give the focus back to the button that opened the dialog. The presses that
  // follow count on it too: they go on from here to the assistant and then to the bell.
  await expect(page.getByRole('button', { name: /^Corner Shop/ })).toBeFocused()
  await press('Tab')
  await expect(page.getByRole('button', { name: 'Ask Zov' }).first()).toBeFocused()
  await press('Tab')
  await press('Enter')
  await expect(page.getByRole('dialog', { name: 'Notifications' })).toBeVisible()
  await expectAccessible(page)
  await press('Escape')
  await expect(page.getByRole('button', { name: 'Notifications' })).toBeFocused()
  await page.getByRole('button', { name: /^Account of/ }).focus()
  await press('Enter')
  // Opening the menu puts the focus on its first item, so the next Enter opens the profile without
  // an arrow key.
  await expect(page.getByRole('menuitem', { name: 'My Profile' })).toBeFocused()
  await expectAccessible(page)
  await press('Enter')
  await expect(page).toHaveURL(/\/profile$/)
  expect(await frame?.evaluate((element) => element.isConnected)).toBe(true)

  await page.getByRole('button', { name: 'Collapse sidebar' }).focus()
  await press('Enter')
  await expect(menu(page).getByText('Insights')).toBeHidden()
  // Going back with Shift+Tab has to bring the menu's text into view again, though the sidebar is
  // collapsed; otherwise one would move through it unseeing.
  await press('Shift+Tab')
  await expect(menu(page).getByText('Insights')).toBeVisible()

  // At this width the menu is hidden until its button is pressed, and Escape must both hide it and
  // return the focus to that button.
  await page.setViewportSize({ width: 390, height: 780 })
  const opener = page.getByRole('button', { name: 'Open menu' })
  await expect(menu(page)).toBeHidden()
  await opener.focus()
  await press('Enter')
  await expect(menu(page)).toBeVisible()
  await expectAccessible(page)
  await press('Escape')
  await expect(menu(page)).toBeHidden()
  await expect(opener).toBeFocused()

  // The menu is left open while the window grows wide. The lock on the body's scrolling must go
  // with it, or the wide page could no longer be scrolled.
  await press('Enter')
  await expect(page.locator('body')).toHaveCSS('overflow', 'hidden')
  await page.setViewportSize({ width: 1280, height: 780 })
  await expect(page.locator('body')).not.toHaveCSS('overflow', 'hidden')
})

test("an agency's host has its name, look and menu, with room for everything in the bar", async ({
  page,
  context,
}) => {
  const appearance = {
    palette: { 600: '#0f766e' },
    density: { radius: 24, font_scale: 1.15, spacing: 1.25 },
    nav: { hidden: ['/sales'] },
  }
  // The route is set on the context, so the second tab opened below gets the same brand as the
  // page.
  await context.route('**/rpc/resolve_branding', (route) =>
    route.fulfill({ json: { is_agency: true, brand_name: 'Tealworks', appearance } }),
  )
  await page.setViewportSize({ width: 1024, height: 768 })
  await signIn(page, await openStore('The Worshipful Company of Coffee Roasters and Tea Merchants'))
  const band = page.getByRole('complementary').getByText('Tealworks').locator('..')
  // This is the palette's colour in decimal: 0f is 15, 76 is 118 and 6e is 110.
  await expect(band).toHaveCSS('background-color', 'rgb(15, 118, 110)')
  // Hiding '/sales' takes away the link to that page alone. The group of the same name stays and
  // still holds Orders.
  await menu(page).getByRole('button', { name: 'Sales' }).click()
  await expect(menu(page).getByRole('link', { name: 'Orders' })).toBeVisible()
  await expect(menu(page).getByRole('link', { name: 'Sales', exact: true })).toHaveCount(0)
  // The long name, the larger font and the wider spacing together press on the bar. The switcher's
  // right edge may touch the bell's left edge but not pass it: at x 300 and 400 wide, the bell has
  // to begin at 700 or later. A box that is missing fails the check too.
  const store = await page.getByRole('button', { name: /^The Worshipful/ }).boundingBox()
  const bell = await page.getByRole('button', { name: 'Notifications' }).boundingBox()
  expect(store && store.x + store.width).toBeLessThanOrEqual(bell?.x ?? 0)

  // Without the program the launch panel stays to be looked at.
  const tab = await context.newPage()
  await tab.route('**/assets/*.js', (route) => route.fulfill({ contentType: 'text/javascript', body: '' }))
  await tab.goto('/')
  await expect(tab.locator('#mv-boot')).toHaveText('Tealworks')
  // The scripts are still empty at the reload, so it isn't the program that takes the panel away:
  // a tab that has shown it once doesn't show it again.
  await tab.reload()
  await expect(tab.locator('#mv-boot')).toHaveCount(0)
})

test('a store left half set up is finished, also when the first try gets no answer', async ({ page }) => {
  const store = await openStore()
  // Both values are put back to what an unfinished set-up leaves, and the repair has to fill in
  // the zone again.
  await connect(keys().service)
    .from('stores')
    .update({ setup_complete: false, timezone: null })
    .eq('id', store.id)
    .throwOnError()
  const repair = '**/rpc/repair_store_provisioning'
  await page.route(repair, (route) => route.abort())
  // The waiter is set up before signing in sends the request. The route may be lifted only after
  // that first try has failed, or the try could get through and the second would prove nothing.
  const failed = page.waitForEvent('requestfailed', (sent) => sent.url().endsWith('provisioning'))
  await signIn(page, store)
  await failed
  // A failed repair must not keep the owner out of the program.
  await expect(menu(page)).toBeVisible()
  await page.unroute(repair)
  const repaired = page.waitForResponse(repair)
  await page.reload()
  expect((await repaired).ok()).toBe(true)
  const zone = async () =>
    (await store.client.from('stores').select('timezone').eq('id', store.id).single()).data
  // The zone is read with the owner's own client, and again and again until it is there.
  await expect.poll(zone).toEqual({ timezone: 'Africa/Nairobi' })
})

test('neither staff nor the owner of an older store change the zone that its days are counted in', async ({
  page,
}) => {
  const store = await openStore()
  const service = connect(keys().service)
  // The update hands back the zone as it stands afterwards, so one call can change the store and
  // read its zone.
  const change = (values: { timezone?: null; created_at?: string }) =>
    service.from('stores').update(values).eq('id', store.id).select('timezone').single().throwOnError()
  await change({ timezone: null })
  const manager = await hire(store, 'manager')
  // This runs in the browser. The entry in the local storage tells that the program is done with
  // its set-up check; without waiting for it, the zone could be read before anything had a chance
  // to change it.
  const isSettled = () => Object.keys(localStorage).some((key) => key.endsWith('_setup_complete'))
  await signIn(page, manager)
  await page.waitForFunction(isSettled)
  // This call does two things: it shows that the manager's visit left the zone empty, and it dates
  // the store back for the owner's visit that follows. The same call at the end is there for
  // reading the zone.
  expect((await change({ created_at: '2020-01-01' })).data).toEqual({ timezone: null })
  await signIn(page, store)
  await page.waitForFunction(isSettled)
  expect((await change({ created_at: '2020-01-01' })).data).toEqual({ timezone: null })
})
