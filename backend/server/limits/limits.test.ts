/*
 * Runs the request limits against a test backend with two shops and an operator who may watch the
 * platform. The tests build on each other: the write limit of 5 set in the first one still holds
 * when a later one turns on enforcement, and the last one relies on both. Each test that counts
 * writes begins a new minute first, so that earlier writes don't weigh on it.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addOperator, type TestOperator } from '../../testing/operators.ts'
import { postAs } from '../../testing/post-as.ts'
import { openShop, type Shop } from '../../testing/shops.ts'
import { saveRequestCounts } from './limits.jobs.ts'
import { requestCounterOf } from './request-counter.ts'

let backend: TestBackend
let operator: TestOperator
let busy: Shop
let quiet: Shop

beforeAll(async () => {
  backend = await openTestBackend()
  operator = await addOperator(backend, ['observability'])
  busy = await openShop(backend, 'Busy')
  quiet = await openShop(backend, 'Quiet')
})
afterAll(() => backend.close())

const rpc = (name: string, body = {}, token = operator.token) =>
  postAs(backend, token, `rest/v1/rpc/${name}`, body)
const save = (body: object) => rpc('platform_set_throttle_config', body)
/**
 * The store written to and the one named as context are separate, so that a test can let them
 * differ.
 */
const write = ({ token, id }: Shop, context = id) =>
  postAs(backend, token, 'rest/v1/customers', { store_id: id, name: randomUUID() }, context)

async function statusesOf(times: number, request: () => Promise<{ status: number }>) {
  const statuses = []
  // One request after another, so that the statuses stand in the order in which the writes were
  // counted.
  for (let n = 0; n < times; n++) statuses.push((await request()).status)
  return statuses
}

let minutes = 0
async function beginMinute() {
  // Steps of two stay ahead of the single minute that the first test adds by itself.
  minutes += 2
  await moveClock(backend, { to: `12:${String(minutes).padStart(2, '0')}`, zone: 'UTC' })
  // The counter takes its time and settings from the database, and would otherwise ask again only
  // after five seconds. Without this it could go on counting in the old minute.
  await requestCounterOf(backend.database).sync()
}

test('monitoring records a store over the limit and refuses nothing', async () => {
  await save({ p_write_limit: 5 })
  await beginMinute()
  expect(await statusesOf(6, () => write(busy))).toEqual(Array(6).fill(201))
  // Puts the six writes into a minute that is over before the job saves them and the metrics are
  // read.
  await moveClock(backend, '1 minute')
  await runJobs(backend, { schedules: [saveRequestCounts] })
  // Six writes against a limit of 5 are 120 percent, in one minute that exceeded it.
  expect((await rpc('platform_throttle_metrics')).body).toMatchObject([
    { store_name: 'Busy', verb_class: 'write', peak_per_min: 6, pct_of_limit: 120, exceeded_count: 1 },
  ])
})

test.each([
  [{ p_write_limit: 100_001 }, 'invalid_write_limit'],
  [{ p_read_limit: 0 }, 'invalid_read_limit'],
  [{ p_mode: 'enforce' }, 'otp_required'],
  [{ p_mode: 'enforce', p_otp_code: '000000' }, 'otp_invalid'],
])('refuses %j', async (body, message) => {
  expect((await save(body)).body).toMatchObject({ message })
})

test('only operators who watch the platform read or set the limits', async () => {
  const { token } = await addOperator(backend, ['merchant_admin'])
  // An operator with another permission and a shop's own user are both turned away from every one
  // of these.
  for (const name of ['get_throttle_config', 'set_throttle_config', 'throttle_metrics', 'saturation_metrics'])
    for (const stranger of [token, busy.token])
      expect((await rpc(`platform_${name}`, {}, stranger)).status).toBe(403)
  expect((await rpc('platform_saturation_metrics')).body).toMatchObject({ queue_depth: expect.any(Number) })
})

test("with a limit of 5, one store's sixth write gets 429 until the next minute while another's passes", async () => {
  await postAs(backend, operator.token, 'functions/v1/super-admin-otp', { action: 'send_throttle_enforce' })
  // Enforcing needs the one-time code, which is read as the six digits in the latest mail.
  const code = /\b\d{6}\b/.exec(backend.mails.at(-1)?.text ?? '')?.[0]
  expect((await save({ p_mode: 'enforce', p_otp_code: code })).body).toMatchObject({ mode: 'enforce' })
  await beginMinute()

  // The sixth write brings the count to 6, above 5, and is the first to be refused.
  expect(await statusesOf(6, () => write(busy))).toEqual([201, 201, 201, 201, 201, 429])
  const refused = await write(busy, '')
  // The wait is what remains of the minute, rounded up to whole seconds, so it is at least 1.
  expect([refused.status, Number(refused.headers.get('retry-after')) > 0]).toEqual([429, true])
  expect((await write(quiet)).status).toBe(201)
  // Refused for what they lack, not for the limit.
  for (const step of ['compute_checkout_totals', 'create_pos_sale'])
    expect((await rpc(step, { p_store_id: busy.id }, busy.token)).status).not.toBe(429)
  // Reads are counted too, but never compared with the write limit.
  const read = await postAs(backend, busy.token, 'rest/v1/rpc/resolve_branding', { p_host: 'x' }, busy.id)
  expect(read.status).toBe(200)

  // A new minute clears the counts, while enforcement stays on.
  await beginMinute()
  expect((await write(busy)).status).toBe(201)
})

test("naming another store in the header doesn't use up its limit", async () => {
  await beginMinute()
  // Six writes by the busy shop's user that name the quiet shop would exhaust its limit if the
  // header alone decided.
  await statusesOf(6, () => write(busy, quiet.id))
  // Six more carry the anonymous key in place of a user's token, and must not count against the
  // shop either.
  await statusesOf(6, () => write({ ...quiet, token: backend.keys.anon }))
  expect((await write(quiet)).status).toBe(201)
})
