// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { flushCustomFieldValues } from '@/services/custom-fields'
import { render } from '@/ui/testing/render'
import { type CustomFieldsForm, useCustomFieldsForm } from './use-custom-fields-form.ts'

vi.mock('@/services/custom-fields', () => ({
  getCustomFieldsForEntity: async () => [],
  flushCustomFieldValues: vi.fn(async () => ({ weight: 'Enter a number.' })),
}))

let form: CustomFieldsForm | undefined
function ProductForm() {
  form = useCustomFieldsForm('products', 'store')
  return null
}

test('a second flush sends the refused values again, and only those', async () => {
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <ProductForm />
    </QueryClientProvider>,
  )
  form?.panelProps().onPendingChange?.({ colour: { value: 'red' }, weight: { value: 'heavy' } })
  await act(async () => form?.flush('product'))
  await act(async () => form?.flush('product'))
  expect(vi.mocked(flushCustomFieldValues).mock.lastCall?.[0].values).toEqual({ weight: { value: 'heavy' } })
})
