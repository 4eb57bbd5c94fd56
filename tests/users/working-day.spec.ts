/*
 * Drives the app in real browser pages to check how far a role lets a person see and work. The
 * first test builds one shop, then for each entry of a table opens a page, signs in a new hire,
 * checks where they land and runs their day; refusals and leaked costs gathered on the way are
 * judged after the last of them is done. The second keeps two stores open in two tabs that share a
 * session. The third changes a role and then a membership while that person's page stays open.
 */
import { randomBytes } from 'node:crypto'
import type { Page } from '@playwright/test'
import { connect, expect, keys, openStore, signIn, signInWithForm, test } from '../support/fixtures.ts'
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { scan } from '../support/scanner.ts'
import { hire, openTill, shelve } from '../support/shop.ts'

const menu = (page: Page) => page.getByRole('navigation', { name: 'Main' })
/**
 * Takes the first match in page order, because a name such as "Add Expense" can be both on the
 * page and in the dialog it opens.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).first().click()

/** Notes what the backend refuses this page. */
function refusalsOf(page: Page): string[] {
  // The list is handed back while still empty and the listener goes on filling it, so it has to be
  // read after the work is done.
  const refused: string[] = []
  page.on('response', (response) => {
    // Only "not signed in" and "forbidden" count as refusals; a 404 or a 500 isn't noted here.
    if ([401, 403].includes(response.status()))
      refused.push(`${response.request().method()} ${response.url()}`)
  })
  return refused
}

/** What the goods cost is told only to those who buy them or read the reports. */
const COST = 41.37

/**
 * Roles the first test has to add to the shop itself. Each key is also a key of the table of days
 * below, and the role must exist before somebody is hired into it.
 */
const MODULES = {
  bookkeeper: [
    'view_accounting',
    'view_expenses',
    'manage_expenses',
    'view_collections',
    'manage_collections',
  ],
  picker: ['view_ecommerce', 'manage_ecommerce'],
}

/**
 * Two roles run this in the same shop, so the category gets a random name that can't clash with
 * the one made before.
 */
const addExpense = async (page: Page) => {
  await press(page, 'Add Expense')
  const form = page.getByRole('dialog')
  await press(page, 'New category')
  await form.getByPlaceholder('New category name').fill(crypto.randomUUID())
  await form.getByPlaceholder('New category name').press('Enter')
  // The button coming back shows that the name field has closed, before the rest of the form is
  // filled.
  await expect(form.getByRole('button', { name: 'New category' })).toBeVisible()
  await form.getByLabel('Description').fill('Soap dishes')
  await form.getByLabel('Amount').fill('120')
  // Looked up inside the dialog, since the button that opened it bears the same name.
  await form.getByRole('button', { name: 'Add Expense' }).click()
  await expect(form).toBeHidden()
}

