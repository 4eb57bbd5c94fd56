/*
 * Follows a visitor who asks for an inner page, is sent to sign in, makes mistakes and then
 * arrives at the page asked for, and checks that a redirect target on another host ends at the
 * dashboard instead.
 */
import { expect, expectAccessible, openStore, test } from './journey.ts'

test('signing in leads to the page that was asked for, and never off this host', async ({ page }) => {
  const { email, password } = await openStore()
  await page.goto('/inventory?tab=low')
  await expect(page).toHaveURL(/\/login\?redirect=/)
  await expect(page).toHaveTitle('Sign in · Merovant')
  await expectAccessible(page)

  // Submits the empty form. The message must be tied to the field and the focus must rest there,
  // because the typing below goes to whatever has the focus.
  await page.getByLabel('Email').press('Enter')
  await expect(page.getByLabel('Email')).toHaveAccessibleDescription('Email is required')
  await expect(page.getByLabel('Email')).toBeFocused()
  await page.keyboard.type(email)
  await page.keyboard.press('Tab')
  await page.keyboard.type('not the password')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('main').getByRole('alert')).toHaveText('Invalid email or password')

  // The email is not entered again, so the form has to keep it after a refused attempt.
  await page.getByLabel('Password', { exact: true }).fill(password)
  await page.keyboard.press('Enter')
  await expect(page).toHaveURL(/\/inventory\?tab=low$/)

  // Browsers read all of these as another host: two slashes start a host name, a backslash counts
  // as a slash, and a tab is dropped, which turns the third into two slashes. Checking for a
  // leading slash alone would accept the first three.
  for (const elsewhere of ['//evil.example', '/\\evil.example', '/\t/evil.example', 'https://evil.example']) {
    await page.goto(`/login?redirect=${encodeURIComponent(elsewhere)}`)
    await page.getByLabel('Email').fill(email)
    await page.getByLabel('Password', { exact: true }).fill(password)
    await page.getByRole('button', { name: 'Sign in' }).click()
    // The address is passed as the message, so a failure shows which one it was.
    await expect(page, elsewhere).toHaveURL(/\/dashboard$/)
  }
})
