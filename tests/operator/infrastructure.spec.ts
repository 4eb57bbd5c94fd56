/*
 * Drives the operators' infrastructure and error pages: a status check, an incident from posting
 * to deletion, the write throttle, and a reported error that is resolved and reopened. The
 * throttle test runs in one chain, where the mode saved last is the one that a refused code must
 * leave in place. Its steps therefore can't be reordered freely.
 */
import type { Page } from '@playwright/test'
import { connect, expect, expectAccessible, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'

/**
 * An exact name keeps a button such as "Save" from also matching "Save limit", which Playwright
 * would refuse as ambiguous.
 */
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click()

test('an operator runs a check, and posts, resolves and deletes an incident', async ({ page }) => {
  await signInOperator(page, '/super/infra', ['observability'])
  await press(page, 'Check Now')
  await expect(page.getByText('Recorded: ok')).toBeVisible()
  await expect(page.getByText('All systems operational')).toBeVisible()

  await press(page, 'Post incident')
  await page.getByLabel('Title').fill('Slow checkouts')
  await press(page, 'Orders')
  await expectAccessible(page)
  await press(page, 'Save')
  await expect(page.getByText('No subscribers were emailed.').first()).toBeVisible()
  const incident = page.getByRole('listitem').filter({ hasText: 'Slow checkouts' })
  await expect(incident).toContainText('· orders')
  await press(page, 'Resolve')
  await expect(incident).toContainText('· resolved')
  await incident.getByRole('button', { name: 'Delete' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click()
  await expect(incident).toBeHidden()
})

test('a refused limit or code changes nothing and keeps what was typed', async ({ page }) => {
  await signInOperator(page, '/super/infra', ['observability'])
  const limit = page.getByLabel('Writes per minute, per store')
  await limit.fill('0')
  await press(page, 'Save limit')
  await expect(page.getByText('Write limit must be between 1 and 100,000.').first()).toBeVisible()
  await limit.fill('5000')
  await press(page, 'Save limit')
  await expect(page.getByText('Throttle settings saved.').first()).toBeVisible()

  // Another operator may have changed the limit since.
  const mode = page.getByLabel('Mode', { exact: true })
  // The order matters: "log" comes last and is the mode expected after the refused code at the
  // end.
  for (const chosen of ['off', 'log']) {
    // The wait is set up before the choice, as the request could otherwise be gone before anyone
    // listens. It is awaited only afterwards.
    const saving = page.waitForRequest(/platform_set_throttle_config/)
    await mode.selectOption(chosen)
    // A change of mode sends null for the limit instead of the 5000 on the screen, so it can't
    // write back a number that is out of date.
    expect((await saving).postDataJSON()).toMatchObject({ p_mode: chosen, p_write_limit: null })
    await expect(mode).toHaveValue(chosen)
  }

  await mode.selectOption('enforce')
  await press(page, 'Send code')
  const code = page.getByLabel('Enter the code sent to your email')
  await code.fill('0000')
  await press(page, 'Enable enforcement')
  await expect(page.getByText('That code is wrong, expired, or already used.').first()).toBeVisible()
  await expect(code).toHaveValue('0000')
  // Choosing "enforce" saved nothing by itself, so after the refusal the field is back at "log".
  await expect(mode).toHaveValue('log')
})

test('a reported error is inspected, resolved and reopened', async ({ page }) => {
  const report = { p_source: 'edge:labels', p_message: 'The label printer jammed', p_detail: { tray: 2 } }
  await connect().rpc('log_system_error', report).throwOnError()
  await signInOperator(page, '/super/error-logs', ['observability'])
  await page.getByLabel('Search errors').fill('printer jammed')
  await page.getByRole('cell', { name: report.p_message }).click()
  await expect(page.getByText('"tray": 2')).toBeVisible()
  await press(page, 'Mark resolved')
  await expect(page.getByText(report.p_message)).toHaveCount(0)
  await page.getByLabel('Show resolved').check()
  await press(page, 'Reopen')
  // The ticked box lists resolved errors only, so reopening this one empties the list.
  await expect(page.getByText('No resolved errors')).toBeVisible()
})
