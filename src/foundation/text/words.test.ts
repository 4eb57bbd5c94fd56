/*
 * Checks that a full stop is added only where closing punctuation is missing, and that outer
 * blanks go.
 */
import { expect, test } from 'vitest'
import { asSentence } from './words'

test.each([
  ['Pictures are missing', 'Pictures are missing.'],
  ['Net 20 KES to Kiln Works Ltd.', 'Net 20 KES to Kiln Works Ltd.'],
  ['Is this yours? ', 'Is this yours?'],
])('another sentence can follow "%s"', (typed, sentence) => {
  expect(asSentence(typed)).toBe(sentence)
})
