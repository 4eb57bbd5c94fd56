// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act } from 'react'
import { afterAll, expect, test, vi } from 'vitest'
import { render } from '@/ui/testing/render'

vi.doMock('@/foundation/store/use-store', () => ({
  useCurrentStore: () => ({ store: { timezone: 'Africa/Nairobi' } }),
}))
const { useNewDay } = await import('./use-new-day.ts')
afterAll(() => vi.useRealTimers())

const read = vi.fn(async () => 'figures')

function Page() {
  useNewDay()
  return useQuery({ queryKey: ['today'], queryFn: read }).data
}

test("a page that was left open reads its figures again on the store's next day", async () => {
  vi.useFakeTimers({ now: Date.parse('2027-03-01T20:00:00Z') })
  await render(
    <QueryClientProvider client={new QueryClient()}>
      <Page />
    </QueryClientProvider>,
  )
  await act(() => vi.advanceTimersByTimeAsync(59 * 60_000))
  expect(read).toHaveBeenCalledTimes(1)
  await act(() => vi.advanceTimersByTimeAsync(2 * 60_000))
  expect(read).toHaveBeenCalledTimes(2)
  // Nothing runs while the computer sleeps.
  vi.setSystemTime('2027-03-03T06:00:00Z')
  await act(async () => document.dispatchEvent(new Event('visibilitychange')))
  expect(read).toHaveBeenCalledTimes(3)
})
