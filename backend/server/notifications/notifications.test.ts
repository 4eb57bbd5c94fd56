import { createECDH, createPublicKey, randomBytes } from 'node:crypto'
import { decodeJwt, jwtVerify } from 'jose'
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { generateRequestDetails } from 'web-push'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addEmployee, openShop, type Shop, sessionToken } from '../../testing/shops.ts'
import { openStandIn, type StandIn } from '../../testing/stand-in.ts'
import { dailySummary } from './notifications.jobs.ts'
import { vapidKeys } from './vapid-keys.ts'

vi.mock('web-push', { spy: true })

let backend: TestBackend
let shop: Shop
let pushService: StandIn

beforeAll(async () => {
  backend = await openTestBackend()
})
beforeEach(async () => {
  shop = await openShop(backend, 'Corner')
  await sql(`select app.provision_store($1, 'retail')`)
  // The mail checks expect this address, and the time zone has to match the one that the daily
  // summary test moves the clock in.
  await sql(
    `update stores set email = 'shop@corner.example', currency = 'KES', timezone = 'UTC' where id = $1`,
  )
  pushService = await openStandIn()
  backend.mails.length = 0
})
afterEach(async () => {
  await sql('update stores set is_active = false where id = $1')
  await pushService.close()
})
afterAll(() => backend.close())

/**
 * The shop's id is always `$1`, so further values start at `$2`. Statements that do not use `$1`
 * go to `backend.database.query` directly, because Postgres refuses a parameter that the text does
 * not mention.
 */
const sql = (text: string, ...values: unknown[]) => backend.database.query(text, [shop.id, ...values])
/**
 * Reading also empties the list, so a second call in a test returns only what was mailed since the
 * first.
 */
const subjects = () => backend.mails.splice(0).map(({ subject }) => subject)
const callPush = (token: string, body: object) =>
  backend.client(token).functions.invoke('push-notifications', { body: { storeId: shop.id, ...body } })

function subscribe(token: string, endpoint = `${pushService.httpsUrl}/owner`) {
  const keys = {
    p256dh: createECDH('prime256v1').generateKeys('base64url'),
    auth: randomBytes(16).toString('base64url'),
  }
  return callPush(token, { action: 'subscribe', subscription: { endpoint, keys } })
}

/**
 * Sells one unit from a stock of one, which leaves 0, and then runs the jobs so that the resulting
 * messages are out when it returns.
 */
async function sellLastUnit(name: string) {
  const client = backend.client(shop.token)
  const { data } = await client
    .rpc('create_product_with_variants', {
      p_store_id: shop.id,
      p_product: { name },
      p_variants: [{ sku: name, price: 250, cost_price: 100, stock: 1 }],
    })
    .throwOnError()
  const items = [{ variant_id: data.variant_ids[0], quantity: 1, price: 250, item: { name } }]
  await client
    .rpc('create_pos_sale', { p_store_id: shop.id, p_payload: { total: 250, payment_method: 'cash', items } })
    .throwOnError()
  await runJobs(backend)
}

