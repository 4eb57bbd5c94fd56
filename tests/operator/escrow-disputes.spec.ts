/*
 * Checks two operator pages against records written straight to the database with the service key.
 * One test seeds a disputed escrow and reads which remedies its dialog offers; the other types
 * notes on a supplier and tries to leave them with Escape. Random ids in the names keep each test
 * to its own row.
 */
import { connect, expect, keys, openStore, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'

test('outside a marketplace too, operators refund or release an escrow under dispute, and nothing else', async ({
  page,
}) => {
  const { id: buyer_store_id } = await openStore('Held')
  const service = connect(keys().service)
  const [sourcing_escrow_id, reason] = [crypto.randomUUID(), `late_${buyer_store_id.slice(0, 8)}`]
  const amounts = { quantity: 1, currency: 'USD', gross_amount: 90, net_amount: 85 }
  await service
    .from('sourcing_escrows')
    .insert({ id: sourcing_escrow_id, buyer_store_id, status: 'disputed', ...amounts })
    .throwOnError()
  await service.from('marketplace_disputes').insert({ sourcing_escrow_id, reason }).throwOnError()
  await signInOperator(page, '/super/disputes', ['money_movement'])
  await page.getByRole('row', { name: reason.replace('_', ' ') }).click()
  // The pattern is wider than the two expected remedies, so that a credit or penalty button would
  // be caught too. The list below fixes both number and order.
  const remedies = page.getByRole('dialog').getByRole('button', { name: /refund|credit|penalty|release/i })
  await expect(remedies).toHaveText(['Refund buyer', 'Release to seller'])
})

test('Escape asks before it drops the notes on a sourcing supplier', async ({ page }) => {
  const display_name = `Looms ${crypto.randomUUID().slice(0, 8)}`
  await connect(keys().service).from('sourcing_suppliers').insert({ display_name }).throwOnError()
  await signInOperator(page, '/super/sourcing-suppliers', ['merchant_admin'])
  await page.getByRole('row', { name: display_name }).getByRole('button', { name: 'Review supplier' }).click()
  await page.getByLabel('Review notes').fill('Papers checked by phone')
  await page.keyboard.press('Escape')
  // Cancelling the question must lead back to the notes with their text intact.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByLabel('Review notes')).toHaveValue('Papers checked by phone')
})
