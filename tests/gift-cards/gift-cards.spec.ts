import { expect, expectAccessible, mailTo, signIn, test } from '../support/fixtures.ts'
import { openTill, sellForCash, shelve } from '../support/shop.ts'

test('a card is issued, mailed and partly spent, and an edit from an older list leaves it spent', async ({
  page,
}) => {
  const store = await openTill()
  const goods = await shelve(store, [{ name: 'Filters', price: 200 }])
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
  await dialog.getByRole('button', { name: 'Issue Gift Card' }).click()

  await row.getByRole('button', { name: 'Email Gift Card' }).click()
  await dialog.getByRole('button', { name: 'Send Email' }).click()
  const mail = await mailTo(email)
  expect(mail.subject).toBe("🎁 You've Received a Gift Card from Corner Shop!")
  expect(mail.attachments.map(({ filename }) => filename)).toEqual([
    'gift-card-NIA-500.png',
    'gift-card-NIA-500.pdf',
  ])
  await expect(dialog).toBeHidden()

  const { data: card } = await store.client
    .from('gift_cards')
    .select('id, customer_id')
    .single()
    .throwOnError()
  await sellForCash(store, goods('Filters'), 200, {
    total: 0,
    gift_card_id: card.id,
    customer_id: card.customer_id ?? '',
  })
  await row.getByRole('button', { name: 'Edit Gift Card' }).click()
  await expect(dialog).toContainText('Current: Balance = 500 | Value = 500')
  await dialog.getByLabel('Expiry Date').fill('2091-02-03')
  await dialog.getByRole('button', { name: 'Update Gift Card' }).click()
  await expect(row).toContainText('Feb 3, 2091')
  await expect(row).toContainText('KSh 300.00')
  await expectAccessible(page)

  await row.getByRole('button', { name: 'Print Gift Card' }).click()
  const download = page.waitForEvent('download')
  await dialog.getByRole('button', { name: 'Download as PDF' }).click()
  expect((await download).suggestedFilename()).toBe('gift-card-NIA-500.pdf')
})
