// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act } from 'react'
import { expect, test, vi } from 'vitest'
import { flushCustomFieldValues, getCustomFieldsForEntity } from '@/services/custom-fields'
import { render } from '@/ui/testing/render'
import { type CustomFieldsForm, useCustomFieldsForm } from './use-custom-fields-form.ts'

// The rest of the module stays real, since the hook also needs hasCustomFieldValue. Each flush
// refuses weight and accepts everything else.
vi.mock('@/services/custom-fields', async (original) => ({
  ...(await original<object>()),
  getCustomFieldsForEntity: vi.fn(async () => []),
  flushCustomFieldValues: vi.fn(async () => ({ weight: 'Enter a number.' })),
}))

/**
 * Reassigned on each render, so a test reaches the callbacks of the latest one.
 */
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
  // The first flush sent both values; colour was accepted and dropped, weight was refused and
  // kept.
  expect(vi.mocked(flushCustomFieldValues).mock.lastCall?.[0].values).toEqual({ weight: { value: 'heavy' } })
})

test('a save waits for the fields, of which one may be required', async () => {
  let answer: (fields: never) => void = () => {}
  // The load stays open until the test calls answer, so validate starts while the definitions are
  // still being fetched.
  vi.mocked(getCustomFieldsForEntity).mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <ProductForm />
    </QueryClientProvider>,
  )
  // Not awaited here: it can't finish before the next line delivers the fields, so the test would
  // hang.
  const missing = form?.validate()
  answer([{ field_name: 'fabric', field_label: 'Fabric', is_required: true }] as never)
  await act(async () => expect(await missing).toEqual({ fabric: 'Fabric is required.' }))
})
