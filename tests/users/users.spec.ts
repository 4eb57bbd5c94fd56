/*
 * Follows the people of a store and its settings through the browser: invitations, roles and their
 * permissions, the profile, webhooks and the data export. Tests that change something mostly open
 * a store of their own, while those that just look sign in as one of the demo people. Where the
 * page alone would not prove enough, a second client asks the database or signs in with the new
 * password. Invited accounts share one password, so a test can sign in as them later.
 */
import { randomBytes } from 'node:crypto'
import { readFileSync } from 'node:fs'
import type { Page } from '@playwright/test'
import { strFromU8, unzipSync } from 'fflate'
import { openStandIn } from '../../backend/testing/stand-in.ts'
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
import { standInForPrintDialog } from '../support/print-dialog.ts'
import { scan } from '../support/scanner.ts'
import { hireCashier, openTill, shelve } from '../support/shop.ts'

const PASSWORD = 'Sunny-day-42'
/**
 * The exact name also respects capitals, which tells "Delete role" on the page from "Delete Role"
 * in the dialog that confirms it. A click fails if more than one button matches.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()
/**
 * Matches part of a name in any case. The Users tab is therefore clicked by its exact name in the
 * tests below.
 */
const openTab = (page: Page, name: string) => page.getByRole('tab', { name }).click()

/**
 * Random, so that an earlier run's account or mail is not mistaken for this one's.
 */
const newAddress = () => `grace-${randomBytes(3).toString('hex')}@e2e.co.ke`

/**
 * Does what the invited person would do: takes the token out of the mail and accepts with it
 * through a new client, leaving the browser's session alone. Afterwards the account exists with
 * PASSWORD. The invitation has to be sent before this is called.
 */
async function acceptInvitation(email: string) {
  const token = (await mailTo(email)).text?.match(/token=(\S+)/)?.[1]
  const body = { action: 'accept', token, name: 'Grace', password: PASSWORD }
  expect((await connect().functions.invoke('user-invitations', { body })).error).toBeNull()
}

/**
 * Stops short of the role and the last button, because these differ: a new address gets "Send
 * Invitation", a known account "Add to Store".
 */
async function fillInUser(page: Page, email: string) {
  await press(page, 'Add User')
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Grace')
  await page.getByLabel('Email').fill(email)
  // It would invite them before their role is chosen.
  await page.getByLabel('Email').press('Enter')
  await page.getByLabel('Email').blur()
}

