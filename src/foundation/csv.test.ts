/*
 * Checks what `toCsv` writes for a single cell, then undoes the quoting by hand and expects
 * `readProtectedText` to return the original text.
 */
import { expect, test } from 'vitest'
import { toCsv } from './csv.ts'
import { readProtectedText } from './spreadsheet-text.ts'

test.each([
  ['=HYPERLINK("http://x.test")', `"'=HYPERLINK(""http://x.test"")"`],
  ['+254 700 000 000', "'+254 700 000 000"],
  ['@SUM(A1)', "'@SUM(A1)"],
  ['\t=1', "'\t=1"],
  ['\r=1', `"'\r=1"`],
  ['-2+3', "'-2+3"],
  ['- without sugar', "'- without sugar"],
  ["'=1", "''=1"],
  ['-12.5', '-12.5'],
  ["'s Morgens", "'s Morgens"],
  ['Cups, "large"\nand small', '"Cups, ""large""\nand small"'],
])('%j is safe to open in a spreadsheet, and read back as it was', (text, written) => {
  expect(toCsv([[text]])).toBe(written)
  // Takes off the outer quotes, then halves the doubled ones; the `s` flag lets the cell span
  // lines.
  const cell = written.replace(/^"(.*)"$/s, '$1').replaceAll('""', '"')
  expect(readProtectedText(cell)).toBe(text)
})
