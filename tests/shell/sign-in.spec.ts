/*
 * Goes through the sign-in page with the keyboard, from an empty form over a wrong password to the
 * page first asked for, and then checks addresses that lead nowhere. Both tests follow the
 * `redirect` parameter, which carries the wanted page through the sign-in.
 */
import { expect, expectAccessible, openStore, submitSignIn, test } from '../support/fixtures.ts'

test('signing in leads to the page that was asked for, and never off this host', async ({ page }) => {
  const { email, password } = await openStore()
  await page.goto('/inventory?tab=low')
  await expect(page).toHaveURL(/\/login\?redirect=/)
  await expect(page).toHaveTitle('Sign in · Merovant')
  await expectAccessible(page)

  await page.getByLabel('Email').press('Enter')
  await expect(page.getByLabel('Email')).toHaveAccessibleDescription('Email is required')
  await expect(page.getByLabel('Email')).toBeFocused()
  await page.keyboard.type(email)
  await page.keyboard.press('Tab')
  await page.keyboard.type('not the password')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('main').getByRole('alert')).toHaveText('Invalid email or password')

  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/inventory\?tab=low$/)

  // URL parsers drop tab characters, so this path would be read as "//evil.example", which names
  // another host. The sign-in has to fall back to the dashboard.
  await page.goto(`/login?redirect=${encodeURIComponent('/\t/evil.example')}`)
  await submitSignIn(page, { email, password })
  await expect(page).toHaveURL(/\/dashboard$/)
})

test('an address without a page says so and leads on', async ({ page }) => {
  await page.goto('/login')
  await page.goto('/inventory/no/such/page')
  await expect(page.getByRole('heading', { name: 'Page Not Found' })).toBeVisible()
  await expectAccessible(page)
  await page.getByRole('button', { name: 'Go Back' }).click()
  await expect(page).toHaveURL(/\/login$/)
  await page.goForward()
  await page.getByRole('button', { name: 'Go to Dashboard' }).click()
  // Nobody is signed in, so the dashboard button ends at the sign-in page with the dashboard as
  // its target.
  await expect(page).toHaveURL(/\/login\?redirect=%2Fdashboard$/)
})
