/*
 * Browser tests of the customers page: adding, finding duplicates, deleting and restoring, custom
 * fields, tiers, and what a cashier is offered. Apart from the cashier's test, each one opens its
 * own store, seeds what it needs through a database client before signing in, and then works
 * through the page. Results are checked in the page, and where the page could mislead, in the
 * database too.
 */
import type { Route } from '@playwright/test'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'
import { scan } from '../support/scanner.ts'
import { openTill, sellForCash, shelve } from '../support/shop.ts'

test('a customer is added with a custom field, buys, and is deleted and restored', async ({ page }) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Beans', price: 1000 }])
  // The field is required, so the form has to refuse a customer without it. It is defined before
  // signing in, so it exists when the page first loads.
  await connect(keys().service)
    .from('custom_field_definitions')
    .insert({
      store_id: store.id,
      entity_type: 'customers',
      field_name: 'roast',
      field_label: 'Roast',
      field_type: 'text',
      is_required: true,
      owner_scope: 'store',
    })
    .throwOnError()
  await signIn(page, store, '/customers')
  const dialog = page.getByRole('dialog')
  // Locators are looked up anew at each use, so this one serves before the deletion, in the
  // deleted view and after the restore.
  const row = page.getByRole('row', { name: /Nia Otieno/ })

  await page.getByRole('button', { name: 'Add Customer' }).click()
  await dialog.getByPlaceholder('Enter customer name').fill('Nia Otieno')
  const email = dialog.getByPlaceholder('Enter email address')
  await email.fill('nia@mail.test')
  // A barcode scan must not end up in a form field. It is tried on a filled email field and then
  // on an empty phone field, where the digits would pass for a phone number.
  await scan(page, '6001000000009')
  await expect(email).toHaveValue('nia@mail.test')
  const phone = dialog.getByPlaceholder('Enter phone number')
  await phone.focus()
  await scan(page, '6001000000009')
  await expect(phone).toHaveValue('')
  await phone.fill('0712000000')
  await expect(dialog.getByLabel('Roast')).toBeVisible()
  // Looked up inside the dialog, because the page behind it has a button with the same name.
  const add = dialog.getByRole('button', { name: 'Add Customer' })
  await add.click()
  await expect(dialog).toContainText('Roast is required.')
  await dialog.getByLabel('Roast').fill('Dark')
  // Fails only the creation of a customer, and reads go on to the server. unroute is given this
  // same function, so just this handler is removed.
  const refuse = (route: Route) => (route.request().method() === 'POST' ? route.abort() : route.fallback())
  await page.route('**/rest/v1/customers*', refuse)
  await add.click()
  await expect(dialog).toContainText('Check your connection and try again.')
  await page.unroute('**/rest/v1/customers*', refuse)
  // Nothing is filled in again, so the form must have kept its input through the failed request.
  await add.click()
  await expect(row).toContainText('R:1 F:1 M:1')

  // A double click, whose second press comes when the dialog is there.
  await page.getByRole('button', { name: 'Add Customer' }).evaluate(async (button: HTMLElement) => {
    button.click()
    // Waits frame by frame until the dialog exists, then a little longer, so that the press falls
    // outside a dialog that has just opened. If that press closed it, the next fill would find no
    // field.
    while (!document.querySelector('[role=dialog]')) await new Promise(requestAnimationFrame)
    await new Promise((resolve) => setTimeout(resolve, 20))
    document.body.dispatchEvent(new PointerEvent('pointerdown', { bubbles: true }))
  })
  await dialog.getByPlaceholder('Enter customer name').fill('N. Otieno')
  // Differs from the stored address only in case, and the name differs too, so the duplicate has
  // to be found by the address regardless of case.
  await dialog.getByPlaceholder('Enter email address').fill('NIA@mail.test')
  await dialog.getByPlaceholder('Enter phone number').fill('0712000000')
  await add.click()
  await expect(page.getByRole('alertdialog', { name: 'Nia Otieno has this email address' })).toBeVisible()
  await page.getByRole('button', { name: 'Go back' }).click()
  await dialog.getByRole('button', { name: 'Cancel' }).click()

  // single() fails on more than one row, so this also shows that neither the aborted request nor
  // the cancelled duplicate left a customer behind.
  const { data: nia } = await store.client.from('customers').select('id').single().throwOnError()
  // The one sale of 1000 is what moves the row from its first scores to 'Champions' and to KSh
  // 1,000.00.
  await sellForCash(store, goods('Beans'), 1000, { total: 1000, customer_id: nia.id })
  await page.goto(`/customers?customer=${nia.id}`)
  await expect(page.getByRole('dialog', { name: 'Nia Otieno' })).toContainText('In-store sale')
  await page.keyboard.press('Escape')
  await expect(row).toContainText('Champions')
  await expect(row).toContainText('KSh 1,000.00')
  await expectAccessible(page)

  await row.getByRole('button', { name: 'Delete customer' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('No customers found. Add your first customer!')).toBeVisible()
  const view = page.getByLabel('Show active or deleted records')
  await view.selectOption('deleted')
  // One wrong letter gives the message for a search without hits. After the restore a different
  // message is expected, because then no deleted customer is left at all.
  await page.getByLabel('Search customers').fill('Otieni')
  await expect(page.getByText('No deleted customers found')).toBeVisible()
  await page.getByLabel('Search customers').fill('Otieno')
  await row.getByRole('button', { name: 'Restore' }).click()
  await expect(page.getByText('Nothing deleted')).toBeVisible()
  await view.selectOption('active')
  await row.getByRole('button', { name: 'Edit customer' }).click()
  // The custom value has to survive both the deletion and the restore.
  await expect(dialog.getByLabel('Roast')).toHaveValue('Dark')
  await dialog.getByLabel('Roast').fill('Light')
  // A slip beside the dialog drops nothing that was typed.
  await page.mouse.click(5, 5)
  await dialog.getByRole('button', { name: 'Update Customer' }).click()
  await expect(dialog).toBeHidden()
  await row.getByRole('button', { name: 'Edit customer' }).click()
  await expect(dialog.getByLabel('Roast')).toHaveValue('Light')
})

