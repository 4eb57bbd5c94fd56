import type { Page } from '@playwright/test'

/** The next request to this address is carried out, but its response never reaches the page. */
export async function loseNextResponse(page: Page, url: string): Promise<void> {
  await page.route(
    url,
    async (route) => {
      await route.fetch()
      await route.abort()
    },
    { times: 1 },
  )
}
