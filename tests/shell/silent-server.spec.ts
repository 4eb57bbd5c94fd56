/*
 * Checks that the app and the shop report a server that doesn't answer, and recover without a
 * reload. Requests are caught and kept in a list until the test lets them go, so the same page
 * goes from silence to content.
 */
import type { Page, Route } from '@playwright/test'
import { expect, signIn, test } from '../support/fixtures.ts'
import { onHost } from '../support/servers.ts'

/** The server accepts each request and says nothing, until the returned function is called. */
async function silenceServer(page: Page): Promise<() => Promise<void>> {
  const held: Route[] = []
  const hold = (route: Route) => void held.push(route)
  const address = /\/(rest|auth|functions)\/v1\/|\/health$/
  await page.route(address, hold)
  return async () => {
    // Stops catching first, so that no new request can join the list after the held ones have been
    // released.
    await page.unroute(address, hold)
    // The page has given some up itself.
    await Promise.all(held.map((route) => route.continue().catch(() => undefined)))
  }
}

test('every surface says once that the server does not answer, and goes on when it does', async ({
  page,
}) => {
  await signIn(page, 'owner', '/manifest.json')
  for (const [address, loaded] of [
    ['/dashboard', page.getByRole('figure', { name: 'Inventory Health' })],
    [onHost('shop', '/stores'), page.getByRole('heading', { level: 2 })],
  ] as const) {
    const answer = await silenceServer(page)
    await page.goto(address)
    // The locator must match a single element, so a second alert would fail the check.
    await expect(page.getByRole('alert')).toHaveText(/^The server isn't answering/)
    await answer()
    await expect(loaded.first()).toBeVisible()
    await expect(page.getByRole('alert')).toHaveCount(0)
  }
})
