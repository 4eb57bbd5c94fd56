/*
 * Opens the same record on two pages of one browser context, lets both change it, and checks what
 * the database holds after the second save. The page called bob saves first; ada then saves from a
 * form that was filled before that, so her copy of the record is stale. Fields that one side
 * changed have to survive, and where both changed the same field the second one to save is asked
 * whose version stays. The order matters throughout: both forms must be open, or both boxes
 * ticked, before the first save, or there would be nothing stale to test.
 */
import type { Page } from '@playwright/test'
import { connect, expect, expectAccessible, keys, openStore, signIn, test } from '../support/fixtures.ts'

/**
 * Taking the last match reaches the button in a dialog when the page behind it has one of the same
 * name, provided the dialog comes later in the document. The exact name keeps "Save" from also
 * matching "Save Settings".
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).last().click()
/**
 * Waits until the dialog has gone, which is the sign here that a save went through. An alertdialog
 * is a role of its own and is not counted.
 */
const closed = (page: Page) => expect(page.getByRole('dialog')).toHaveCount(0)

test('a receivable keeps the amount that somebody else has raised, and asks about notes that both have changed', async ({
  page: ada,
  context,
}) => {
  const store = await openStore()
  const service = connect(keys().service)
  const customer = await service
    .from('customers')
    .insert({ store_id: store.id, name: 'Lantern Studio' })
    .select('id')
    .single()
    .throwOnError()
  await store.client
    .rpc('save_collection', {
      p_store_id: store.id,
      p_collection_id: crypto.randomUUID(),
      p_values: { customer_id: customer.data.id, amount: 100, due_date: '2999-01-01', description: 'Lamps' },
      p_items: null,
    })
    .throwOnError()
  // Reads the row past the pages. The store is new and holds one collection, so single() also
  // fails if a save had added a second one.
  const stored = async () =>
    (await store.client.from('collections').select('amount, notes').single().throwOnError()).data

  await signIn(ada, store, '/collections')
  // A page of the same context shares cookies and storage with the first, so it needs no sign-in
  // of its own.
  const bob = await context.newPage()
  await bob.goto(ada.url())
  // Both forms load amount 100 here, before either of them is saved.
  for (const page of [ada, bob]) await press(page, 'Edit Collection')
  await bob.getByLabel('Amount').fill('250')
  await bob.getByLabel('Notes').fill('Raised')
  await press(bob, 'Update')
  await closed(bob)

  // The amount stays untouched on this page and still reads 100. Sending the whole form back would
  // undo the 250, so the save has to tell changed fields from stale ones.
  await ada.getByLabel('Reference Number').fill('INV-7')
  await ada.getByLabel('Notes').fill('Called them')
  await press(ada, 'Update')
  const question = ada.getByRole('alertdialog')
  await expect(question).toContainText('Notes')
  await expectAccessible(ada)
  await press(ada, 'Go back')
  await expect(ada.getByLabel('Notes')).toHaveValue('Called them')
  // Going back writes nothing: the row still holds the other page's values, while the form keeps
  // its own text.
  expect(await stored()).toEqual({ amount: 250, notes: 'Raised' })
  await press(ada, 'Update')
  await press(ada, 'Save mine')
  await closed(ada)
  // "Save mine" settles the notes alone; the amount remains 250, although this form was opened
  // with 100.
  expect(await stored()).toEqual({ amount: 250, notes: 'Called them' })
})

test("a post keeps a colleague's paragraph, also where both have written", async ({ page: ada, context }) => {
  const store = await openStore()
  // Builds both the inserted content and the expected one, in the block format of Editor.js.
  const paragraphs = (...texts: string[]) => ({
    blocks: texts.map((text) => ({ type: 'paragraph', data: { text } })),
  })
  await store.client
    .from('cms_posts')
    .insert({ store_id: store.id, title: 'Tea', slug: 'tea', content: paragraphs('One') })
    .throwOnError()
  const stored = async () =>
    (await store.client.from('cms_posts').select('excerpt, content').single().throwOnError()).data
  // The click may land anywhere in the text, so End moves the caret behind it before typing.
  const write = async (page: Page, text: string) => {
    await page.locator('.ce-paragraph').last().click()
    await page.keyboard.press('End')
    await page.keyboard.type(text)
  }
  const save = async (page: Page) => {
    await page.getByRole('button', { name: /Publish$/ }).click()
    await press(page, 'Update Post')
  }

  await signIn(ada, store, '/cms')
  const bob = await context.newPage()
  await bob.goto(ada.url())
  for (const page of [ada, bob]) {
    await press(page, 'Edit')
    // The text must have arrived in the editor before anybody types, as it is the common starting
    // point of both versions.
    await expect(page.locator('.ce-paragraph')).toHaveText('One')
  }
  await write(bob, ' and two')
  await save(bob)
  await closed(bob)
  await ada.getByLabel('Excerpt').fill('Short')
  await write(ada, ' and three')
  await save(ada)
  await expect(ada.getByRole('alertdialog')).toContainText('Content')
  await press(ada, 'Keep theirs')
  await closed(ada)
  // The content is settled as a whole: "One and two" stays and "and three" is dropped, while the
  // excerpt, changed on one side, is still saved. A partial match leaves room for whatever else
  // the editor stores with its blocks.
  expect(await stored()).toMatchObject({ excerpt: 'Short', content: paragraphs('One and two') })
})