test('selling the last unit mails and pushes, each until it is switched off', async () => {
  await subscribe(shop.token)
  await sellLastUnit('Mug')
  expect(backend.mails).toMatchObject([{ to: 'shop@corner.example', subject: 'Out of stock: Mug' }])
  expect(pushService.requests).toMatchObject([{ headers: { 'content-encoding': 'aes128gcm' } }])

  // A push service checks the signature against the key that the browser subscribed with.
  const point = Buffer.from(vapidKeys(backend.keys).publicKey, 'base64url')
  // The 65 bytes are a one-byte prefix, then x in bytes 1 to 32 and y in bytes 33 to 64. A JWK
  // wants the two halves separately.
  const [x, y] = [point.subarray(1, 33), point.subarray(33)].map((half) => half.toString('base64url'))
  const token = pushService.requests[0]?.headers.authorization?.match(/t=([^,]+)/)?.[1] ?? ''
  // This rejects on a wrong signature or audience, so it needs no `expect`. The audience is the
  // origin of the endpoint, without its path.
  await jwtVerify(token, createPublicKey({ format: 'jwk', key: { kty: 'EC', crv: 'P-256', x, y } }), {
    audience: pushService.httpsUrl,
  })

  await sql(
    `insert into merchant_notification_prefs (store_id, event_key, email_enabled) values ($1, 'out_of_stock', false)`,
  )
  await sellLastUnit('Cup')
  // Mail stays off from the row inserted above, so from here on neither channel is left.
  await sql('update merchant_notification_prefs set push_enabled = false where store_id = $1')
  await sellLastUnit('Jug')
  // Mug sent the one mail. Mug and Cup sent the two pushes, and Jug added nothing to either.
  expect(backend.mails).toHaveLength(1)
  expect(pushService.requests).toHaveLength(2)
})

test('the owner hears of a store that shows shoppers no address', async () => {
  // The update blanks the store's own address and returns the owner's in the same statement, which
  // is the recipient to expect.
  const [owner] = await sql(
    `update stores s set email = '' from users u where s.id = $1 and u.id = s.owner_id returning u.email`,
  )
  await sellLastUnit('Vase')
  expect(backend.mails).toMatchObject([{ to: owner?.email, subject: 'Out of stock: Vase' }])
})

test('a browser gets no pushes once its sign-in has ended, until its person signs in there again', async () => {
  const endpoint = `${pushService.httpsUrl}/lost`
  // Returns the running total of pushes, not the number added, so an unchanged result means that
  // the latest summary was not pushed.
  const summaries = async () => {
    await sql(`select app.notify($1, 'daily_summary')`)
    await runJobs(backend)
    return pushService.requests.length
  }
  await subscribe(shop.token, endpoint)
  expect(await summaries()).toBe(1)
  // Raised without running the jobs, so this push is still waiting when the session is deleted.
  // `sendPush` looks the session up at the time of sending, and so both this one and the next are
  // dropped.
  await sql(`select app.notify($1, 'daily_summary')`)
  const session = String(decodeJwt(shop.token).session_id)
  await backend.database.query('delete from auth.sessions where id = $1', [session])
  expect(await summaries()).toBe(1)

  // Only the endpoint is sent here, so a push after resuming depends on the encryption keys stored
  // by the first `subscribe`.
  const resume = (token: string) => callPush(token, { action: 'resume', subscription: { endpoint } })
  // Another person's sign-in in the same browser must not revive the owner's subscription: the
  // total stays at 1 until the owner has a new session.
  await resume(await addEmployee(backend, shop, 'cashier'))
  expect(await summaries()).toBe(1)
  await resume(await sessionToken(backend, shop.ownerId))
  expect(await summaries()).toBe(2)
})

test('a push names its store only to people who work in several', async () => {
  await subscribe(shop.token)
  const opened = async () => {
    await sql(`select app.notify($1, 'daily_summary')`)
    await runJobs(backend)
    // The second argument is the JSON text of the push, as `sendPush` passes it before encryption.
    return JSON.parse(String(vi.mocked(generateRequestDetails).mock.lastCall?.[1])).clickAction
  }
  expect(await opened()).toBe('/reports')
  const other = await openShop(backend, 'Second')
  // The same person now owns two stores, so the link has to say which one it means and carries the
  // page as an encoded parameter.
  await backend.database.query('update stores set owner_id = $1 where id = $2', [shop.ownerId, other.id])
  expect(await opened()).toBe(`/dashboard-redirect?store=${shop.id}&redirect=%2Freports`)
})

