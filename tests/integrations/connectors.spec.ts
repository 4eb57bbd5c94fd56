/*
 * Checks three connector tabs of the integrations page in one visit: API keys, message templates
 * and tax. Each part starts from what a new store has, so no data is prepared.
 */
import { expect, expectAccessible, openStore, signIn, test } from '../support/fixtures.ts'

test('a key is shown once, and a template is customised and reset', async ({ page }) => {
  await signIn(page, await openStore(), '/integrations?section=api-keys')
  await page.getByRole('button', { name: 'Generate Key Pair (Manual)' }).click()
  await expect(page.getByText(/_sk_live_[0-9a-f]{48}/)).toBeVisible()
  await expectAccessible(page)
  // The secret exists on screen only until the reload. Afterwards the notice has to appear twice,
  // and the key cannot be read again.
  await page.reload()
  await expect(page.getByText('Key hidden — shown once at generation')).toHaveCount(2)

  await page.getByRole('tab', { name: 'Email & SMS' }).click()
  await page.getByRole('button', { name: 'Order shipped' }).click()
  const email = page.getByRole('form', { name: 'Email' })
  await email.getByLabel('Email subject').fill('Off it goes')
  await email.getByRole('button', { name: 'Save' }).click()
  await expect(page.getByText('Customized')).toBeVisible()
  await email.getByRole('button', { name: 'Reset to default' }).click()
  // The default comes back with its `{{order_number}}` placeholder unfilled, as this is the
  // template and not a sent mail.
  await expect(email.getByLabel('Email subject')).toHaveValue('Your order {{order_number}} has been shipped')

  await page.getByRole('tab', { name: 'Tax' }).click()
  await page.getByRole('switch').click()
  await page.getByRole('button', { name: 'Connect Avalara' }).click()
  await expect(page.getByText('Company Code is required.')).toBeVisible()
})
