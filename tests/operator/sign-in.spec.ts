/*
 * Tests the way into the operators' console and its limits. The first test fills in the real form,
 * with a password and a mailed code, while the other two use signInOperator to start signed in.
 * These then check that a failing server isn't mistaken for a refusal, and that a narrow role
 * reaches only its own pages.
 */
import { expect, expectAccessible, test } from '../support/fixtures.ts'
import { createOperator, mailedCode, signInOperator } from '../support/operator.ts'

test('an operator gives password and code, returns to the page asked for, and signs out', async ({
  page,
}) => {
  const { email, password } = await createOperator()
  await page.goto('/super/audit')
  // A leading space and capitals must not keep an operator out.
  await page.getByLabel('Email').fill(` ${email.toUpperCase()}`)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign in' }).click()

  const field = page.getByLabel('6-digit verification code')
  await expect(field).toBeFocused()
  await expectAccessible(page)
  const code = await mailedCode(email, 'sign-in code')
  // Guarantees a wrong code even in the rare case that the mailed one is 000000.
  await field.fill(code === '000000' ? '000001' : '000000')
  await field.press('Enter')
  await expect(page.locator('form').getByRole('alert')).toBeVisible()
  // The code is typed with a gap, as "123 456" for 123456, and has to be accepted after the failed
  // try.
  await field.fill(`${code.slice(0, 3)} ${code.slice(3)}`)
  await field.press('Enter')
  await expect(page).toHaveTitle('Audit Log · Super Admin')

  await page.getByRole('button', { name: /^Account of/ }).click()
  await page.getByRole('menuitem', { name: 'Sign out' }).click()
  await expect(page.getByRole('heading', { name: 'Restricted sign in' })).toBeVisible()
  await expect(page).toHaveURL('/super/login')
})

test('a server that is out of order takes no operator for a stranger', async ({ page }) => {
  await signInOperator(page, '/super/audit', ['all'])
  const api = /\/(rest|functions)\/v1\//
  // Data and function calls fail from here on, but page files still load, so the console itself
  // can show the message.
  await page.route(api, (route) => route.fulfill({ status: 500, json: { message: 'Down' } }))
  await page.reload()
  await page.getByText("Could not open the operators' console").waitFor()
  await page.unroute(api)
  await page.getByRole('button', { name: 'Try again' }).click()
  await expect(page).toHaveTitle('Audit Log · Super Admin')
})

test('an analyst opens only what the role covers', async ({ page }) => {
  await signInOperator(page, '/super/admins', ['observability'])
  // The page asked for is outside the role, so the operator lands on the dashboard.
  await expect(page).toHaveURL('/super')
  const menu = page.getByRole('navigation', { name: 'Main' })
  await expect(menu.getByRole('link')).toHaveText(['Dashboard', 'Audit Log'])
  await page.goto('/super/nowhere')
  await expect(page.getByRole('heading', { name: 'Page Not Found' })).toBeVisible()
  await page.getByRole('button', { name: 'Go to Dashboard' }).click()
  await expect(page).toHaveURL('/super')
  await expect(menu.getByRole('link')).toHaveText(['Dashboard', 'Audit Log'])
})
