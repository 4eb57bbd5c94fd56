/*
 * Covers what an operator does for single merchants and visitors: suspending a store, answering a
 * contact message, and reading what a store is owed. Each test acts on the page and then looks for
 * the effect elsewhere, in the mailbox, in the audit table or in what a visitor can read. Random
 * addresses and store ids keep the records of one test apart from those of another.
 */
import { connect, expect, expectAccessible, keys, mailTo, openStore, test } from '../support/fixtures.ts'
import { chooseOwedStore, signInOperator } from '../support/operator.ts'

test('an operator suspends a store: its owner is mailed, the audit has it and visitors no longer see it', async ({
  page,
}) => {
  const store = await openStore('Suspect Goods')
  await signInOperator(page, '/super/merchants')
  await page.getByPlaceholder('Search by name, code, or email').fill(store.email)
  await expect(page.getByText('Showing 1–1 of 1 merchants')).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('link', { name: 'Suspect Goods' }).click()

  await page.getByRole('button', { name: 'Suspend' }).click()
  const dialog = page.getByRole('dialog', { name: 'Suspend merchant' })
  await dialog.getByLabel('Reason').fill('Counterfeit watches')
  // Looked up inside the dialog, because the page behind it has a "Suspend" button as well.
  await dialog.getByRole('button', { name: 'Suspend' }).click()
  await expect(page.getByRole('button', { name: 'Reactivate' })).toBeVisible()
  await page.getByRole('link', { name: 'Back to merchants' }).click()
  // Going back must bring the list with its search still applied, hence one merchant again.
  await expect(page.getByText('Showing 1–1 of 1 merchants')).toBeVisible()

  // The mail may arrive after the page has changed, so the mailbox is asked repeatedly until the
  // reason turns up.
  await expect.poll(async () => (await mailTo(store.email)).text).toContain('Counterfeit watches')
  const audit = await connect(keys().service)
    .from('super_admin_audit')
    .select('action')
    .eq('target_id', store.id)
  // Comparing the whole list also rules out a second entry for the same suspension.
  expect(audit.data).toEqual([{ action: 'SUSPEND_STORE' }])
  const seen = await connect().from('stores').select('store_name').eq('id', store.id)
  // Without the service key the row itself still comes back, but its name is withheld as null.
  expect(seen.data).toEqual([{ store_name: null }])
})

test("an operator files and answers a visitor's message", async ({ page }) => {
  const email = `visitor-${crypto.randomUUID()}@e2e.test`
  await connect()
    .rpc('submit_contact_message', {
      p_name: 'Vi',
      p_email: email,
      p_subject: 'Opening soon',
      p_message: 'Can you help?',
    })
    .throwOnError()
  await signInOperator(page, '/super/contact', ['broadcasts'])
  await page.getByRole('button', { name: email }).click()
  const dialog = page.getByRole('dialog', { name: 'Opening soon' })
  await dialog.getByLabel('Message').fill('Gladly.')
  await dialog.getByRole('button', { name: 'Important' }).click()
  await expect(page.getByText('Marked important.').first()).toBeVisible()
  await dialog.getByRole('button', { name: 'Send reply' }).click()
  await expect(dialog.getByText('Already sent')).toBeVisible()
  // The emptied field shows that the reply is no longer a draft that could be sent twice by
  // mistake.
  await expect(dialog.getByLabel('Message')).toHaveValue('')
  expect(await mailTo(email)).toMatchObject({ subject: 'Re: Opening soon' })
})

test('where no payouts are worked out, the operator sees to the cent what to pass on to a store', async ({
  page,
}) => {
  const store = await chooseOwedStore(page)
  await expect(page.getByText(/they have paid \D*777\.77 in all, after refunds/)).toBeVisible()
  await expect(page.getByRole('cell', { name: `OWED-${store.id.slice(0, 8)}` })).toBeVisible()
})
