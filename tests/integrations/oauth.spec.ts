/*
 * Takes the accounting and marketing integrations through a whole connection, from the switch to
 * the disconnect. Local servers stand in for the providers' hosts, and the consent page is
 * replaced by a redirect that carries a code straight back to the app. That redirect has to be in
 * place before a switch is pressed, since pressing it begins the sign-in. The last test begins no
 * sign-in and looks at what the page does with addresses it didn't ask for.
 */
import { createHash } from 'node:crypto'
import type { Page } from '@playwright/test'
import { KLAVIYO_HOSTS, KLAVIYO_KEY, openKlaviyo } from '../../backend/testing/klaviyo.ts'
import { openQuickBooks, QUICKBOOKS_HOSTS, REALM_ID } from '../../backend/testing/quickbooks.ts'
import { expect, openStore, signIn, test } from '../support/fixtures.ts'

/** Approves on the provider's consent page. Returns that page's parameters, filled in once it is visited. */
async function approveConsent(page: Page, extra: Record<string, string> = {}) {
  // Handed out empty and filled by the route below, so callers must read it after the consent page
  // was visited.
  const asked: Record<string, string> = {}
  await page.route(/response_type=code/, (route) => {
    Object.assign(asked, Object.fromEntries(new URL(route.request().url()).searchParams))
    // The state goes back as it came, which lets the app recognise its own request. The extra
    // parameters come last and would replace a code or state of the same name.
    const query = new URLSearchParams({ code: 'a-code', state: asked.state ?? '', ...extra })
    return route.fulfill({ status: 302, headers: { location: `${asked.redirect_uri}?${query}` } })
  })
  return asked
}

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

test('QuickBooks is connected, mapped, tested and disconnected', async ({ page, standInFor }) => {
  const intuit = await openQuickBooks()
  await standInFor(QUICKBOOKS_HOSTS, intuit)
  await approveConsent(page, { realmId: REALM_ID })
  await signIn(page, await openStore(), '/integrations?section=accounting')
  await page.getByRole('switch', { name: 'QuickBooks' }).click()
  await expect(page.getByText(`Connected — company ${REALM_ID}.`)).toBeVisible()
  // The whole address is compared, so the section, the code, the state and the company must all be
  // gone from it.
  await expect(page).toHaveURL('/integrations')

  await page.getByRole('tab', { name: /^Revenue/ }).click()
  await page
    .getByRole('combobox', { name: /^QuickBooks account for/ })
    .last()
    .selectOption('2')
  await button(page, 'Save mapping').click()
  await expect(page.getByText(/^Saved \d+ account mappings\.$/)).toBeVisible()
  await button(page, 'Test connection').click()
  await expect(page.getByText('Connection healthy — reads 3 accounts')).toBeVisible()

  await button(page, 'Disconnect').click()
  // Looked up within the confirmation, because the page behind it has a button of the same name.
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
  await expect(page.getByRole('switch', { name: 'QuickBooks' })).not.toBeChecked()
  await intuit.close()
})

test('Klaviyo is connected by sign-in and by key, and a missing scope is explained', async ({
  page,
  standInFor,
}) => {
  const klaviyo = await openKlaviyo()
  await standInFor(KLAVIYO_HOSTS, klaviyo)
  // Set before the sign-in, so that the connection succeeds but lacks the right to write events.
  klaviyo.forbidden.add('events')
  const consent = await approveConsent(page)
  const dialog = page.getByRole('dialog')
  await signIn(page, await openStore(), '/integrations?section=marketing')
  await page.getByRole('switch', { name: 'Klaviyo' }).click()
  await dialog.getByRole('button', { name: 'Connect Klaviyo' }).click()
  await expect(dialog).toContainText('events:write — Events · Write')
  const verifier = klaviyo.requests[0]?.form.code_verifier ?? ''
  // The verifier sent for the token must hash to the challenge that the consent page was given, as
  // PKCE with SHA-256 demands.
  expect(createHash('sha256').update(verifier).digest('base64url')).toBe(consent.code_challenge)
  await button(page, 'Re-check').click()
  await expect(dialog).toContainText('now reconnect to apply them')
  await button(page, 'Later').click()
  await button(page, 'Disconnect').click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
  await expect(page.getByRole('switch', { name: 'Klaviyo' })).not.toBeChecked()

  // Lifts the refusal, so that the second connection is judged by its key alone.
  klaviyo.forbidden.clear()
  await page.getByRole('switch', { name: 'Klaviyo' }).click()
  await dialog.getByRole('button', { name: 'Use a private key' }).click()
  // Pressed with the field still empty, which must ask for the key.
  await button(page, 'Save & connect').click()
  await expect(page.getByText('Enter your Klaviyo private API key')).toBeVisible()
  await page.getByLabel('Klaviyo Private API Key').fill(KLAVIYO_KEY)
  await button(page, 'Save & connect').click()
  await button(page, 'Done').click()
  await button(page, 'Sync existing customers & orders').click()
  await expect(page.getByText(/^Synced \d+ customers/)).toBeVisible()
  await button(page, 'Activity').click()
  await expect(page.getByText('Klaviyo sync activity')).toBeVisible()
  await button(page, 'Connection').click()
  // Switching off asks for the same confirmation as the Disconnect button did above.
  await page.getByRole('switch', { name: 'Klaviyo' }).click()
  await page.getByRole('alertdialog').getByRole('button', { name: 'Disconnect' }).click()
  await expect(page.getByRole('switch', { name: 'Klaviyo' })).not.toBeChecked()
  await klaviyo.close()
})

test('a foreign return leaves the URL, and an unknown section opens the first tab', async ({ page }) => {
  // No sign-in was begun here, so this code and state belong to nobody. They are dropped, while
  // the section still decides which tab opens.
  await signIn(page, await openStore(), '/integrations?section=accounting&code=stolen&state=foreign')
  await expect(page).toHaveURL('/integrations')
  await expect(page.getByRole('tab', { name: 'Accounting' })).toHaveAttribute('aria-selected', 'true')

  await page.goto('/integrations?section=nothing&tab=kept')
  // The lookahead demands another section in place of "nothing", and the end of the pattern
  // demands that the other parameter is kept.
  await expect(page).toHaveURL(/section=(?!nothing)[a-z-]+&tab=kept$/)
  await expect(page.getByRole('tab').first()).toHaveAttribute('aria-selected', 'true')
})
