// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import type { PricingRule } from '@/services/pricing/pricing-rules'
import { find, render, type } from '@/ui/testing/render'

vi.doMock('@/foundation/store/use-store', () => ({
  useStoreId: () => 'shop',
  useCurrentStore: () => ({ storeId: 'shop', store: null }),
}))
const { PricingRuleEditor } = await import('./pricing-rule-editor.tsx')

test.each([
  ['fixed_amount', '1.250', 'true'],
  ['percentage', '1.125', null],
])('a discount of the type %s that is typed as %s', async (rule_type, typed, isInvalid) => {
  const rule = { id: 'rule', name: 'Desks', rule_type, discount_value: 5, conditions: [] } as unknown
  const choices = { baseCurrency: 'EUR', currencies: [], tiers: [], regions: [] }
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <PricingRuleEditor subject={{ rule: rule as PricingRule }} choices={choices} onClose={vi.fn()} />
    </QueryClientProvider>,
  )
  const input = document.getElementById((find('label', 'Value') as HTMLLabelElement).htmlFor)
  input?.focus()
  await type(typed)
  expect(input?.getAttribute('aria-invalid')).toBe(isInvalid)
})
