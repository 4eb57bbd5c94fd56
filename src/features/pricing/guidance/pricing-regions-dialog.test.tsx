// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { StoreCurrency } from '@/foundation/money/store-currencies'
import { render } from '@/ui/testing/render'
import { PricingRegionsDialog } from './pricing-regions-dialog'

test('unmapped regions get the currency that was chosen for them, not the default one', async () => {
  // One flag sets both: a currency is either the fallback or the default. Here KES is the default
  // and USD the fallback.
  const currency = (currency_code: string, is_fallback: boolean) =>
    ({ currency_code, is_fallback, is_default: !is_fallback }) as StoreCurrency
  // At least one region is needed, because the dialog leaves out the notice about unmapped regions
  // when the list is empty.
  const choices = {
    baseCurrency: 'KES',
    currencies: [currency('KES', false), currency('USD', true)],
    tiers: [],
    regions: [{ name: 'UK', displayName: 'United Kingdom', currency: 'GBP' }],
  }
  await render(<PricingRegionsDialog choices={choices} onClose={() => {}} onConfigure={() => {}} />)
  expect(document.body.textContent).toContain('USD is used for all regions not explicitly mapped above')
})