test('a cashier is invited, sells, loses rights and is switched off, and the log shows each step', async ({
  page,
  browser,
  baseURL,
}) => {
  const store = await openTill()
  await shelve(store, [{ name: 'Soap', price: 100, barcode: '6001000000001' }])
  const email = newAddress()
  await signIn(page, store, '/users')
  await fillInUser(page, email)
  const role = page.getByRole('combobox', { name: 'Role' })
  await role.selectOption('staff')
  await expect(role).toHaveAccessibleDescription('Basic staff access - view only')
  await role.selectOption('cashier')
  await press(page, 'Send Invitation')
  await expect(page.getByText('Invitation created')).toBeVisible()

  await acceptInvitation(email)
  // Signed in as the cashier, this client shows what the database itself lets them read, whatever
  // the pages show.
  const cashier = connect()
  await cashier.auth.signInWithPassword({ email, password: PASSWORD })
  // A page from the browser has a context of its own, so the owner stays signed in on the first
  // one.
  const till = await browser.newPage({ baseURL })
  await standInForPrintDialog(till)
  await signIn(till, { email, password: PASSWORD }, '/sales/new')
  await expect(till.getByRole('table', { name: 'Products' })).toBeVisible()
  await scan(till, '6001000000001')
  await expect(till.getByRole('region', { name: 'Shopping Cart' })).toContainText('Soap')
  await till.keyboard.press('Enter')
  await expect(till.getByLabel('Cash Amount')).toHaveValue('100.00')
  await till.getByRole('button', { name: 'Complete Payment' }).click()
  // Counts the store's sales that the cashier can see. It is polled after the payment, as the
  // click returns before the sale is stored.
  const visibleSales = async () =>
    (await cashier.from('sales').select('id').eq('store_id', store.id)).data?.length
  await expect.poll(visibleSales).toBe(1)
  await till.close()

  await openTab(page, 'Roles & Permissions')
  await page.getByRole('button', { name: /^Cashier/ }).click()
  const giftCards = page.getByLabel('Gift cards module access')
  // Neither on nor off: the cashier starts with some of the module's permissions, not all.
  await expect(giftCards).toBeChecked({ indeterminate: true })
  // Goes from some to all to none, so that one click more or less on a half-checked box makes no
  // difference.
  await giftCards.check()
  await giftCards.uncheck()
  // Leaving the tab and coming back must not lose the change, which is not saved yet.
  await openTab(page, 'Activity Log')
  await openTab(page, 'Roles & Permissions')
  await expect(giftCards).not.toBeChecked()
  await expectAccessible(page)
  await press(page, 'Save Settings')
  // The dialog names the difference from the saved role. Checking and unchecking in between leaves
  // no trace beyond the one permission that is really lost.
  await expect(page.getByRole('dialog')).toContainText('Removed: view_gift_cards')
  await press(page, 'Confirm')
  await expect(page.getByRole('dialog')).toBeHidden()

  await page.getByRole('tab', { name: 'Users', exact: true }).click()
  const row = page.getByRole('row', { name: email })
  // The form is opened while the person is still a cashier, so it holds the old role when the
  // other window changes it.
  await row.getByRole('button', { name: 'Edit user' }).click()
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Grace N.')
  // The role is taken away in another window: a new name doesn't give it back.
  await connect(keys().service)
    .from('user_stores')
    .update({ role: 'staff' })
    .match({ store_id: store.id, role: 'cashier' })
    .throwOnError()
  await press(page, 'Update User')
  // Both have to be in the row: the new name from this form and the role set elsewhere.
  await expect(row).toContainText(/Grace N\..*Staff Member/)
  await row.getByRole('button', { name: 'active' }).click()
  await expect(row).toContainText('inactive')
  // Passes for no rows as well as for a refused query, whose data is null. Either way the person
  // who saw one sale before now sees none.
  expect(await visibleSales()).toBeFalsy()

  await openTab(page, 'Activity Log')
  // The texts have to turn up in this order, with other entries allowed between them. The newest
  // comes first, so the invitation that began it all stands last.
  await expect(page.getByRole('list', { name: 'Activity' }).locator('> li')).toContainText([
    'active → inactive',
    'Removed: view_gift_cards',
    `${email} joined`,
    `created user invitation ${email}`,
  ])
  await expectAccessible(page)
})

test('an existing account joins at once, and a role that it holds cannot be deleted', async ({ page }) => {
  const [store, other] = [await openStore(), await openStore()]
  const email = newAddress()
  // Another store invites the person first, so that the account already exists when this store
  // adds them.
  const body = { action: 'create', store_id: other.id, email, role: 'cashier' }
  await other.client.functions.invoke('user-invitations', { body })
  await acceptInvitation(email)
  await signIn(page, store, '/users?tab=roles')
  await press(page, 'Add New Role')
  await page.getByLabel('Role Name').fill('Night Shift')
  await page.getByLabel('Display Label').fill('Nights')
  await press(page, 'Create Role')
  await page.getByRole('tab', { name: 'Users', exact: true }).click()
  // Capitals must not make it a different address: the button "Add to Store" appears only if the
  // account is recognised.
  await fillInUser(page, email.toUpperCase())
  // The role's value is made from its name, "Night Shift" to night_shift, while the list of users
  // shows its label, "Nights".
  await page.getByLabel('Role', { exact: true }).selectOption('night_shift')
  await press(page, 'Add to Store')
  const row = page.getByRole('row', { name: email })
  await expect(row).toContainText('Nights')

  await openTab(page, 'Roles & Permissions')
  // The role that was just added is the one that offers this button; a second match would make the
  // click fail.
  await press(page, 'Delete role')
  await press(page, 'Delete Role')
  await expect(page.getByText('This role is still assigned to someone.')).toBeVisible()

  await page.getByRole('tab', { name: 'Users', exact: true }).click()
  await row.getByRole('button', { name: 'Edit user' }).click()
  // Moves the person to another role through the same form before they are removed from the store.
  await page.getByLabel('Role', { exact: true }).selectOption('manager')
  await press(page, 'Update User')
  await expect(row).toContainText('Store Manager')
  await row.getByRole('button', { name: 'Delete user' }).click()
  await press(page, 'Remove')
  await expect(page.getByText('User deleted')).toBeVisible()
  await expect(row).toBeHidden()
})

