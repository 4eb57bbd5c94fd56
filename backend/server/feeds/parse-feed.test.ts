/*
 * Checks that a JSON feed gives the same records whether it is indented or on one line, and that
 * malformed text is refused, not read in part.
 */
import { expect, test } from 'vitest'
import { parseFeed } from './parse-feed.ts'

/**
 * Quotes, brackets and a backslash inside a string must not count as structure.
 */
const tea = { sku: 'A"}]\\', variants: [{ price: 1 }, { price: 2 }] }
const mug = { sku: 'B', __proto: null, '': 0 }

test.each([
  [
    [tea, mug],
    [tea, mug],
  ],
  [{ data: { note: [{ id: 1 }], products: [tea, mug] } }, [tea, mug]],
  [{ items: [[tea], 7, mug] }, [[tea], 7, mug]],
  [[{}], [{}]],
])('the records of %j', async (document, records) => {
  expect(await parseFeed(JSON.stringify(document, null, 1), 'json')).toEqual(records)
  expect(await parseFeed(JSON.stringify(document), 'json')).toEqual(records)
})

test.each([
  '[{"sku":"A"}{"sku":"B"}]',
  '[{"sku":"A"},]',
  '[{"sku":"A"}',
  '[{"sku":"A"}]]',
  '[{"sku":"A]',
  '[{"sku":"A"}}, {"sku":"B"}]',
  `[${'{"a":['.repeat(5000)}`,
])('%.30s is no JSON', async (text) => {
  await expect(parseFeed(text, 'json')).rejects.toThrow('The feed is not valid JSON.')
})
