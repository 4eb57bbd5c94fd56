// @vitest-environment jsdom
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { act, renderHook } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { flushCustomFieldValues } from '@/services/custom-fields'
import { useCustomFieldsForm } from './use-custom-fields-form.ts'

vi.mock('@/services/custom-fields', () => ({
  getCustomFieldsForEntity: async () => [],
  flushCustomFieldValues: vi.fn(async () => ({ weight: 'Enter a number.' })),
}))

test('a second flush sends the refused values again, and only those', async () => {
  const client = new QueryClient()
  const { result } = renderHook(() => useCustomFieldsForm('products', 'store'), {
    wrapper: ({ children }) => <QueryClientProvider client={client}>{children}</QueryClientProvider>,
  })
  result.current.panelProps().onPendingChange?.({ colour: { value: 'red' }, weight: { value: 'heavy' } })
  await act(() => result.current.flush('product'))
  await act(() => result.current.flush('product'))
  expect(vi.mocked(flushCustomFieldValues).mock.lastCall?.[0].values).toEqual({ weight: { value: 'heavy' } })
})
