/*
 * Checks that headerWords drops accents, makes a plural singular and copes with a million
 * combining marks.
 */
import { expect, test } from 'vitest'
import { headerWords } from './column-names'

test('a heading is read without its accents, and no number of them stops the server', () => {
  expect(headerWords('Catégories')).toBe(' category ')
  expect(headerWords(`Cate${'\u0301'.repeat(500_000)}${'\u0316'.repeat(500_000)}`)).toBe(' cate ')
})