test('a number in a store’s own field is saved as typed, and not dropped unasked', async ({ page }) => {
  const store = await openStore()
  await store.client
    .from('customers')
    .insert({ store_id: store.id, name: 'Ben', email: 'ben@mail.test', phone: '1' })
    .throwOnError()
  // The type is 'number' but the values are checked as text below, because how a number was
  // written matters here.
  await connect(keys().service)
    .from('custom_field_definitions')
    .insert({
      store_id: store.id,
      entity_type: 'customers',
      field_name: 'right_sph',
      field_label: 'Right SPH',
      field_type: 'number',
      owner_scope: 'store',
    })
    .throwOnError()
  await signIn(page, store, '/customers')
  const dialog = page.getByRole('dialog')
  const sphere = dialog.getByLabel('Right SPH')
  const edit = page.getByRole('button', { name: 'Edit customer' })
  const save = dialog.getByRole('button', { name: 'Update Customer' })
  await edit.click()
  await sphere.click()
  // Real key presses, as a person would type. The turn of the wheel that follows must not change
  // the value, as it can in a focused number input.
  await page.keyboard.type('-2.50')
  // Whoever scrolls on has the pointer on the field.
  await page.mouse.wheel(0, 100)
  // With unsaved input, Escape has to ask first. Cancel returns to the form with the value still
  // in it, and that value is then saved.
  await page.keyboard.press('Escape')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await save.click()
  await expect(dialog).toBeHidden()

  await edit.click()
  // The trailing zero has to be kept: read as a JavaScript number and written back, it would be
  // -2.5.
  await expect(sphere).toHaveValue('-2.50')
  // fill() throws on an input of type number when the text is no number, so the field has to
  // accept free text and leave the refusal to the save.
  await sphere.fill('-1.75/-0.50')
  await save.click()
  await expect(page.getByText('Write “-1.75/-0.50” as a plain number')).toBeVisible()
  await dialog.getByRole('button', { name: 'Save details' }).click()
  await expect(dialog).toContainText('Right SPH must be a number.')
  await dialog.getByRole('button', { name: 'Discard', exact: true }).click()
  // Discard goes back to the stored value, not to an empty field.
  await expect(sphere).toHaveValue('-2.50')
})

