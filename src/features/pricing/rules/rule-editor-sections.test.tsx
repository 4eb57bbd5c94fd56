// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test } from 'vitest'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { render, type } from '@/ui/testing/render'
import { AdvancedOptions, ProductPreview } from './rule-editor-sections'
import { type RuleFields, ruleFields, ruleSchema } from './rule-form'

/**
 * Set by Rule on each render, so that the test can submit the form without the dialog and its
 * button around it.
 */
let submit = async () => {}
/**
 * Starts with a window from 17:00 to 08:00, which the schema refuses with an error on the end
 * time.
 */
function Rule() {
  const form = useZodForm({
    schema: ruleSchema,
    defaultValues: { ...ruleFields({}), value: 10, hasTimes: true, startTime: '17:00', endTime: '08:00' },
    onSubmit: () => {},
  })
  submit = form.submit
  return <AdvancedOptions form={form} />
}

test('the options open at a refused time, and stay open while it is corrected', async () => {
  await render(<Rule />)
  const options = document.querySelector('details')
  expect(options?.open).toBe(false)
  await act(() => submit())
  expect(options?.open).toBe(true)
  // The invalid field is the end time. Typing 18:00 puts it after 17:00, which corrects the error,
  // and the section must not close under the user's hands.
  document.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  await type('18:00')
  expect(options?.open).toBe(true)
})

function KettlePreview(fields: Partial<RuleFields>) {
  const form = useZodForm({
    schema: ruleSchema,
    defaultValues: { ...ruleFields({}), value: 5, ...fields },
    onSubmit: () => {},
  })
  const choices = { baseCurrency: 'KES', currencies: [], tiers: [], regions: [] }
  const kettle = { id: 'kettle', name: 'Kettle', price: 80, online_sale_price: 75 }
  return <ProductPreview form={form} choices={choices} product={kettle} />
}

// Five percent off 80 would be 76, but the kettle already sells online for 75, so 75 stands.
test('a lower sale price holds in the preview, as it does for shoppers', async () => {
  await render(<KettlePreview />)
  expect(document.body.textContent).toContain('Final Price: KES 75')
})

// No currencies are configured, so the 30 can't be converted. Subtracting it unconverted would
// show 50.
test('an amount in a currency without a rate takes nothing off, as in the storefront', async () => {
  await render(<KettlePreview type="fixed_amount" value={30} currency="GBP" />)
  expect(document.body.textContent).toMatch(/Final Price: KES 75.*until GBP has an exchange rate/)
})
