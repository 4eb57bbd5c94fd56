/*
 * Pins down how query parameters are converted and how a listener learns of a lost connection.
 * Each test opens its own database and registers its closing at once, so that a failed assertion
 * still closes it.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { openTestDatabase } from '../../testing/database.ts'

test('a JSON parameter may be a value or its text, on either database', async () => {
  const { database, close } = await openTestDatabase('none')
  onTestFinished(close)
  // Strings count as JSON text already, so the second must arrive as an object, and a plain word
  // needs quotes of its own.
  const rows = await database.query('select $1::jsonb as value, $2::jsonb as text, $3::json as quoted', [
    { a: [1] },
    '{"a":[1]}',
    '"word"',
  ])
  expect(rows).toEqual([{ value: { a: [1] }, text: { a: [1] }, quoted: 'word' }])
})

test('a point in time may be a Date or its text, on either database', async () => {
  const { database, close } = await openTestDatabase('none')
  onTestFinished(close)
  const time = '2026-03-01T21:30:00.000Z'
  // The day depends on the session's time zone: 21:30 UTC is still 1 March, while a zone three
  // hours ahead would give 2 March.
  expect(
    await database.query(
      'select $1::timestamptz as value, $2::timestamptz as text, $1::timestamptz::date as day',
      [new Date(time), time],
    ),
  ).toEqual([{ value: time, text: time, day: '2026-03-01' }])
})

test('a parameter that is left out is null, on either database', async () => {
  const { database, close } = await openTestDatabase('none')
  onTestFinished(close)
  expect(await database.query('select $1::text as value', [undefined])).toEqual([{ value: null }])
})

// The embedded database has no connection to lose.
test.runIf(process.env.TEST_DATABASE_URL)(
  'whoever listens is told when notifications were lost',
  async () => {
    const { database, close } = await openTestDatabase('none')
    onTestFinished(close)
    const notifications: string[] = []
    await database.listen(
      'news',
      (payload) => notifications.push(payload),
      () => notifications.push('gap'),
    )
    // Ends the listening session from the server's side. The pattern is anchored at the start, so
    // this statement, which begins with `select`, doesn't match itself.
    await database.query(
      `select pg_terminate_backend(pid) from pg_stat_activity where datname = current_database() and query ilike 'listen%'`,
    )
    // Waiting for the gap comes first, since a notification sent before the listener is back would
    // be lost.
    await vi.waitFor(() => expect(notifications).toEqual(['gap']), 5000)
    await database.query(`select pg_notify('news', 'after it')`)
    await vi.waitFor(() => expect(notifications).toEqual(['gap', 'after it']))
  },
)
