import { expect, test } from '../support/fixtures.ts'
import { signInOperator } from '../support/operator.ts'
import { standInForQuarro } from '../support/quarro.ts'

test("the generator's pages name the missing setting, show its figures and unlock a user", async ({
  page,
}) => {
  await signInOperator(page, '/super/quarro', ['quarro_admin'])
  await expect(page.getByRole('alert').filter({ hasText: 'Quarro is not reachable' })).toContainText(
    'QUARRO_URL',
  )

  const answers = await standInForQuarro(page)
  for (const [path, text] of [
    ['', '1,200'],
    ['/workspaces', 'Unknown'],
    ['/automations', 'Awaiting Review'],
    ['/storefront-health', 'At least one fault is affecting more than one storefront.'],
    ['/agencies', '1 custom domain is not serving yet.'],
    ['/users', 'Showing 2 of 2'],
  ] as const) {
    await page.goto(`/super/quarro${path}`)
    await expect(page.getByText(text)).toBeVisible()
  }

  await page.getByRole('button', { name: 'Clear the failed-login lockout' }).click()
  await page.getByLabel('Why are you unlocking it?').fill('Phoned')
  await page.getByRole('button', { name: 'Unlock account' }).click()
  await expect(page.getByText('ada@example.test can sign in again.').first()).toBeVisible()

  answers.quarro_users = { ...answers.quarro_users, available: false }
  await page.reload()
  await expect(page.getByText('Not available on this Quarro')).toBeVisible()
})
