import { expect, onTestFinished, test } from 'vitest'
import { openTestDatabase } from '../../testing/database.ts'

test('a JSON parameter may be a value or its text, on either database', async () => {
  const { database, close } = await openTestDatabase('none')
  onTestFinished(close)
  const rows = await database.query('select $1::jsonb as value, $2::jsonb as text, $3::json as quoted', [
    { a: [1] },
    '{"a":[1]}',
    '"word"',
  ])
  expect(rows).toEqual([{ value: { a: [1] }, text: { a: [1] }, quoted: 'word' }])
})
