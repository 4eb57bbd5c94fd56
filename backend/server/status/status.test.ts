/*
 * Runs the status monitor against a test database whose clock is moved by hand, and checks what
 * follows for incidents, mails, daily uptime and the log of system errors. The first test breaks a
 * service by renaming one of its tables and depends on the exact minutes between its steps.
 * Backend and operator are shared by all tests here, so rows and the moved clock carry over from
 * one test to the next.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addOperator, type TestOperator } from '../../testing/operators.ts'
import { postAs } from '../../testing/post-as.ts'
import { openShop } from '../../testing/shops.ts'
import { monitorStatus } from './status.jobs.ts'

let backend: TestBackend
let operator: TestOperator

beforeAll(async () => {
  backend = await openTestBackend()
  // This capability lets the operator call the status and error functions; the last test shows
  // that another one doesn't.
  operator = await addOperator(backend, ['observability'])
})
afterAll(() => backend.close())

const rpc = async (name: string, body = {}) =>
  (await postAs(backend, operator.token, `rest/v1/rpc/${name}`, body)).body
const checks = () => backend.database.query('select overall from api_status_checks order by checked_at')

/**
 * Moves the clock on by the given time, lets only the monitor run, and returns all incidents,
 * resolved ones included.
 */
async function incidentsAfter(time: string) {
  await moveClock(backend, time)
  await runJobs(backend, { schedules: [monitorStatus] })
  return backend.database.query('select * from status_incidents')
}

test('a failing probe opens, publishes and resolves an incident', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await moveClock(backend, { to: '06:00', zone: 'UTC' })
  await incidentsAfter('1 minute')
  // At 06:02 the check of 06:01 is less than 270 seconds old, so the job skips this minute and a
  // single check remains.
  await incidentsAfter('1 minute')
  expect(await checks()).toEqual([{ overall: 'ok' }])

  await backend.database.query('alter table wishlists rename to wishlists_gone')
  // 06:06 is 300 seconds after the first check, so the second one runs and fails. One failure
  // alone opens no incident.
  expect(await incidentsAfter('4 minutes')).toEqual([])
  expect(await rpc('status_daily_uptime')).toMatchObject([{ total: 2, ok_count: 1, worst: 'ok' }])
  // The second failure in a row, at 06:11, opens an unpublished incident; the third, at 06:16,
  // publishes it and mails the operator.
  expect(await incidentsAfter('5 minutes')).toMatchObject([
    { auto_created: true, published: false, affected_workers: ['cart-wishlist'], severity: 'minor' },
  ])
  expect(await incidentsAfter('5 minutes')).toMatchObject([{ published: true, resolved_at: null }])
  expect(backend.mails).toMatchObject([{ to: operator.email, subject: 'Partial outage' }])

  await backend.database.query('alter table wishlists_gone rename to wishlists')
  expect(await incidentsAfter('5 minutes')).toMatchObject([
    { status: 'resolved', resolved_at: expect.any(String) },
  ])
  // Five checks so far: 06:01 and 06:21 were ok, the three between them were not.
  expect(await rpc('status_daily_uptime')).toMatchObject([{ total: 5, ok_count: 2, worst: 'degraded' }])

  // The next check comes at 06:36. The two that were missed, at 06:26 and 06:31, are entered as
  // down, which makes eight checks with three ok.
  await incidentsAfter('15 minutes')
  expect(await checks()).toMatchObject([
    {},
    {},
    {},
    {},
    {},
    { overall: 'down' },
    { overall: 'down' },
    { overall: 'ok' },
  ])
  expect(await rpc('status_daily_uptime')).toMatchObject([{ total: 8, ok_count: 3, worst: 'down' }])

  await incidentsAfter('91 days')
  // Although 90 days are asked for, 31 rows are expected.
  expect(await rpc('status_daily_uptime', { p_days: 90 })).toHaveLength(31)
})

test('reopening an error that has come back joins the two rows', async () => {
  // Same source and message each time, so that repeated reports count as occurrences of one error.
  const report = () => rpc('log_system_error', { p_source: 'edge:x', p_message: 'Boom' })
  await report()
  await report()
  const [{ id }] = await rpc('list_system_errors')
  await rpc('resolve_system_error', { p_id: id })
  expect(await rpc('system_error_summary')).toEqual({
    unique_unresolved: 0,
    total_occurrences: 0,
    top_source: null,
  })
  // The first row is resolved, so this report starts a second one. Reopening the first must leave
  // a single unresolved row with 2 + 1 = 3 occurrences.
  await report()
  await rpc('resolve_system_error', { p_id: id, p_resolved: false })
  expect(await rpc('list_system_errors', { p_resolved: true })).toEqual([])
  expect(await rpc('system_error_summary')).toEqual({
    unique_unresolved: 1,
    total_occurrences: 3,
    top_source: 'edge:x',
  })
})

test('merchants and operators without the capability or the code are refused', async () => {
  // A merchant, an operator with a different capability, and one with every capability who hasn't
  // been verified.
  const strangers = [
    await openShop(backend, 'Corner'),
    await addOperator(backend, ['merchant_admin']),
    await addOperator(backend, ['all'], { verified: false }),
  ]
  const requests: [string, object?][] = [
    ['functions/v1/status-monitor'],
    ['functions/v1/status-notify'],
    ['functions/v1/quarro-admin'],
    ['rest/v1/status_incidents', { title: 'Fake' }],
    ['rest/v1/rpc/status_daily_uptime'],
    ['rest/v1/rpc/list_system_errors'],
    ['rest/v1/rpc/system_error_summary'],
    ['rest/v1/rpc/resolve_system_error', { p_id: operator.id }],
  ]
  for (const { token } of strangers)
    for (const [path, body] of requests)
      expect((await postAs(backend, token, path, body)).status, path).toBe(403)
})