test('a lapsed customer is deactivated, switched back on and given a tier', async ({ page }) => {
  const store = await openStore()
  const { data: ben } = await store.client
    .from('customers')
    .insert({ store_id: store.id, name: 'Ben' })
    .select('id')
    .single()
    .throwOnError()
  // The customer's only sale lies years back, which is what makes the customer count as lapsed.
  await connect(keys().service)
    .from('sales')
    .insert({
      store_id: store.id,
      customer_id: ben.id,
      total: 5,
      payment_method: 'cash',
      accounting_status: 'complete',
      created_at: '2020-01-01',
    })
    .throwOnError()
  const stored = async () => (await store.client.from('customers').select('status, tier').single()).data
  await signIn(page, store, '/customers')
  // Polled, because nothing is clicked: the status changes some time after the page is opened.
  await expect.poll(stored).toMatchObject({ status: 'inactive' })
  await page.getByRole('button', { name: /^inactive/ }).click()
  await expect(page.getByRole('button', { name: /^active/ })).toBeVisible()

  await page.getByRole('tab', { name: 'Tiers' }).click()
  await page.getByRole('button', { name: 'Create Defaults' }).click()
  await page.getByRole('button', { name: 'Assign to tier' }).click()
  const dialog = page.getByRole('dialog')
  await dialog.getByRole('combobox').selectOption('Gold')
  await dialog.getByRole('checkbox', { name: 'Ben' }).check()
  await dialog.getByRole('button', { name: 'Assign 1 customer to Gold' }).click()
  await expect(page.getByRole('row', { name: /^Gold Valued customers 1/ })).toBeVisible()
  // The tier is chosen by its label 'Gold' and stored as 'gold'. The status must still be
  // 'active', so assigning the tier did not switch the customer off again.
  expect(await stored()).toEqual({ status: 'active', tier: 'gold' })
})

test('a cashier adds customers, and is not offered to change them', async ({ page }) => {
  await signIn(page, 'cashier', '/customers')
  // Waits for a loaded list first. The counts of zero below would also hold while the page is
  // still empty.
  await expect(page.getByRole('button', { name: 'View statement' }).first()).toBeVisible()
  await expect(page.getByRole('button', { name: 'Add Customer' })).toBeVisible()
  await expect(page.getByRole('button', { name: /^(Edit|Delete) customer/ })).toHaveCount(0)
  await expect(page.getByLabel('Show active or deleted records')).toHaveCount(0)
})

test('an online customer’s email address is changed only after a question', async ({ page }) => {
  const store = await openStore()
  const address = { name: 'Nia', email: 'Nia@mail.test', phone: '0712345678' }
  const customers = store.client.from('customers')
  const { data: nia } = await customers
    .insert({ store_id: store.id, ...address })
    .select('id')
    .single()
    .throwOnError()
  // The order has the address in lower case while the customer's begins with a capital, so a
  // difference in case must not hide that this customer buys online.
  const order = {
    order_number: store.id,
    total_amount: 40,
    customer_id: nia.id,
    customer_email: 'nia@mail.test',
  }
  await connect(keys().service)
    .from('online_orders')
    .insert({ store_id: store.id, ...order })
    .throwOnError()
  await signIn(page, store, '/customers')
  await page.getByRole('button', { name: 'Edit customer' }).click()
  await page.getByPlaceholder('Enter email address').fill('nia@work.test')
  const save = page.getByRole('button', { name: 'Update Customer' })
  const question = page.getByRole('alertdialog', { name: 'Change an online customer’s email address?' })
  const stored = async () => (await customers.select('email').single()).data?.email
  await save.click()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(question).toBeHidden()
  // After Cancel the database must be unchanged. The form keeps the new address, so the second
  // save needs no typing.
  expect(await stored()).toBe('Nia@mail.test')
  await save.click()
  await question.getByRole('button', { name: 'Change address' }).click()
  // Polled, because the click returns before the change is stored.
  await expect.poll(stored).toBe('nia@work.test')
})