/** Where each begins, and what their role says they do. */
const DAYS: Record<string, { begins: string; seesCosts?: boolean; work: (page: Page) => Promise<void> }> = {
  admin: {
    begins: '/app/dashboard',
    seesCosts: true,
    async work(page) {
      await page.goto('/settings/notifications')
      const alert = page.getByRole('switch', { name: 'New order received: Email' })
      await alert.click()
      // One click has to leave the alert off, so it must start switched on in a new shop.
      await expect(alert).not.toBeChecked()
      await page.goto('/users')
      await press(page, 'Add User')
      await press(page, 'Add Role')
      await page.getByLabel('Role Name (unique)').fill('barista')
      await page.getByLabel(/^Label/).fill('Barista')
      await press(page, 'Create Role')
      // The role made a moment ago is offered without a reload. It was given no permissions, hence
      // the note that it opens no page.
      await page.getByLabel('Role', { exact: true }).selectOption('barista')
      await expect(page.getByText('Barista opens no page yet')).toBeVisible()
    },
  },
  manager: {
    begins: '/app/dashboard',
    seesCosts: true,
    async work(page) {
      await page.goto('/settings/notifications')
      // A manager may read these settings but not change them, whereas the admin's click on this
      // same switch takes effect.
      await expect(page.getByRole('switch', { name: 'New order received: Email' })).toBeDisabled()
      await page.goto('/settings/payment')
      await expect(page.getByRole('switch', { name: 'Cash in-store' })).toBeDisabled()
      await page.goto('/inventory')
      await press(page, 'Increase stock of Soap')
      await expect(page.getByText('Stock increased by 1.')).toBeVisible()
      await page.goto('/expenses')
      await addExpense(page)
    },
  },
  marketing: {
    begins: '/inventory',
    seesCosts: true,
    async work(page) {
      await page.goto('/ecommerce')
      // Awaited before the next line, because a check that something is absent passes at once on a
      // page that is still loading.
      await expect(page.getByText('1 product ·')).toBeVisible()
      await expect(page.getByRole('button', { name: 'Edit Website Settings' })).toHaveCount(0)
      await page.getByRole('tab', { name: 'Collections' }).click()
      await press(page, 'New Collection')
      await page.getByRole('dialog').getByLabel('Name').fill('Summer')
      await press(page, 'Create Collection')
      await expect(page.getByRole('dialog')).toBeHidden()
    },
  },
  cashier: {
    begins: '/sales',
    async work(page) {
      await page.goto('/sales/new')
      // The goods have to be on the page before the scan, or the code could find nothing to match.
      await expect(page.getByRole('table', { name: 'Products' })).toBeVisible()
      await scan(page, '6001000000001')
      await expect(page.getByRole('region', { name: 'Shopping Cart' })).toContainText('Soap')
      await page.keyboard.press('Enter')
      // The amount is already filled in: one soap at 100.
      await expect(page.getByLabel('Cash Amount')).toHaveValue('100.00')
      await press(page, 'Complete Payment')
      await expect(page).toHaveURL(/\/sales\/new/)
    },
  },
  staff: {
    begins: '/inventory',
    // There is no visit to a page first: sign-in has left them on the inventory, and the last
    // check is that neither the scan nor the export took them away from it.
    async work(page) {
      await expect(page.getByText('Soap').first()).toBeVisible()
      // Counting goods leads nobody to a till that their role may not open.
      await scan(page, '6001000000001')
      await press(page, 'Export')
      await expect(page.getByRole('dialog')).toBeVisible()
      // The export dialog must not offer the cost to a role that isn't marked as seeing costs.
      await expect(page.getByRole('checkbox', { name: 'Cost Price' })).toHaveCount(0)
      await expect(page).toHaveURL('/inventory')
    },
  },
  bookkeeper: {
    begins: '/accounting',
    seesCosts: true,
    // Nothing in this role's permissions concerns customers, so a search that finds nobody must
    // say so instead of offering to add the person.
    async work(page) {
      await page.goto('/expenses')
      await addExpense(page)
      await page.goto('/collections')
      await press(page, 'Add Collection')
      await page.getByRole('combobox', { name: 'Customer' }).click()
      await page.getByPlaceholder('Search by name, phone, or email…').fill('Somebody new')
      await expect(page.getByText('Your role can’t add one')).toBeVisible()
    },
  },
  picker: {
    begins: '/orders',
    async work(page) {
      // This is the web order the test inserts before anybody signs in; without it the picker has
      // nothing to move.
      await page.getByLabel(/^Order status for/).selectOption('confirmed')
      await page.getByRole('textbox', { name: 'Note' }).fill('Packing it now')
      await press(page, 'Save and move')
      await expect(page.getByLabel(/^Order status for/)).toHaveValue('confirmed')
      await page.goto('/ecommerce')
      await press(page, 'Toggle Featured')
      await expect(page.getByText('1 product · 1 featured')).toBeVisible()
      // Managing the web shop brings this button, which the marketing role is checked not to have.
      await press(page, 'Edit Website Settings')
      await page.getByRole('tab', { name: 'SEO' }).click()
      await page.getByLabel('SEO Title').fill('Soap from Nairobi')
      await press(page, 'Save Changes')
      await expect(page.getByRole('dialog')).toBeHidden()
    },
  },
}

