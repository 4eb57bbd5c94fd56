// @vitest-environment happy-dom
import { notifyManager, QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { MemoryRouter } from 'react-router'
import { expect, test, vi } from 'vitest'
import type { OwnAgency } from '@/foundation/auth/user-agencies'
import { StoreContext, type StoreContextValue } from '@/foundation/store/use-store'
import type { PageRoute } from '@/shared/navigation/area-routes'
import { render } from '@/ui/testing/render'
import { AgencyContext } from './use-agency'

// The default timer could fire after the DOM has been torn down.
notifyManager.setScheduler(queueMicrotask)

/**
 * Picks up the route table of each folder directly below this one, so a new area is tested without
 * being listed. Only the tables load eagerly; the pages load in the loop.
 */
const PAGES = Object.values(
  import.meta.glob<PageRoute[]>('./*/routes.ts', { eager: true, import: 'default' }),
)
  .flat()
  // Everybody changes their own.
  .filter(({ path }) => path !== 'profile')

/**
 * The cast hides the absent fields: a page that reads another one gets undefined.
 */
const agency = {
  id: crypto.randomUUID(),
  name: 'Studio',
  agency_members: [{ role: 'member', capabilities: ['all'] }],
} as OwnAgency
const noStore = { currentStore: null } as StoreContextValue

test('members who may only read a page can load it again when that has failed', async () => {
  vi.stubGlobal('fetch', async () => Response.json({ message: 'Down' }, { status: 500 }))
  const failedPages: string[] = []
  for (const { path, load } of PAGES) {
    const { default: Page } = await load()
    // A fresh client keeps one page's results from the next, and without retries the first 500
    // settles a query.
    const client = new QueryClient({ defaultOptions: { queries: { retry: false } } })
    await render(
      <QueryClientProvider client={client}>
        <MemoryRouter>
          <StoreContext value={noStore}>
            <AgencyContext value={{ agency, agencies: [agency] }}>
              <Page />
            </AgencyContext>
          </StoreContext>
        </MemoryRouter>
      </QueryClientProvider>,
    )
    await vi.waitFor(() => expect(client.isFetching()).toBe(0))
    const retries = [...document.querySelectorAll('button')].filter((one) => one.textContent === 'Try again')
    if (retries.length) failedPages.push(path)
    // A button inside a disabled fieldset still has disabled === false itself, so its ancestors
    // are checked too.
    expect(
      retries.filter((one) => one.disabled || one.closest('fieldset:disabled')),
      path,
    ).toEqual([])
  }
  // Without this the test would also pass if no page had shown a retry button at all.
  expect(failedPages).toContain('apps')
})
