/*
 * Checks the page buttons of a short list, and near the start, middle and end of a longer one.
 */
import { expect, test } from 'vitest'
import { pageButtons } from './page-buttons'

test.each([
  [1, 5, '1 2 3 4 5'],
  [3, 10, '1 2 3 4 after 10'],
  [5, 10, '1 before 4 5 6 after 10'],
  [8, 10, '1 before 7 8 9 10'],
])('page %i of %i offers %s', (current, last, expected) => {
  expect(pageButtons(current, last).join(' ')).toBe(expected)
})
