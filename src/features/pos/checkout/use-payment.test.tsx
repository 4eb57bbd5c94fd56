// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import { click, render } from '@/ui/testing/render'
import type { TenderedSale } from '../cart-memory'
import { usePayment } from './use-payment'
import { noteSoldCart } from './use-sale-completion'

// Vitest lifts these mocks above the imports, so the payment hook loads with them in place.
vi.mock('@/foundation/auth/use-auth', () => ({ useAuth: () => ({ user: { id: 'kip' } }) }))
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'shop' }) }))
vi.mock('@/foundation/money/use-currency', () => ({ useCurrency: () => ({ formatPrice: String }) }))

const askProvider = vi.fn(async () => ({ step: 'open' }) as const)
/**
 * With both discounts at zero, the sale draws on no gift card or campaign budget.
 */
const sale = { cart: [], customerId: 'walkin', details: { giftCardDiscount: 0, campaignDiscount: 0 } }

function Till() {
  const { begin } = usePayment({ checkoutKey: 'mugs', methods: [], onComplete: async () => undefined })
  return (
    <button type="button" onClick={() => begin(sale as unknown as TenderedSale, askProvider, 'Refused')}>
      Ask
    </button>
  )
}

test('a customer is not asked to pay for a cart that another tab has sold', async () => {
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Till />
    </QueryClientProvider>,
  )
  await click('button', 'Ask')
  // Shows that the button does reach the provider, so an unchanged count after the second click is
  // owed to the sold cart.
  expect(askProvider).toHaveBeenCalledTimes(1)
  // The key must equal the checkoutKey in Till, as that is how the sold cart is recognised.
  noteSoldCart('mugs')
  await click('button', 'Ask')
  expect(askProvider).toHaveBeenCalledTimes(1)
})
