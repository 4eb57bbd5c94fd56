/*
 * Checks that `parseBody` returns the cleaned body, or throws a 400 whose message people can read.
 */
import { expect, test } from 'vitest'
import * as z from 'zod'
import { parseBody } from './edge-function.ts'

const schema = z.object({ name: z.string('Name it.').trim(), lines: z.array(z.object({ count: z.int() })) })

test('a body is parsed and loses its unknown keys', () => {
  expect(parseBody({ body: { name: ' a ', lines: [], role: 'owner' } }, schema)).toEqual({
    name: 'a',
    lines: [],
  })
})

// `name` brings its own message in the schema; `count` has none, so the message is built from its
// path, `lines.0.count`.
test.each([
  [{ lines: [] }, 'Name it.'],
  [{ name: 'a', lines: [{ count: '1' }] }, 'lines.0.count is missing or invalid.'],
])('%j is rejected', (body, message) => {
  expect(() => parseBody({ body }, schema)).toThrow(
    expect.objectContaining({ code: 'invalid_request', status: 400, message }),
  )
})
