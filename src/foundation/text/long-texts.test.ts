import { expect, test } from 'vitest'
import { protectFromSpreadsheet } from '../files/spreadsheet-text.ts'
import { isEmailAddress } from './email.ts'
import { textOfHtml } from './html.ts'

const LENGTH = 300_000

/** Each took minutes, in which a server answers nobody, with a pattern that begins anew at every character. */
test.each<[string, unknown, unknown]>([
  ['an address', isEmailAddress(`a@a${'.'.repeat(LENGTH)}@`), false],
  ['a negative number', protectFromSpreadsheet(`-${'0'.repeat(LENGTH)}x`).startsWith("'-0"), true],
  ['unclosed tags', textOfHtml('<a'.repeat(LENGTH)).length, 2 * LENGTH],
])('%s of any length is read at once', (_, result, expected) => {
  expect(result).toEqual(expected)
})