test('seven people of one shop work side by side, each as far as their role says', async ({
  browser,
  baseURL,
}) => {
  // Triples the time limit, as the seven days run one after another.
  test.slow()
  const store = await openTill()
  await shelve(store, [{ name: 'Soap', price: 100, barcode: '6001000000001' }])
  // The cost is an unusual number, so finding 41.37 in a response body points to the cost and not
  // to the price of 100 or the order total of 40.
  await store.client
    .from('product_variants')
    .update({ cost_price: COST })
    .eq('store_id', store.id)
    .throwOnError()
  await connect(keys().service)
    .from('online_orders')
    .insert({ store_id: store.id, order_number: 'WEB-1', total_amount: 40 })
    .throwOnError()
  for (const [name, permissions] of Object.entries(MODULES))
    await store.client
      .from('roles')
      .insert({ store_id: store.id, name, label: name, permissions })
      .throwOnError()

  const windows: { role: string; refused: string[]; costs: Promise<boolean>[] }[] = []
  for (const [role, { begins, work }] of Object.entries(DAYS)) {
    // A page opened from the browser has a context of its own, so the seven sign-ins don't replace
    // one another.
    const page = await browser.newPage({ baseURL })
    page.setDefaultTimeout(30_000)
    await standInForPrintDialog(page)
    const costs: Promise<boolean>[] = []
    page.on('response', (response) => {
      if (!response.url().includes('/rest/')) return
      // A body that can no longer be read counts as empty instead of failing the test from inside
      // the listener.
      const text = response.text().catch(() => '')
      // The promise is kept, not awaited, and settled at the end with the others.
      costs.push(text.then((body) => body.includes(String(COST))))
    })
    // Both listeners are in place before the sign-in, so the first page a role lands on is covered
    // too.
    windows.push({ role, refused: refusalsOf(page), costs })
    await signIn(page, await hire(store, role), '/dashboard-redirect')
    await expect(page, role).toHaveURL(begins)
    await work(page)
  }
  // Their windows stay open until everybody is done.
  for (const { role, refused, costs } of windows) {
    // The role is compared along with its list so that a failure names whose window it was.
    expect([role, refused]).toEqual([role, []])
    // This holds the cashier, the staff and the picker to seeing no cost.
    if (!DAYS[role]?.seesCosts)
      expect([role, (await Promise.all(costs)).includes(true)]).toEqual([role, false])
  }
})

test('whoever works in two stores keeps one in each tab', async ({ page, context }) => {
  const [own, job] = [await openStore('Hillside'), await openStore('Harbour')]
  const { data } = await own.client.auth.getUser()
  // Makes the owner of Hillside a cashier at Harbour, so one person has a different role in each
  // store.
  await connect(keys().service)
    .from('user_stores')
    .insert({ user_id: data.user?.id ?? '', store_id: job.id, role: 'cashier' })
    .throwOnError()
  await job.client
    .from('roles')
    .update({ label: 'Till & Tea' })
    .match({ store_id: job.id, name: 'cashier' })
    .throwOnError()
  await signIn(page, own, '/dashboard')
  // A second tab of the same context shares cookies and local storage with the first, so the
  // chosen store has to be kept per tab.
  const till = await context.newPage()
  await till.goto('/sales/new')
  await till
    .getByRole('banner')
    .getByRole('button', { name: /^Hillside/ })
    .click()
  await till.getByRole('combobox', { name: 'Store' }).click()
  await till.getByRole('option', { name: /^Harbour.*· Till & Tea$/ }).click()
  await expect(menu(till).getByRole('link', { name: 'Dashboard' })).toHaveCount(0)

  // Both tabs are reloaded after the switch, since a choice kept in shared storage would now bring
  // them to the same store.
  await page.reload()
  await expect(page.getByRole('banner').getByRole('button', { name: /^Hillside/ })).toBeVisible()
  await expect(menu(page).getByRole('link', { name: 'Dashboard' })).toBeVisible()
  await till.reload()
  await expect(till.getByRole('banner').getByRole('button', { name: /^Harbour/ })).toBeVisible()
  await expect(till.getByRole('banner')).toContainText('Till & Tea')
})

test('a page that stays open follows what the owner decides about its person', async ({ page }) => {
  const store = await openStore()
  // Two random bytes give four hex digits, so the name differs between runs and the update below
  // can pick the role by name.
  const role = `porter_${randomBytes(2).toString('hex')}`
  const roles = () => store.client.from('roles')
  await roles()
    .insert({ store_id: store.id, name: role, label: 'Night Porter', permissions: [] })
    .throwOnError()
  await signInWithForm(page, await hire(store, role))
  await expect(page.getByText('Ask Ada Owner or an administrator')).toBeVisible()
  await expect(page.getByRole('main').getByRole('button', { name: 'Sign out' })).toBeVisible()
  await expect(page.getByRole('banner')).toContainText('Night Porter')

  await roles()
    .update({ permissions: ['view_customers'] })
    .eq('name', role)
    .throwOnError()
  // The test neither reloads nor navigates: the open page has to notice the new permission and
  // move by itself.
  await expect(page).toHaveURL('/customers')
  // Given a list, this compares all the links, so a second one would fail it.
  await expect(menu(page).getByRole('link')).toHaveText(['Customers'])

  const members = store.client.from('user_stores')
  // The role is part of the match because the owner is a member of the same store and would
  // otherwise be shut out too.
  await members.update({ is_active: false }).match({ store_id: store.id, role }).throwOnError()
  await expect(page.getByText('You no longer have access to Corner Shop')).toBeVisible()
})
