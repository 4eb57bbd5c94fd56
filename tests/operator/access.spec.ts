/*
 * Takes an owner through narrowing and then revoking a colleague's access in the browser, and
 * looks for the trace in the audit log. The steps build on one another: the colleague made by
 * createOperator is the one whose row is changed, removed and finally searched for by id. Locators
 * are looked up afresh at each use, so the same row can be checked after every change.
 */
import { expect, expectAccessible, test } from '../support/fixtures.ts'
import { createOperator, signInOperator } from '../support/operator.ts'

test('an owner narrows and revokes an operator, and the audit log shows it', async ({ page }) => {
  const colleague = await createOperator()
  const { email } = await signInOperator(page, '/super/admins')
  const row = page.getByRole('row').filter({ hasText: colleague.email })
  await expect(page.getByRole('row').filter({ hasText: email }).getByRole('button')).toHaveCount(1)
  await expectAccessible(page)

  await page.getByRole('button', { name: 'Grant super admin' }).click()
  await page.getByLabel('Email').fill(colleague.email)
  await page.getByRole('button', { name: 'Grant', exact: true }).click()
  await expect(page.getByText('Already a super admin')).toBeVisible()
  await page.getByRole('button', { name: 'Cancel' }).click()

  await row.getByRole('button', { name: 'Change what this operator may do' }).click()
  await page.getByRole('radio', { name: /^Analyst/ }).check()
  await expect(page.getByText('Analyst preset')).toBeVisible()
  await page.getByRole('checkbox', { name: /^Monitoring/ }).uncheck()
  // With Monitoring unticked there is nothing to save; ticking Quarro must enable the button
  // again, since the click below waits for that.
  await expect(page.getByRole('button', { name: 'Save role' })).toBeDisabled()
  await page.getByRole('checkbox', { name: /^Quarro/ }).check()
  await page.getByRole('button', { name: 'Save role' }).click()
  // The row's text is joined without a space between neighbouring elements.
  await expect(row).toContainText('AnalystQuarro')

  await row.getByRole('button', { name: 'Revoke super admin' }).click()
  await page.getByRole('button', { name: 'Revoke', exact: true }).click()
  await expect(page.getByRole('alertdialog')).toBeHidden()
  await expect(row).toBeHidden()

  await page.getByRole('link', { name: 'Audit Log' }).click()
  await page.getByPlaceholder('Filter by action code').fill('REVOKE_SUPER_ADMIN')
  // A list of one pattern also demands exactly one matching row.
  await expect(page.getByRole('row').filter({ hasText: email })).toHaveText([
    new RegExp(`users:${colleague.id.slice(0, 8)}`),
  ])
  await expectAccessible(page)
})
