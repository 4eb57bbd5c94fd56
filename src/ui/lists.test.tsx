// @vitest-environment happy-dom
import { act } from 'react'
import { beforeEach, expect, test, vi } from 'vitest'
import { Button } from '@/ui/button'
import { Dialog } from '@/ui/dialog'
import { pageRange, pageRows } from '@/ui/pagination'
import { PaginationFooter } from '@/ui/pagination-footer'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { click, find, press, render } from '@/ui/testing/render'

/**
 * Checks the footer and the arithmetic of pages, then one list in its two shapes, a table and
 * cards. Which shape appears hangs on `narrow`, which the stubbed matchMedia reads whenever it is
 * called, so a test sets it before it renders. Changing it later tells nobody, as the stub's
 * listeners do nothing. The `open` and `remove` mocks are shared as well and keep their calls from
 * test to test, so a test clears them or looks at the last call alone.
 */
let narrow = false
beforeEach(() => {
  narrow = false
  vi.stubGlobal('matchMedia', () => ({ matches: !narrow, addEventListener() {}, removeEventListener() {} }))
})

// With 21 items the third page begins and ends at 21: the range stops at the total, not at 30.
test.each([
  [2, 20, 'Showing 11 to 20 of 20 items', '2 of 2', { Previous: false, Next: true }],
  [3, 21, 'Showing 21 to 21 of 21 items', '3 of 3', { Previous: false, Next: true }],
  [1, 21, 'Showing 1 to 10 of 21 items', '1 of 3', { Previous: true, Next: false }],
])('page %i of %i items', async (currentPage, totalItems, range, position, disabled) => {
  const turn = vi.fn()
  await render(<PaginationFooter {...{ currentPage, totalItems, itemsPerPage: 10, onPageChange: turn }} />)
  expect(document.body.textContent).toContain(range)
  expect(document.body.textContent).toContain(position)
  for (const [name, off] of Object.entries(disabled))
    expect(find('button', name).hasAttribute('disabled')).toBe(off)
  // Takes whichever button is enabled, so page 2 of 2 asks for page 1, and page 1 of 3 for page 2.
  await click('button', disabled.Next ? 'Previous' : 'Next')
  expect(turn).toHaveBeenCalledExactlyOnceWith(currentPage + (disabled.Next ? -1 : 1))
})

test.each([0, 10])('%i items on pages of 10 need no footer', async (totalItems) => {
  await render(
    <PaginationFooter {...{ currentPage: 1, totalItems, itemsPerPage: 10, onPageChange: vi.fn() }} />,
  )
  expect(document.body.textContent).toBe('')
})

// An endless page needs care, since 0 * Infinity is NaN and no start to count from. An empty list
// still has one page, but its range is 0 to 0, and the page 2 asked for becomes 1.
test.each([
  ['an empty list', 2, 0, 10, { page: 1, pages: 1, first: 0, last: 0 }],
  ['a list without pages', 1, 30, Number.POSITIVE_INFINITY, { page: 1, pages: 1, first: 1, last: 30 }],
])('%s has one page', (_, page, total, pageSize, range) => {
  expect(pageRange(page, total, pageSize)).toEqual(range)
  const rows = Array.from({ length: total }, (_, at) => at)
  expect(pageRows(rows, page, pageSize)).toEqual(rows)
})

test('a page whose rows went away shows the last one that is left', async () => {
  // Five rows in twos make three pages, so page 9 falls back to the third, which holds the 5
  // alone.
  expect(pageRows([1, 2, 3, 4, 5], 9, 2)).toEqual([5])
  expect(pageRows([], 3, 2)).toEqual([])
  await render(<PaginationFooter currentPage={9} totalItems={5} itemsPerPage={2} onPageChange={vi.fn()} />)
  expect(document.body.textContent).toMatch(/Showing 5 to 5 of 5 items.*3 of 3/)
})

const open = vi.fn()
const remove = vi.fn()
/**
 * `primary` shows the name on a card, so its column is hidden there. Each callback passes on the
 * id, by which the tests tell the rows apart.
 */
const list = (
  <ResponsiveDataList
    items={[
      { id: 1, name: 'Tea', sku: 'T-1', stock: 4 },
      { id: 2, name: 'Cup', sku: 'C-1', stock: 9 },
    ]}
    rowKey={(row) => row.id}
    columns={[
      { key: 'name', header: 'Product', cell: (row) => row.name, mobile: 'hidden' },
      { key: 'sku', header: 'Stock keeping unit', mobileLabel: 'SKU', cell: (row) => row.sku },
      { key: 'stock', header: 'In stock', cell: (row) => row.stock },
    ]}
    primary={(row) => row.name}
    actions={(row) => (
      <button type="button" onClick={() => remove(row.id)}>
        Remove {row.name}
      </button>
    )}
    onRowClick={(row) => open(row.id)}
  />
)

