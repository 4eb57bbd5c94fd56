import type { Page } from '@playwright/test'

/** The next write to this address is carried out, but its response never reaches the page. */
export async function loseNextResponse(page: Page, url: string): Promise<void> {
  let isLost = false
  await page.route(url, async (route) => {
    if (isLost || route.request().method() === 'GET') return route.fallback()
    isLost = true
    await route.fetch()
    await route.abort()
  })
}
