// @vitest-environment happy-dom
import { notifyManager, QueryClientProvider, queryOptions, useQuery } from '@tanstack/react-query'
import { act } from 'react'
import { MemoryRouter, useLocation } from 'react-router'
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import type { PageRequest } from '@/foundation/backend/page-request'
import { appQueryClient } from '@/foundation/backend/query-client'
import { removeLocal, writeLocal } from '@/foundation/runtime/local-storage'
import { firstStep } from '@/shared/lists/first-step'
import { ListEmptyState } from '@/shared/lists/list-empty-state'
import { ListToolbar } from '@/shared/lists/list-toolbar'
import { QueryState } from '@/shared/lists/query-state'
import { sortRows } from '@/shared/lists/sort-rows'
import { useLinkedFilters } from '@/shared/lists/use-linked-filters'
import { type ListState, useListState } from '@/shared/lists/use-list-state'
import { usePagedQuery } from '@/shared/lists/use-paged-query'
import { useTabParam } from '@/shared/lists/use-tab-param'
import { PageFrame } from '@/shared/wholesale/page-frame'
import { Button } from '@/ui/button'
import { PaginationFooter } from '@/ui/pagination-footer'
import { click, render } from '@/ui/testing/render'
import { takeToasts } from '@/ui/toast'

/**
 * What the pretended server holds. The query functions read it at each fetch, so a test changes
 * the stored data by assigning or pushing here.
 */
let names: string[]
/**
 * While true, the queries for names and for figures both reject, so one switch makes them fail
 * together.
 */
let isDown: boolean
/**
 * Set anew at each render of the component under test, so that a test can call the hook's
 * functions directly. Read it afresh after a change: an object kept from before still has the old
 * filters.
 */
let list: ListState<{ search: string }>
/**
 * The search texts that got as far as the server. Being a set, it counts a text once, however many
 * pages were fetched for it.
 */
const searched = new Set<string>()

// The default timer could fire after the DOM has been torn down.
notifyManager.setScheduler(queueMicrotask)

// The query client is shared by all tests here; without clearing it, names cached by one test
// could answer the next.
beforeEach(() => {
  names = ['ant', 'bee', 'cat']
  isDown = false
  appQueryClient.clear()
  searched.clear()
})

const namesQuery = (request: PageRequest<{ search: string }>) =>
  queryOptions({
    queryKey: ['names', request],
    queryFn: async () => {
      if (isDown) throw new Error('Down')
      searched.add(request.filters.search)
      const matchingNames = names.filter((name) => name.includes(request.filters.search))
      // `to` is the last row itself, hence the + 1: rows 0 to 1 are slice(0, 2). The total counts
      // all matches, not just this page, as the pagination needs it.
      return { rows: matchingNames.slice(request.from, request.to + 1), total: matchingNames.length }
    },
    retry: false,
    meta: { errorToast: 'Could not load names' },
  })

function Names() {
  // Two rows a page, so that three names make a second page.
  list = useListState({ filters: { search: '' }, pageSize: 2 })
  return (
    <QueryState query={usePagedQuery(list, namesQuery)} empty="No names">
      {({ rows, total }) => (
        <>
          <p>{`[${rows}]`}</p>
          <PaginationFooter {...list.pagination(total)} />
        </>
      )}
    </QueryState>
  )
}

const open = () =>
  render(
    <QueryClientProvider client={appQueryClient}>
      <Names />
    </QueryClientProvider>,
  )

async function shows(text: string) {
  // Queries and the debounce settle on their own timers, outside `act`.
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', false)
  await vi.waitFor(() => expect(document.body.textContent).toContain(text), { timeout: 10_000 })
  vi.unstubAllGlobals()
}

test('pages on the server, and searches from the first page once typing pauses', async () => {
  await open()
  await shows('[ant,bee]')
  await click('button', 'Next')
  await shows('[cat]')
  // Two changes without a pause between them, of which only the second may reach the server.
  act(() => list.setFilters({ search: 'a' }))
  act(() => list.setFilters({ search: 'an' }))
  await shows('[ant]')
  // The empty text is from the first load, and 'a' is missing because 'an' replaced it in time.
  expect([...searched]).toEqual(['', 'an'])
  act(() => list.setFilters({ search: 'z' }))
  await shows('No names')
})