test('a manager who may only look at the staff is offered no changes to them', async ({ page }) => {
  await signIn(page, 'manager', '/users')
  const cashier = page.getByRole('row', { name: 'cashier@demo.test' })
  // The row has to be there first, or the count of no buttons would also hold for an empty page.
  await expect(cashier).toContainText('No Access')
  await expect(cashier.getByRole('button')).toHaveCount(0)
})

test('an administrator is not offered to give all permissions, which only owners may', async ({ page }) => {
  // The owner goes first and shows that the box exists under this name; the administrator's count
  // of none means something only then.
  for (const [who, offers] of [
    ['owner', 1],
    ['admin', 0],
  ] as const) {
    await signIn(page, who, '/users?tab=roles')
    await page.getByRole('button', { name: /^Cashier/ }).click()
    // An enabled box shows that the role is open for editing, so the missing one is not just late,
    // and that the administrator may still change the rest.
    await expect(page.getByLabel('Inventory module access')).toBeEnabled()
    await expect(page.getByLabel('All Permissions')).toHaveCount(offers)
  }
})

test('a cashier who was given all permissions and loses them can still sell', async ({ page }) => {
  const store = await openStore()
  // Reads the role from the database, since the page could show something that was never saved.
  async function permissions() {
    const cashier = store.client
      .from('roles')
      .select('permissions')
      .match({ store_id: store.id, name: 'cashier' })
    return (await cashier.single().throwOnError()).data.permissions
  }
  const before = await permissions()
  await signIn(page, store, '/users?tab=roles')
  await page.getByRole('button', { name: /^Cashier/ }).click()
  // Gives everything, then takes it back. The second round has to restore the very list from
  // before; an empty one would leave the cashier unable to sell.
  for (const isGiven of [true, false]) {
    await page.getByLabel('All Permissions').setChecked(isGiven)
    await press(page, 'Save Settings')
    await press(page, 'Confirm')
    // The dialog closes when the change is saved, so the database is read after that.
    await expect(page.getByRole('dialog')).toBeHidden()
    expect(await permissions()).toEqual(isGiven ? ['all'] : before)
  }
})

