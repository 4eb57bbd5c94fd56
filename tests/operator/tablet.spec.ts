/*
 * Checks at a tablet's width that two wide operator tables fit without sideways scrolling. Each
 * test adds a record, waits until the table has rows and then compares the scroll width of the
 * element around it with its visible width. The comparison is polled, since the layout can still
 * shift while data loads.
 */
import type { Locator } from '@playwright/test'
import { connect, expect, keys, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'

test.use({ deploymentMode: 'marketplace', viewport: { width: 768, height: 1024 } })

/** Nothing of the table has to be scrolled into view sideways. */
const expectToFit = (table: Locator) =>
  expect
    .poll(() => table.locator('..').evaluate((box) => box.scrollWidth - box.clientWidth))
    .toBeLessThanOrEqual(0)

test('a tablet shows whether a promotion runs beside the buttons for it', async ({ page }) => {
  await connect(keys().service)
    .from('marketplace_promotions')
    .insert({ name: 'Twin Days', promo_type: 'bogo', funding_model: 'opt_in' })
    .throwOnError()
  await signInOperator(page, '/super/marketplace-merchandising')
  await page.getByRole('tab', { name: 'Marketplace Promotions' }).click()
  const table = page.getByRole('table', { name: 'Marketplace promotions' })
  // Waiting for a known row comes first, because a table without rows could fit and prove nothing.
  await expect(table.getByText('Market Week')).toBeVisible()
  await expectToFit(table)
  const twinDays = table.getByRole('row', { name: 'Twin Days' })
  await expect(twinDays.getByRole('cell', { name: 'Buy one get one (BOGO)', exact: true })).toBeVisible()
})

test('a tablet shows who did what to whom, also with long names', async ({ page }) => {
  const { id } = await signInOperator(page, '/super/audit')
  // The long address, action code and IPv6 address are there to stretch their columns.
  await connect(keys().service)
    .from('super_admin_audit')
    .insert({
      actor_user_id: id,
      actor_email_at_time: 'bartholomew.featherstonehaugh@long-addresses.example',
      action: 'CREATE_MARKETPLACE_COLLECTION_ITEM',
      target_table: 'marketplace_collection_items',
      target_id: id,
      ip_address: '2001:db8:1234:5678:9abc:def0:1234:5678',
    })
    .throwOnError()
  // The entry was written after the page had opened, so it has to be loaded again.
  await page.reload()
  const table = page.getByRole('table', { name: 'Audit entries' })
  await expect(table.getByText('bartholomew').first()).toBeVisible()
  await expectToFit(table)
})