test('goes back a page when the last one has lost its rows', async () => {
  await open()
  await shows('[ant,bee]')
  await click('button', 'Next')
  await shows('[cat]')
  // Two names fill just one page, so the second page, which is open, has no rows left after the
  // refetch.
  names = ['ant', 'cat']
  await act(() => appQueryClient.invalidateQueries())
  await shows('[ant,cat]')
})

test('a failed load shows its reason and can be retried', async () => {
  isDown = true
  await open()
  await shows('Down')
  // The toast has its title from the query's `meta`, while the page shows the message of the error
  // itself.
  expect(takeToasts()).toMatchObject([{ title: 'Could not load names' }])
  isDown = false
  await click('button', 'Try again')
  await shows('[ant,bee]')
})

test.each([
  ['ascending', ['a2', 'a10', null]],
  ['descending', ['a10', 'a2', null]],
] as const)('sorts %s with missing values last', (direction, sorted) => {
  // As plain text 'a10' would come before 'a2', so this also checks that digits are compared as
  // numbers. The null stays last in both directions instead of turning with them.
  expect(sortRows(['a10', null, 'a2'], { key: 'code', direction }, { code: (code) => code })).toEqual(sorted)
})

function Page() {
  const [tab, setTab] = useTabParam([{ value: 'open' }, { value: 'paid' }])
  return (
    <button
      type="button"
      aria-label="Paid"
      onClick={() => setTab('paid')}
    >{`${tab} ${useLocation().search}`}</button>
  )
}

test('an unknown tab opens the first, and choosing one keeps the other parameters', async () => {
  await render(
    <MemoryRouter initialEntries={['/?tab=nope&q=1']}>
      <Page />
    </MemoryRouter>,
  )
  // Falling back to the first tab leaves the address alone; the unknown value goes only when a tab
  // is chosen.
  expect(document.body.textContent).toBe('open ?tab=nope&q=1')
  await click('button', 'Paid')
  expect(document.body.textContent).toBe('paid ?tab=paid&q=1')
})

const STATUSES = [
  { value: 'all', label: 'All' },
  { value: 'due', label: 'Due' },
]
const writeBill = vi.fn()

function Bills() {
  const bills = useListState({ filters: { search: '', status: 'all' } })
  useLinkedFilters(bills, { search: 'any', status: STATUSES })
  return (
    <>
      <ListToolbar
        list={bills}
        label="Search bills"
        filters={[{ name: 'status', label: 'Status', options: STATUSES }]}
      />
      <ListEmptyState
        list={bills}
        label="bills"
        title="No bills"
        action={firstStep(<Button onClick={writeBill}>New bill</Button>, 'Write your first bill')}
      />
      <output>{`${bills.filters.status} at ${useLocation().search}`}</output>
    </>
  )
}

function Orders({ storeId }: { storeId: string }) {
  // The store's id goes in as `isKept`, which keeps what one store's list was left with apart from
  // another's.
  list = useListState({ filters: { search: '' }, pageSize: 2, isKept: storeId })
  return null
}

test('going back finds a list as it was left, but not that of another store, day or person', async () => {
  // Only `Date` is faked, so timers run on as usual. It starts in the evening, so that a few hours
  // lead into another day.
  vi.useFakeTimers({ toFake: ['Date'], now: new Date(2026, 4, 4, 18) })
  onTestFinished(() => void vi.useRealTimers())
  const stateIn = async (storeId: string) => {
    // The key makes another store a new component, whose state can't simply be carried over from
    // the one before.
    await render(<Orders key={storeId} storeId={storeId} />)
    return [list.filters.search, list.page]
  }
  expect(await stateIn('a')).toEqual(['', 1])
  act(() => list.setFilters({ search: 'ant' }))
  act(() => list.setPage(3))
  expect(await stateIn('b')).toEqual(['', 1])
  act(() => list.setFilters({ search: 'bee' }))
  // Takes the list off the page first. With the same key it would otherwise stay mounted, and its
  // live state would pass for a kept one.
  await render(null)
  expect(await stateIn('b')).toEqual(['bee', 1])

  await render(null)
  // Fourteen hours later, but past midnight: 'bee' was left on the day before and must be gone.
  vi.setSystemTime(new Date(2026, 4, 5, 8))
  expect(await stateIn('b')).toEqual(['', 1])
  act(() => list.setFilters({ search: 'cat' }))
  await render(null)
  // Same store and same day, so only the changed user can be why 'cat' isn't found.
  writeLocal('user', JSON.stringify({ id: 'colleague', stores: [] }))
  onTestFinished(() => removeLocal('user'))
  expect(await stateIn('b')).toEqual(['', 1])
})

