// @vitest-environment happy-dom
import { notifyManager, QueryClientProvider, useQuery } from '@tanstack/react-query'
import { act, useState } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { appQueryClient } from '@/foundation/backend/query-client'
import { type StoreMutationOptions, useStoreMutation } from '@/foundation/store/use-store-mutation'
import { render } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'

// Fixes the open store, so the hook must put "ours" in front of each key that it invalidates.
vi.mock('@/foundation/store/use-store', () => ({ useCurrentStore: () => ({ storeId: 'ours' }) }))

// The query client and the toasts are shared by all tests; what one leaves behind would be counted
// in the next.
beforeEach(() => {
  appQueryClient.clear()
  takeToasts()
})

// By default notifications wait for a timer, which may fire after `act` has ended. Microtasks
// deliver them sooner.
notifyManager.setScheduler(queueMicrotask)

type Options = StoreMutationOptions<number, number>
let run: (input: number) => Promise<unknown>

/**
 * Its query gives the mutation something to refetch, and each render hands the current
 * `mutateAsync` to the test through `run`.
 */
function Page({ options, read }: { options: Options; read: () => Promise<number> }) {
  useQuery({ queryKey: ['ours', 'tags', 'all'], queryFn: read })
  run = useStoreMutation(options).mutateAsync
  return null
}

let close = () => {}

/**
 * Closing unmounts the page that owns the mutation, as when a dialog is dismissed.
 */
function ClosablePage({ options }: { options: Options }) {
  const [isOpen, setIsOpen] = useState(true)
  close = () => setIsOpen(false)
  return isOpen && <Page options={options} read={async () => 0} />
}

async function mutate(options: Options, read = async () => 0) {
  await render(
    <QueryClientProvider client={appQueryClient}>
      <Page options={options} read={read} />
    </QueryClientProvider>,
  )
  // The rejection is swallowed here, so that tests of failed writes can go on to look at the
  // toasts.
  await act(() => run(2).catch(() => {}))
}

test("writes to the open store and has refetched that store's queries when it reports success", async () => {
  const rows: Record<string, number> = { ours: 1 }
  appQueryClient.setQueryData(['theirs', 'tags', 'all'], 7)
  await mutate(
    {
      mutationFn: async (storeId, added) => {
        rows[storeId] = 1 + added
        return 1 + added
      },
      invalidates: [['tags']],
      // Reads the cache while the toast is made: 1 + 2 gives 3, and "3 shown" appears only if the
      // refetch is done by then. Otherwise it would still say 1.
      successToast: (total, added) =>
        `${added} added, ${total} in all, ${appQueryClient.getQueryData(['ours', 'tags', 'all'])} shown`,
    },
    async () => rows.ours ?? 0,
  )
  expect(takeToasts()).toEqual([{ title: '2 added, 3 in all, 3 shown', variant: 'success' }])
  expect(appQueryClient.getQueryState(['theirs', 'tags', 'all'])?.isInvalidated).toBe(false)
})

test.each<[Options['errorToast'], object[]]>([
  [undefined, [{ title: 'Something went wrong', description: 'Too many' }]],
  ['Could not add', [{ title: 'Could not add', description: 'Too many' }]],
  [{ title: 'Error', description: 'Try again' }, [{ title: 'Error', description: 'Try again' }]],
  [(error, count) => ({ title: `${count}: ${error.message}` }), [{ title: '2: Too many' }]],
  [false, []],
])('a failed write reports no success and reads its queries again (%#)', async (errorToast, shown) => {
  const mutationFn = () => Promise.reject(new Error('Too many'))
  const read = vi.fn(async () => 0)
  await mutate({ mutationFn, invalidates: [['tags']], successToast: 'Added', errorToast }, read)
  expect(takeToasts()).toEqual(shown.map((one) => ({ ...one, variant: 'destructive' })))
  // Once when the page mounts and once after the failure, since a failed write may still have
  // changed something.
  expect(read).toHaveBeenCalledTimes(2)
})

test.each([
  ['closes its own dialog', false],
  ['leaves alone what was opened since its dialog was closed', true],
])('a write %s', async (_, isClosedMeanwhile) => {
  const onClose = vi.fn()
  await render(
    <QueryClientProvider client={appQueryClient}>
      <ClosablePage options={{ mutationFn: async () => 1, onClose }} />
    </QueryClientProvider>,
  )
  await act(async () => {
    const saving = run(2)
    // Closes after the write has begun and before it is awaited, so `onClose` must not be called.
    if (isClosedMeanwhile) close()
    await saving
  })
  expect(onClose).toHaveBeenCalledTimes(isClosedMeanwhile ? 0 : 1)
})