test.each([false, true])(
  'an action in a row runs alone, the rest of the row opens it (cards: %s)',
  async (cards) => {
    narrow = cards
    open.mockClear()
    remove.mockClear()
    await render(list)
    await click('button', 'Remove Cup')
    // The button lies inside the row, yet its click must not open the row as well.
    expect([remove.mock.calls, open.mock.calls]).toEqual([[[2]], []])
    await click(cards ? 'dd' : 'td', 'T-1')
    expect(open.mock.calls).toEqual([[1]])
    // The second element that takes the focus is the row or card of Cup, so Enter opens 2.
    document.querySelectorAll<HTMLElement>('[tabindex="0"]')[1]?.focus()
    await press('Enter')
    expect(open.mock.calls).toEqual([[1], [2]])
  },
)

test.each([false, true])('a row’s buttons say whose they are (cards: %s)', async (cards) => {
  narrow = cards
  await render(
    <ResponsiveDataList
      items={['Tea', 'Cup']}
      rowKey={(name) => name}
      columns={[{ key: 'name', header: 'Product', cell: (name) => name }]}
      primary={(name) => name}
      selected={new Set()}
      onSelectedChange={vi.fn()}
      actions={(name) => (
        <>
          <Button>Edit {name}</Button>
          {name === 'Cup' && <Dialog title="Edit" onClose={vi.fn()} footer={<Button>Save</Button>} />}
        </>
      )}
    />,
  )
  // The text of the element that aria-describedby points to, or undefined where there is none.
  const describe = (element?: Element | null) =>
    document.getElementById(element?.getAttribute('aria-describedby') ?? '')?.textContent
  const boxes = document.querySelectorAll('[aria-label^="Choose this"]')
  expect([find('button', 'Edit Tea'), find('button', 'Edit Cup'), ...boxes].map(describe)).toEqual([
    'Tea',
    'Cup',
    'Tea',
    'Cup',
  ])
  // The dialog is rendered among the actions of Cup, but its buttons aren't the row's and must not
  // be described by it.
  expect(describe(find('button', 'Save'))).toBeUndefined()
})

test('the arrow keys go up and down a table’s rows, and sideways nowhere', async () => {
  await render(list)
  document.querySelector<HTMLElement>('tr[tabindex="0"]')?.focus()
  // Each key with the row that has the focus after it: sideways keys leave it where it was.
  for (const [key, row] of [
    ['ArrowDown', 2],
    ['ArrowLeft', 2],
    ['ArrowUp', 1],
    ['ArrowRight', 1],
  ] as const) {
    await press(key)
    // Enter opens the focused row, so the last call tells which one that is.
    await press('Enter')
    expect(open.mock.lastCall).toEqual([row])
  }
})

test('cards leave out hidden columns and label the others', async () => {
  narrow = true
  await render(list)
  // The first two labels belong to the first card. "SKU" comes from `mobileLabel`, while "In
  // stock" has none and falls back to its header.
  expect([...document.querySelectorAll('dt')].slice(0, 2).map((label) => label.textContent)).toEqual([
    'SKU',
    'In stock',
  ])
})

test('cards are a table before the sheets are counted', async () => {
  narrow = true
  await render(list)
  // The table has to be there once the event is over, since the browser lays out the sheets right
  // after it; act applies the change before it returns.
  act(() => void dispatchEvent(new Event('beforeprint')))
  expect(document.querySelector('table')).not.toBeNull()
  act(() => void dispatchEvent(new Event('afterprint')))
  expect(document.querySelector('table')).toBeNull()
})

test('an empty list shows what stands in for it, or its headings alone', async () => {
  const props = {
    items: [],
    columns: [{ key: 'a', header: 'Name', cell: () => '' }],
    rowKey: () => 1,
    primary: () => '',
  }
  await render(<ResponsiveDataList {...props} empty="Nothing yet" />)
  // Compares the whole text, so the headings must be gone when something stands in for the rows.
  expect(document.body.textContent).toBe('Nothing yet')
  await render(<ResponsiveDataList {...props} />)
  expect(document.body.textContent).toBe('Name')
})