test('a link opens a part of a list, whose filters can then be cleared', async () => {
  await render(
    <MemoryRouter initialEntries={['/bills?status=due&view=grid']}>
      <Bills />
    </MemoryRouter>,
  )
  const shown = () => document.querySelector('output')?.textContent
  // The filter has taken `status` out of the address, while `view`, which is no filter of this
  // list, stays there.
  expect(shown()).toBe('due at ?view=grid')
  await click('button', 'Clear filters')
  expect(shown()).toBe('all at ?view=grid')
  // The first step is offered only now that no filter is set. Its label is new, but the click
  // still reaches the handler of the original button.
  await click('button', 'Write your first bill')
  expect(writeBill).toHaveBeenCalledOnce()
})

const figuresQuery = queryOptions({
  queryKey: ['figures'],
  queryFn: async () => {
    if (isDown) throw new Error('Down')
    return '3 in all'
  },
  retry: false,
})

/**
 * Returns a copy, since the test pushes to `names`: the cached array would otherwise gain the new
 * name without any fetch.
 */
const readNames = vi.fn(async () => [...names])

function SearchedNames({ inPage }: { inPage: boolean }) {
  list = useListState({ filters: { search: '' }, pageSize: 2 })
  const query = useQuery({ queryKey: ['searched-names'], queryFn: readNames })
  const matches = query.data?.filter((name) => name.includes(list.filters.search)) ?? []
  // Only a search that finds nothing counts as missing; without a filter, an empty list is just
  // empty.
  const isMissing = list.isFiltered && matches.length === 0
  const content = () => <p>{`[${matches}]`}</p>
  return inPage ? (
    <PageFrame {...{ query, isMissing }} title="Names" description="" statCards={0}>
      {content}
    </PageFrame>
  ) : (
    <QueryState query={query} isEmpty={matches.length === 0} empty="Nobody">
      {content}
    </QueryState>
  )
}

test.each([
  ['list', false],
  ['wholesale page', true],
])(
  'a %s that is searched in memory finds what a colleague has added since it was opened',
  async (_, inPage) => {
    readNames.mockClear()
    // The fake clock also moves along with the real one, so `shows` can still wait, and the test
    // can skip the half minute below.
    vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    onTestFinished(() => void vi.useRealTimers())
    await render(
      <QueryClientProvider client={appQueryClient}>
        <SearchedNames inPage={inPage} />
      </QueryClientProvider>,
    )
    await shows('[ant,bee,cat]')
    names.push('dog')
    const search = (text: string) => act(async () => list.setFilters({ search: text }))
    await search('dog')
    await shows('[dog]')

    // Not for every slip of somebody who types quickly: a catalogue is megabytes.
    names.push('eel')
    // Neither 'x' nor 'eel' is among the names read so far, yet neither may cause a read this soon
    // after the one for 'dog'.
    for (const text of ['x', '', 'eel']) await search(text)
    // One read on opening and one for 'dog'.
    expect(readNames).toHaveBeenCalledTimes(2)
    // Once the wait is over, 'eel' is looked for again without another keystroke.
    await act(() => vi.advanceTimersByTimeAsync(30_000))
    expect(document.body.textContent).toContain('[eel]')
  },
)

function Figures() {
  return (
    <QueryState isExtra query={useQuery(figuresQuery)} errorTitle="No figures">
      {(text) => <p>{text}</p>}
    </QueryState>
  )
}

test('figures that fail with the list keep quiet, and its retry loads them too', async () => {
  isDown = true
  await render(
    <QueryClientProvider client={appQueryClient}>
      <Figures />
      <Names />
    </QueryClientProvider>,
  )
  await shows('Down')
  // The list's failure is already on the page, so the figures, marked `isExtra`, don't add their
  // own.
  expect(document.body.textContent).not.toContain('No figures')
  isDown = false
  // This is the list's button, as the figures show none. It has to load both, or the figures would
  // stay away.
  await click('button', 'Try again')
  await shows('3 in all')
  await shows('[ant,bee]')
})
