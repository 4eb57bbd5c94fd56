/*
 * Runs `acceptFiles` on small files made in memory and compares both what is taken and the words
 * of the refusal. The limit is 1000 bytes throughout, which only the file of 2000 exceeds.
 */
import { expect, test } from 'vitest'
import { acceptFiles } from '@/ui/file-rules'

const file = (name: string, type: string, size = 10) => new File(['x'.repeat(size)], name, { type })
const PICTURE = file('cup.png', 'image/png')
/**
 * Without a type, only the ending can match, and only if case is ignored.
 */
const SHEET = file('STOCK.CSV', '')

test.each([
  [
    'a kind named by its ending, in any case',
    '.csv,.xlsx',
    [SHEET, PICTURE],
    true,
    [SHEET],
    /cup\.png is not of a kind/,
  ],
  ['a family of kinds', 'image/*', [PICTURE, SHEET], true, [PICTURE], /STOCK\.CSV is not of a kind/],
  ['anything', '', [PICTURE, SHEET], true, [PICTURE, SHEET], /^$/],
  ['too large a file', '', [file('big.pdf', 'application/pdf', 2000)], true, [], /big\.pdf is larger than/],
  ['more files than one', '', [PICTURE, SHEET], false, [PICTURE], /Only one file/],
])('%s', (_, accept, given, multiple, taken, refusal) => {
  const result = acceptFiles(given, { accept, maxBytes: 1000, multiple })
  expect(result.files).toEqual(taken)
  expect(result.refusal).toMatch(refusal)
})
