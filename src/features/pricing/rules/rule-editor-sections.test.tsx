// @vitest-environment happy-dom
import { act } from 'react'
import { expect, test } from 'vitest'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { render, type } from '@/ui/testing/render'
import { AdvancedOptions, ProductPreview } from './rule-editor-sections'
import { ruleFields, ruleSchema } from './rule-form'

let submit = async () => {}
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
  document.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  await type('18:00')
  expect(options?.open).toBe(true)
})

function KettlePreview() {
  const form = useZodForm({
    schema: ruleSchema,
    defaultValues: { ...ruleFields({}), value: 5 },
    onSubmit: () => {},
  })
  const choices = { baseCurrency: 'KES', currencies: [], tiers: [], regions: [] }
  const kettle = { id: 'kettle', name: 'Kettle', price: 80, online_sale_price: 75 }
  return <ProductPreview form={form} choices={choices} product={kettle} />
}

test('a lower sale price holds in the preview, as it does for shoppers', async () => {
  await render(<KettlePreview />)
  expect(document.body.textContent).toContain('Final Price: KES 75')
})
