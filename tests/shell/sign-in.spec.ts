import { expect, expectAccessible, openStore, test } from '../support/fixtures.ts'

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

  await page.goto(`/login?redirect=${encodeURIComponent('/\t/evil.example')}`)
  await page.getByLabel('Email').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.getByRole('button', { name: 'Sign in' }).click()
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
  await expect(page).toHaveURL(/\/login\?redirect=%2Fdashboard$/)
})
