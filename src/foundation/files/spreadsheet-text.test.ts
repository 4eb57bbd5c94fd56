/*
 * Checks that a text a spreadsheet would run gains one apostrophe on writing and loses just that
 * one on reading, while plain numbers stay bare.
 */
import { expect, test } from 'vitest'
import { protectFromSpreadsheet, readProtectedText } from './spreadsheet-text.ts'

// '=1 needs a second apostrophe: reading takes one off, and would otherwise return =1.
test.each([
  ['=HYPERLINK("http://x.test")', "'="],
  ['+254 700 000 000', "'+"],
  ['@SUM(A1)', "'@"],
  ['\t=1', "'\t"],
  ['\r=1', "'\r"],
  ['-2+3', "'-"],
  ['- without sugar', "'-"],
  ["'=1", "''="],
  ['-12.5', '-1'],
  ['-.5', '-.'],
  ["'s Morgens", "'s"],
  ['-', '-'],
  ['1=1', '1='],
  ['', ''],
])('%j begins with %j in a file, and is read back as it was', (text, beginning) => {
  const cell = protectFromSpreadsheet(text)
  expect(cell.startsWith(beginning)).toBe(true)
  expect(readProtectedText(cell)).toBe(text)
})

test('a code that another program has written as a formula is read without it', () => {
  expect(readProtectedText('="0045"')).toBe('0045')
})