test('a role keeps the module that somebody else has granted, though the page has shown it since', async ({
  page: ada,
  context,
}) => {
  const store = await openStore()
  await store.client
    .from('roles')
    .insert({ store_id: store.id, name: 'helper', label: 'Helper', permissions: [] })
    .throwOnError()
  await signIn(ada, store, '/users?tab=roles')
  const bob = await context.newPage()
  await bob.goto(ada.url())
  // The text filter matches substrings, so the role is still found once its label has become
  // "Helpers".
  const role = (page: Page) => page.getByRole('listitem').filter({ hasText: 'Helper' })
  // Each page ticks a different module while the role has no permissions yet, and nothing is saved
  // until both have done so.
  for (const [page, module] of [
    [ada, 'Reports'],
    [bob, 'Accounting'],
  ] as const) {
    await role(page).getByRole('button', { name: 'Show permissions' }).click()
    await page.getByRole('checkbox', { name: `${module} module access` }).click()
  }
  const save = async (page: Page) => {
    await press(page, 'Save Settings')
    await press(page, 'Confirm')
    await closed(page)
  }
  await save(bob)

  // Renaming it loads the roles again.
  await role(ada).getByRole('button', { name: 'Edit role name and description' }).click()
  await ada.getByLabel('Role Label').fill('Helpers')
  await press(ada, 'Save')
  await expect(role(ada)).toContainText('Helpers')
  await save(ada)
  const stored = await store.client.from('roles').select('permissions').match({ name: 'helper' }).single()
  // The comparison depends on order, so the permissions have to be stored in this sequence.
  expect(stored.data?.permissions).toEqual(['view_accounting', 'view_reports'])
})

test("an invoice's account number and the week's hours keep what somebody else has just corrected", async ({
  page: ada,
  context,
}) => {
  const store = await openStore()
  await store.client
    .from('invoice_payment_settings')
    .insert({
      store_id: store.id,
      method_name: 'Bank',
      method_type: 'bank_transfer',
      instructions: '',
      display_order: 1,
      qr_code_data: '',
      account_details: { bank_name: 'Kiln Bank', account_number: '1', account_name: 'Shop' },
    })
    .throwOnError()
  await signIn(ada, store, '/collections')
  const bob = await context.newPage()
  await bob.goto(ada.url())
  for (const page of [ada, bob]) {
    await page.getByRole('tab', { name: 'Invoice settings' }).click()
    await page.getByText('Payment Instructions', { exact: true }).first().click()
    await page.getByRole('button', { name: /Edit/ }).click()
  }
  // The first page corrects the number from 1 to 2; the second then adds a SWIFT code from a form
  // that still shows 1.
  for (const [page, label, text] of [
    [bob, 'Account Number', '2'],
    [ada, /SWIFT/, 'KILNKENA'],
  ] as const) {
    await page.getByLabel(label).fill(text)
    await press(page, 'Update Method')
    await closed(page)
  }
  const { data: method } = await store.client
    .from('invoice_payment_settings')
    .select()
    .single()
    .throwOnError()
  expect(method.account_details).toMatchObject({ account_number: '2', swift_code: 'KILNKENA' })
  // The instructions text repeats the account details, so it must be composed from the merged
  // values and not from the stale form, which would give "Account Number: 1".
  expect(method.instructions).toContain('Account Number: 2')

  // Both pages have to show the hours before the first save, so that the second one saves from an
  // outdated week.
  for (const page of [ada, bob]) {
    await page.goto('/ecommerce?tab=settings')
    await page.getByRole('tab', { name: 'Store Settings' }).click()
    await page.getByRole('switch', { name: 'Monday Is Open' }).waitFor()
  }
  for (const [page, day] of [
    [bob, 'Monday'],
    [ada, 'Tuesday'],
  ] as const) {
    await page.getByRole('switch', { name: `${day} Is Open` }).click()
    await press(page, 'Save Hours')
    await expect(page.getByText('Operating hours saved successfully').first()).toBeVisible()
  }
  // The page that changed Tuesday must show Monday as open too, so its save has kept the other day
  // and brought it into view.
  await expect(ada.getByRole('switch', { name: 'Monday Is Open' })).toBeChecked()
})
