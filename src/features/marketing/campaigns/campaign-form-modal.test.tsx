// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { createContext } from 'react'
import { expect, test, vi } from 'vitest'
import type { Campaign } from '@/services/marketing/campaigns-service'
import { render } from '@/ui/testing/render'

/**
 * Shared by the permissions mock, so each row can set its answer before the modal renders.
 */
const mayOpen = vi.fn()
vi.doMock('@/foundation/auth/use-permissions', () => ({ usePermissions: () => ({ mayOpen }) }))
vi.doMock('@/foundation/store/use-store', () => ({
  useStoreId: () => 'shop',
  useCurrentStore: () => ({ storeId: 'shop', store: null }),
}))
vi.doMock('@/foundation/money/use-currency', () => ({
  CurrencyContext: createContext(null),
  useCurrency: () => ({ formatPrice: String, currencySymbol: '$' }),
}))
/**
 * These imports have to come after the mocks: `vi.doMock` is not hoisted and affects only modules
 * imported later, so a static import would load the modal with the real hooks.
 */
const { deliveryStatusQuery } = await import('../marketing-service.ts')
const { CampaignFormModal } = await import('./campaign-form-modal.tsx')

test.each([
  [true, 'Connect one in Integrations'],
  [false, 'Once an owner or administrator connects one in Integrations'],
])('who may open the integrations: %s, is told how campaigns get sent', async (may, advice) => {
  mayOpen.mockReturnValue(may)
  const client = new QueryClient({ defaultOptions: { queries: { staleTime: Number.POSITIVE_INFINITY } } })
  // The key is built from the mocked store id 'shop', so it matches the one the modal asks for.
  // With an infinite stale time the seeded answer counts as fresh and is used at once, without a
  // request.
  client.setQueryData(deliveryStatusQuery('shop').queryKey, { can_deliver: false })
  // One channel is ticked because the notice stays hidden while the list is empty.
  const campaign = { id: 'c', name: 'Week', channels: ['email'] } as Campaign
  await render(
    <QueryClientProvider client={client}>
      <CampaignFormModal campaign={campaign} onSubmit={vi.fn()} onClose={vi.fn()} />
    </QueryClientProvider>,
  )
  expect(document.body.textContent).toContain(`so nothing will be sent. ${advice}`)
})