test('backdated rows send nothing, and rows added together send one mail', async () => {
  await sql(`select app.notify($1, 'new_review', at => now() - interval '1 day')`)
  // One statement adds 40 rows, which must end up in a single mail that gives their number.
  await sql(
    `insert into transactional_notification_logs (store_id, trigger_key) select $1, 'low_stock' from generate_series(1, 40)`,
  )
  await runJobs(backend)
  // The exact list covers both cases: the review from a day ago has no mail, and the 40 rows have
  // one.
  expect(subjects()).toEqual(['Low stock (40)'])
})

test('no push goes to former or deactivated staff, to a private address or to an expired subscription', async () => {
  // The address is refused when subscribing, so nothing is stored that a later push could go to.
  expect((await subscribe(shop.token, 'https://10.0.0.1/push')).error).not.toBeNull()
  await subscribe(await addEmployee(backend, shop, 'cashier'), `${pushService.httpsUrl}/cashier`)
  await sql(`update user_stores set is_active = false where store_id = $1 and role = 'cashier'`)
  await subscribe(await addEmployee(backend, shop, 'manager'), `${pushService.httpsUrl}/manager`)
  // The cashier lost the link to the store, whereas the manager keeps it and has the account
  // itself switched off. Both subscribed while they still had access.
  await sql(
    `update users set status = 'inactive'
     where id in (select user_id from user_stores where store_id = $1 and role = 'manager')`,
  )
  await subscribe(shop.token)
  const testPush = await callPush(shop.token, { data: { title: 'Test', body: 'Hello' } })
  expect(testPush.data).toEqual({ success: true, sent: 1 })

  // The 410 answers the push for the first event, whereupon `sendPush` deletes the subscription
  // and the second event finds none. The two requests expected below are the test push and that
  // first event.
  pushService.failNext(new Response('', { status: 410 }))
  for (const event of ['new_review', 'low_review']) {
    await sql('select app.notify($1, $2)', event)
    await runJobs(backend)
  }
  expect(pushService.requests.map(({ path }) => path)).toEqual(['/owner', '/owner'])
})

// The second value is null for no answer at all, and otherwise says whether the store's message is
// an internal note. A note is not a reply, so the reminder still comes.
test.each([
  ['nobody replies', null, 1],
  ['there is only an internal note', true, 1],
  ['the store replies', false, 0],
])('two hours after two messages, if %s', async (_, isNote, reminders) => {
  const [thread] = await sql('insert into ecommerce_message_threads (store_id) values ($1) returning id')
  const write = (sender: string, note: boolean) =>
    sql(
      `insert into ecommerce_messages (store_id, thread_id, sender_type, is_internal_note, message_content)
       values ($1, $2, $3, $4, 'Hello')`,
      thread?.id,
      sender,
      note,
    )
  await write('customer', false)
  await write('customer', false)
  if (isNote !== null) await write('store', isNote)
  await runJobs(backend)
  // Two messages in one thread give one mail. Reading the subjects here clears them, so the check
  // after two hours sees only the reminder.
  expect(subjects()).toEqual(['New customer message'])
  await moveClock(backend, '2 hours')
  await runJobs(backend)
  expect(subjects()).toEqual(Array(reminders).fill('Unanswered message'))
})

test("the morning's summary gives yesterday's takings, and a day without sales gets none", async () => {
  // Starting at noon in the shop's zone keeps each one-day step well inside the next calendar day.
  await moveClock(backend, { to: '12:00', zone: 'UTC' })
  await runJobs(backend, { schedules: [dailySummary] })
  await sellLastUnit('Mug')
  // Dates the sale by the moved clock, so that it counts as yesterday's after one step.
  await sql('update sales set created_at = app.now() where store_id = $1')
  backend.mails.length = 0
  // The first morning looks back on one sale of 250, the second on a day without sales, so two
  // runs leave one mail.
  for (let day = 0; day < 2; day++) {
    await moveClock(backend, '1 day')
    await runJobs(backend, { schedules: [dailySummary] })
  }
  expect(backend.mails).toMatchObject([
    { subject: 'Daily summary', text: expect.stringMatching(/till yesterday: 1, totalling .*250\.00/) },
  ])
})
