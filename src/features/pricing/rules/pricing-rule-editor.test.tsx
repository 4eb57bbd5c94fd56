// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { expect, test, vi } from 'vitest'
import type { PricingRule } from '@/services/pricing/pricing-rules'
import { click, find, render, type } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'

vi.doMock('@/foundation/store/use-store', () => ({
  useStoreId: () => 'shop',
  useCurrentStore: () => ({ storeId: 'shop', store: null }),
}))
/**
 * Imported only after the mock is registered: vi.doMock isn't hoisted, so a static import of the
 * editor would load the real store hooks.
 */
const { PricingRuleEditor } = await import('./pricing-rule-editor.tsx')
const { PricingService } = await import('@/services/pricing/pricing-service')

const choices = { baseCurrency: 'EUR', currencies: [], tiers: [], regions: [] }
const open = (rule: object) =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <PricingRuleEditor subject={{ rule: rule as PricingRule }} choices={choices} onClose={vi.fn()} />
    </QueryClientProvider>,
  )

// The editor allows two decimals for an amount and four for a percentage. Three decimals are
// therefore refused in the first case and accepted in the second.
test.each([
  ['fixed_amount', '1.250', 'true'],
  ['percentage', '1.125', null],
])('a discount of the type %s that is typed as %s', async (rule_type, typed, isInvalid) => {
  await open({ id: 'rule', name: 'Desks', rule_type, discount_value: 5, conditions: [] })
  const input = document.getElementById((find('label', 'Value') as HTMLLabelElement).htmlFor)
  input?.focus()
  await type(typed)
  expect(input?.getAttribute('aria-invalid')).toBe(isInvalid)
})

test('whoever switches on a suggestion that nobody has approved hears why it stays off', async () => {
  const reason = 'This is an AI suggestion. It goes live only when it is approved.'
  const rule = { id: 'rule', name: 'Desks', is_active: false, discount_value: 5, conditions: [] }
  // Saving an existing rule hands the merge a way to read that rule again, so the read is stubbed
  // with the same rule, as if nobody else had changed it.
  vi.spyOn(PricingService, 'getRuleWithConditions').mockResolvedValue(rule as unknown as PricingRule)
  vi.spyOn(PricingService, 'updateRule').mockRejectedValue(new Error(reason))
  await open(rule)
  await click('switch', 'Rule status')
  await click('button', 'Save Rule')
  // The rejected save must surface its own message as the toast's description. The toast arrives
  // asynchronously, hence the wait.
  await vi.waitFor(() => expect(takeToasts()).toMatchObject([{ description: reason }]))
})
