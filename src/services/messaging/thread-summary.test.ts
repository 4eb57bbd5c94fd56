/*
 * Checks where a changed thread ends up in a loaded list of two, and when it leaves or stays out.
 * Each case gives the thread's new state, the filters of the list and the expected order as joined
 * ids, so "ba" means that b now comes before a.
 */
import { expect, test } from 'vitest'
import { placeThread, type ThreadFilters, type ThreadSummary } from './thread-summary'

const thread = (id: string, year: number, fields: Partial<ThreadSummary> = {}) =>
  ({
    id,
    lastMessageTime: `${year}-01-01`,
    isPinned: false,
    status: 'active',
    unreadCount: 0,
    ...fields,
  }) as ThreadSummary

test.each<[string, ThreadSummary, ThreadFilters, string]>([
  ['a new message moves it up', thread('b', 2024), {}, 'ba'],
  ['a pinned one leads however old', thread('c', 2001, { isPinned: true }), {}, 'cab'],
  ['an archived one leaves', thread('a', 2023, { isArchived: true }), {}, 'b'],
  [
    'a resolved one leaves the active list',
    thread('a', 2023, { status: 'resolved' }),
    { status: 'active' },
    'b',
  ],
  ['one just read stays in the unread list', thread('a', 2023), { unread: true }, 'ab'],
  ['one that is not archived stays out of the archive', thread('c', 2024), { archived: true }, 'ab'],
])('%s', (_, changed, filters, order) => {
  // The list starts as "ab". A changed a or b replaces its loaded copy, while c is new to the list
  // and has to pass the stricter test for entering.
  const list = placeThread([thread('a', 2023), thread('b', 2022)], changed, filters)
  expect(list.map(({ id }) => id).join('')).toBe(order)
})
