/*
 * Takes gift cards through their life in the browser: issuing, mailing, editing, printing,
 * deleting and restoring. Products, a sale and some cards are made through the store's client
 * instead, so the page can be left with an outdated list on purpose. What was stored is then read
 * from the row or straight from the database.
 */
import { expect, expectAccessible, mailTo, signIn, test } from '../support/fixtures.ts'
import { loseNextResponse } from '../support/lost-response.ts'
import { openTill, sellForCash, shelve } from '../support/shop.ts'

test('a card is issued, mailed and partly spent, and an edit from an older list leaves it spent', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Filters', price: 200 }])
  // Derived from the store's own address, so that the mail looked up later is one sent to this
  // store's customer.
  const email = store.email.replace('owner', 'nia')
  await store.client
    .from('customers')
    .insert({ store_id: store.id, name: 'Nia Otieno', email })
    .throwOnError()
  await signIn(page, store, '/gift-cards')
  const dialog = page.getByRole('dialog')
  const row = page.getByRole('row', { name: /NIA-500/ })

  await page.getByRole('button', { name: 'Issue Gift Card' }).click()
  await dialog.getByLabel('Gift Card Code').fill('NIA-500')
  await dialog.getByPlaceholder('Enter card value').fill('500')
  await dialog.getByLabel('Expiry Date').fill('2090-01-01')
  await dialog.getByRole('button', { name: 'Issue Gift Card' }).click()
  await expect(dialog).toContainText('Recipient name is required')
  await dialog.getByLabel('Issued To').click()
  await page.getByRole('option', { name: /Nia Otieno/ }).click()
  // The form is sent twice, the first time without an answer. Should the first attempt have gone
  // through, the second must not make another card: `single` below throws unless exactly one
  // exists, and the row locator would find two.
  await loseNextResponse(page, '**/rpc/issue_gift_card')
  await dialog.getByRole('button', { name: 'Issue Gift Card' }).click()
  await expect(page.getByText('No answer from the server')).toBeVisible()
  await dialog.getByRole('button', { name: 'Issue Gift Card' }).click()

  await row.getByRole('button', { name: 'Email Gift Card' }).click()
  await dialog.getByRole('button', { name: 'Send Email' }).click()
  const mail = await mailTo(email, 'Gift Card')
  expect(mail.subject).toBe("🎁 You've Received a Gift Card from Corner Shop!")
  expect(mail.attachments.map(({ filename }) => filename)).toEqual([
    'gift-card-NIA-500.png',
    'gift-card-NIA-500.pdf',
  ])
  // The mail is captured and checked above although the dialog reports that no mail server is set
  // up; both have to hold.
  await expect(dialog.getByRole('status')).toContainText('No mail server is set up')
  // More than one element can match "Close" here, and a click needs a single one.
  await dialog.getByRole('button', { name: 'Close' }).last().click()

  const { data: card } = await store.client
    .from('gift_cards')
    .select('id, customer_id')
    .single()
    .throwOnError()
  // The card pays the whole 200, so the total left is 0 and the balance falls from 500 to 300. The
  // page is not told, which is why the edit form still says 500.
  await sellForCash(store, goods('Filters'), 200, {
    total: 0,
    gift_card_id: card.id,
    customer_id: card.customer_id ?? '',
  })
  await row.getByRole('button', { name: 'Edit Gift Card' }).click()
  await expect(dialog).toContainText('Current: Balance = 500 | Value = 500')
  await dialog.getByLabel('Expiry Date').fill('2091-02-03')
  // Only the expiry date was changed. If the save also wrote the balance of 500 that the form
  // knows, the row would show that instead of 300.00.
  await dialog.getByRole('button', { name: 'Update Gift Card' }).click()
  await expect(row).toContainText('Feb 3, 2091')
  await expect(row).toContainText('KSh 300.00')
  await expectAccessible(page)

  await row.getByRole('button', { name: 'Print Gift Card' }).click()
  // Listening starts before the click and is awaited after it; otherwise the download could begin
  // unnoticed.
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Download as PDF' }).click()
  expect((await download).suggestedFilename()).toBe('gift-card-NIA-500.pdf')
})

test('a taken code keeps the form with its restrictions, and a deleted card is restored', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Filters', price: 200 }])
  for (const code of ['TAKEN', 'MINE']) {
    const p_card = { code, value: 50, issued_to: 'Nia', expiry_date: '2090-01-01' }
    await store.client.rpc('issue_gift_card', { p_store_id: store.id, p_card }).throwOnError()
  }
  await signIn(page, store, '/gift-cards')
  const row = page.getByRole('row', { name: /MINE/ })
  // Found by its name, because choosing products opens a further selection on top of this form.
  const form = page.getByRole('dialog', { name: 'Edit Gift Card' })

  await row.getByRole('button', { name: 'Edit Gift Card' }).click()
  await form.getByRole('button', { name: 'Add products' }).click()
  await page.getByRole('checkbox', { name: 'Filters' }).check()
  await page.getByRole('button', { name: 'Add Selected Products' }).click()
  await form.getByPlaceholder('09:00').fill('9:00')
  await form.getByLabel('Allowed until').fill('17:00')
  await form.getByRole('checkbox', { name: 'Sat' }).check()
  // The refused save must leave the products, hours and days in the form. They are not entered
  // again, so the second save can store them only if they were kept.
  await form.getByLabel('Gift Card Code').fill('TAKEN')
  await form.getByRole('button', { name: 'Update Gift Card' }).click()
  await expect(form).toContainText('Another gift card already has this code')
  await form.getByLabel('Gift Card Code').fill('MINE')
  await form.getByRole('button', { name: 'Update Gift Card' }).click()

  await row.getByRole('button', { name: 'Delete Gift Card' }).click()
  await expect(page.getByRole('alertdialog')).toContainText('50.00 on it can no longer be spent')
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  // Two cards were issued and MINE is deleted, so the one left in the active list is TAKEN.
  await expect(page.getByText('Showing 1-1 of 1 gift cards')).toBeVisible()
  await page.getByLabel('Show active or deleted records').selectOption('deleted')
  await row.getByRole('button', { name: 'Restore' }).click()
  await expect(page.getByText('Nothing deleted')).toBeVisible()
  const { data } = await store.client
    .from('gift_cards')
    .select('issued_to, usage_restrictions')
    .eq('code', 'MINE')
    .single()
  // Hours are stored as typed, "9:00" without a leading zero, while the "Sat" box becomes
  // "saturday". Without `throwOnError` a failed query gives null data, which fails here too.
  expect(data).toEqual({
    issued_to: 'Nia',
    usage_restrictions: {
      excluded_products: [goods('Filters').product],
      time_restrictions: { allowed_hours: { start: '9:00', end: '17:00' }, allowed_days: ['saturday'] },
    },
  })
})