test('a cashier changes name, picture and password', async ({ page }) => {
  const cashier = await hireCashier(await openStore())
  await signIn(page, cashier, '/profile')
  await page.getByLabel('Full Name').fill('Kip Keino')
  // Listens before the click that opens the chooser, and gives it the file afterwards.
  const chooser = page.waitForEvent('filechooser')
  await press(page, 'Upload Image')
  await (await chooser).setFiles('backend/demo/goods/pictures/crane-mug.webp')
  // Before saving, the picture is shown from the page's own memory as a data address. After
  // saving, the field holds its place in the storage.
  await expect(page.locator('img[src^="data:image/webp"]').first()).toBeVisible()
  await press(page, 'Save Changes')
  await expect(page.getByRole('textbox', { name: 'Image URL' })).toHaveValue(/\/storage\//)
  await expect(page.getByLabel('Full Name')).toHaveValue('Kip Keino')
  await expectAccessible(page)

  await openTab(page, 'Password')
  await page.getByLabel('Current Password').fill('wrong')
  await page.getByLabel('New Password', { exact: true }).fill(PASSWORD)
  await page.getByLabel('Confirm New Password').fill(PASSWORD)
  await press(page, 'Change Password')
  await expect(page.getByText('Failed to change password')).toBeVisible()
  // Only the current password is typed again: the failed attempt must leave the two new ones in
  // their fields.
  await page.getByLabel('Current Password').fill(cashier.password)
  await press(page, 'Change Password')
  await expect(page.getByText('Password changed successfully')).toBeVisible()
  // Signs in with the cashier's address and the new password, which takes the place of the old one
  // in the spread object.
  expect((await connect().auth.signInWithPassword({ ...cashier, password: PASSWORD })).error).toBeNull()
})

test('a webhook endpoint is added, tested and followed in the event log', async ({ page }) => {
  const store = await openStore()
  // Answers each request but reports that the signature did not match, so delivery and
  // verification can be told apart on the page.
  const receiver = await openStandIn({ 'ALL *': () => ({ signature_verified: false }) })
  await signIn(page, store, '/settings/webhooks')
  await press(page, 'Add your first endpoint')
  await page.getByLabel('Endpoint URL').fill(receiver.httpsUrl)
  await page.getByLabel('product.created').check()
  await press(page, 'Create Endpoint')
  await expect(page.getByRole('dialog')).toContainText('whsec_')
  // The dialog shows the signing key, and the box has to be ticked before it is closed.
  await page.getByLabel('I have copied').check()
  await press(page, "Done — I've saved it")

  await press(page, 'Send test event')
  await press(page, 'Send Test')
  await expect(page.getByRole('dialog')).toContainText(/Delivered successfully.*signature mismatch/)
  await page.keyboard.press('Escape')
  await press(page, 'Details')
  // Exactly three figures in this order, read after a single test event.
  await expect(page.getByRole('definition')).toHaveText(['1', '1', '0'])
  await expectAccessible(page)

  // A new product sets off the event chosen above. With the test event that makes two requests at
  // the receiver.
  await shelve(store, [{ name: 'Soap', price: 100 }])
  await expect.poll(() => receiver.requests.length).toBe(2)
  await openTab(page, 'Event Log')
  await page.getByRole('row', { name: 'product.created' }).getByRole('button', { name: 'Retry' }).click()
  // Retrying adds a second attempt to the same delivery.
  await expect(page.getByRole('dialog')).toContainText('Attempt #2')
  await page.keyboard.press('Escape')
  await openTab(page, 'Endpoints')
  await press(page, 'Delete endpoint')
  await press(page, 'Delete')
  await expect(page.getByText('No webhook endpoints yet')).toBeVisible()
  await receiver.close()
})

test('the owner of a suspended store is led to its export, and downloads it as a ZIP archive', async ({
  page,
}) => {
  const store = await openStore()
  await shelve(store, [{ name: 'Soap', price: 100 }])
  // Done with the service key, from outside the owner's session.
  await connect(keys().service).from('stores').update({ is_active: false }).eq('id', store.id).throwOnError()
  // No path is given: the button to the export has to be on whatever page a suspended store's
  // owner lands on.
  await signIn(page, store)
  await press(page, 'Export your data')
  const started = page.waitForEvent('download')
  await press(page, 'Export my data')
  const download = await started
  expect(download.suggestedFilename()).toBe('merovant-data-export.zip')
  // The path is available once the download has finished, so the archive is read whole.
  const files = unzipSync(readFileSync(await download.path()))
  // A missing entry counts as empty text, and the test then fails on the absent product instead of
  // on an unreadable value.
  expect(strFromU8(files['Products and inventory/products.csv'] ?? new Uint8Array())).toContain('Soap')
  await expect(page.getByRole('link', { name: 'Download' })).toBeVisible()
  await expectAccessible(page)
})
