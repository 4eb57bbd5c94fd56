// @vitest-environment happy-dom
import { QueryClient, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act, useReducer } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import { click, render } from '@/ui/testing/render'
// The library of time zones keeps the clock that it finds when it is loaded.
import '@/services/reports/report-periods'

/**
 * The second test assigns other stores to this variable. The mock reads it on each call, so a new
 * store shows at the next render.
 */
let store = { id: 'soaps', timezone: 'Africa/Nairobi' }
// Unlike vi.mock, doMock isn't moved to the top of the file, so the hook has to be imported after
// it to get the mocked store.
vi.doMock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ store, storeId: store.id }) }))
const { useNewDay } = await import('./use-new-day.ts')

const read = vi.fn(async () => 'figures')

/**
 * The click does nothing but render again, which is how the hook comes to see a changed store.
 */
function Page() {
  useNewDay()
  const [, renderAgain] = useReducer((count: number) => count + 1, 0)
  useQuery({ queryKey: ['today'], queryFn: read })
  return (
    <button type="button" onClick={renderAgain}>
      Open
    </button>
  )
}

/**
 * A new client each time keeps the cached figures of one test out of the next.
 */
const open = () =>
  render(
    <QueryClientProvider client={new QueryClient()}>
      <Page />
    </QueryClientProvider>,
  )

afterEach(() => {
  vi.useRealTimers()
  read.mockClear()
})

test("a page that was left open reads its figures again on the store's next day", async () => {
  // Nairobi is three hours ahead of UTC, so this is 23:00 there. After 59 minutes it is still the
  // same day, and two minutes later it is 00:01 on the next.
  vi.useFakeTimers({ now: Date.parse('2027-03-01T20:00:00Z') })
  await open()
  await act(() => vi.advanceTimersByTimeAsync(59 * 60_000))
  expect(read).toHaveBeenCalledTimes(1)
  await act(() => vi.advanceTimersByTimeAsync(2 * 60_000))
  // The hook loads the report periods by a dynamic import, which has to settle before the second
  // read can be counted.
  await act(() => vi.dynamicImportSettled())
  expect(read).toHaveBeenCalledTimes(2)
  // Nothing runs while the computer sleeps.
  vi.setSystemTime('2027-03-03T06:00:00Z')
  await act(async () => document.dispatchEvent(new Event('visibilitychange')))
  await act(() => vi.dynamicImportSettled())
  expect(read).toHaveBeenCalledTimes(3)
  // Back after a few minutes, nobody takes the stock of before for today's.
  vi.setSystemTime('2027-03-03T06:04:00Z')
  // Four minutes since the last look is within the five allowed, and the day is the same.
  await act(async () => document.dispatchEvent(new Event('visibilitychange')))
  expect(read).toHaveBeenCalledTimes(3)
  vi.setSystemTime('2027-03-03T06:10:00Z')
  // Six minutes after the look at 06:04, not ten after the one at 06:00: each look starts the wait
  // anew.
  await act(async () => document.dispatchEvent(new Event('visibilitychange')))
  await act(() => vi.dynamicImportSettled())
  expect(read).toHaveBeenCalledTimes(4)
})

test('opening a store that has another date reads nothing twice', async () => {
  // Pago Pago and Kiritimati are 25 hours apart, so their dates differ at any moment this test
  // runs.
  store = { id: 'west', timezone: 'Pacific/Pago_Pago' }
  await open()
  await vi.waitFor(() => expect(read).toHaveResolved())
  store = { id: 'east', timezone: 'Pacific/Kiritimati' }
  await click('button', 'Open')
  // A new store starts the watch over with its own time zone, so its date is never compared with
  // that of the store before.
  expect(read).toHaveBeenCalledTimes(1)
})
