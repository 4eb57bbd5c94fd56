import { afterAll, expect, test, vi } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { openShop } from '../../testing/shops.ts'
import { openStandIn } from '../../testing/stand-in.ts'
import { queueCustomerMessage } from '../mail/mail.jobs.ts'

const backend = await openTestBackend()
let valid = 'first'
/**
 * Makes a new response each time, because a body can be read only once.
 */
const refused = () =>
  Response.json({ name: 'invalid_api_key', message: 'API key is invalid' }, { status: 403 })
const sent: string[] = []
/** Resend sends nothing else under a key that it has seen. */
const mailsByKey = new Map<string, string>()
/** What Twilio has taken, and whether its next answers get lost. */
const texts: { to: string; body: string; date_created: string }[] = []
/**
 * While set, a text is still taken and listed, but the sender gets this in place of a proper
 * answer.
 */
let lostAnswer: Response | null = null
const outside = await openStandIn({
  'GET /domains': () => ({ data: [] }),
  'POST /emails': ({ headers, text }) => {
    if (headers.authorization !== `Bearer ${valid}`) return refused()
    const key = headers['idempotency-key'] ?? ''
    // A new key passes, as does a known key with the same request. A known key with another
    // request gets a 409, so mails that differ must not share one.
    if ((mailsByKey.get(key) ?? text) !== text)
      return Response.json({ name: 'invalid_idempotent_request', message: 'Used before.' }, { status: 409 })
    mailsByKey.set(key, text)
    sent.push('email')
    return { id: 'mail' }
  },
  'GET /2010-04-01/Accounts/:sid': () => ({}),
  'POST /2010-04-01/Accounts/:sid/Messages.json': ({ headers, form }) => {
    if (headers.authorization !== `Basic ${btoa(`AC1:${valid}`)}`) return refused()
    sent.push('sms')
    // Noted before the answer is given, so a text whose answer got lost can be found in the list
    // of messages.
    texts.push({ to: form.To ?? '', body: form.Body ?? '', date_created: new Date().toUTCString() })
    // Cloned because both texts of a test get the same response, and its body can be read only
    // once.
    return lostAnswer?.clone() ?? {}
  },
  'GET /2010-04-01/Accounts/:sid/Messages.json': ({ query }) => ({
    messages: texts.filter(({ to }) => to === query.To),
  }),
})
routeToStandIn(backend, ['resend', 'twilio'], outside)
afterAll(() => Promise.all([backend.close(), outside.close()]))

test.each([
  ['without answering', new Response(null, { status: 504 })],
  ['and answered with half a body', new Response('{"sid": "SM')],
])('a text that Twilio took %s reaches the customer once', async (_, answer) => {
  const shop = await openShop(backend, 'Slow')
  await connectorOf(backend, shop, 'notifications-config').call('save_twilio', {
    account_sid: 'AC1',
    auth_token: valid,
    from_number: '+15551234567',
  })
  lostAnswer = answer
  // Two texts to one number, both of which have to be accounted for.
  for (const name of ['Ada', 'Ben'])
    await backend.database.query(
      `select app.queue_template($1, 'customer_welcome', null, '+15557654321', jsonb_build_object('customer_name', $2::text))`,
      [shop.id, name],
    )
  await runJobs(backend, { mayFail: true })
  lostAnswer = null
  const activity = async () =>
    (await connectorOf(backend, shop, 'notifications-config').call('recent_activity')).activity
  // The merchant reads that it will be tried again, and so has no reason to write to the customer
  // as well.
  const triedAgain = { status: 'failed', error: expect.stringMatching(/[^.]+\. It will be tried again\.$/) }
  expect(await activity()).toMatchObject([triedAgain, triedAgain])
  // Makes the retries due now instead of after their delay.
  await backend.database.query('update app.jobs set run_at = now() where store_id = $1', [shop.id])
  await runJobs(backend)
  // Two for both runs together: the second attempt finds the texts at Twilio and doesn't post them
  // again.
  expect(sent.splice(0)).toEqual(['sms', 'sms'])
  expect(await activity()).toMatchObject([{ status: 'sent' }, { status: 'sent' }])
})

test.each(['Resend', 'the mail server'])(
  'the store hears that %s refused an address, once',
  async (refuser) => {
    const shop = await openShop(backend, 'Kiosk')
    await backend.database.query(`update stores set email = 'hello@kiosk.test' where id = $1`, [shop.id])
    const letter = { to: 'adda@mail.test', subject: 'Your lamp', text: ['It is ready.'] }
    // One ready-made letter and one template, because the two are sent by different jobs and the
    // store has to hear of both.
    await queueCustomerMessage(backend.database, shop.id, letter)
    await backend.database.query(
      `select app.queue_template($1, 'order_shipped', $2, null, '{"order_number": "K-1"}')`,
      [shop.id, letter.to],
    )
    if (refuser === 'Resend') {
      const sender = { api_key: valid, from_email: 'tea@kiosk.test' }
      await connectorOf(backend, shop, 'notifications-config').call('save_resend', sender)
      const refusal = { name: 'validation_error', message: 'Invalid `to`.' }
      // Two refusals, one for each message. They are set after the account is saved, so that
      // saving it can't use one up.
      outside.failNext(Response.json(refusal, { status: 422 }), 2)
    }
    // Refuses only the customer's address, as a mail server does with 550 after RCPT TO. The
    // notice to the store still gets through.
    const sendMail: typeof backend.sendMail = (mail, identity) =>
      mail.to === letter.to
        ? Promise.reject(Object.assign(new Error('unknown'), { command: 'RCPT TO', responseCode: 550 }))
        : backend.sendMail(mail, identity)
    backend.mails.length = 0
    await runJobs({ ...backend, sendMail })
    // Anything left over becomes due and runs again, so a second notice would show up in the list
    // below.
    await backend.database.query('update app.jobs set run_at = now() where store_id = $1', [shop.id])
    await runJobs(backend)
    // The notice quotes the subject of the refused mail, which tells the two apart. They are
    // sorted because their order doesn't matter.
    expect(backend.mails.map(({ to, text }) => [to, /“(.*)”/.exec(text)?.[1]]).sort()).toEqual([
      ['hello@kiosk.test', 'Your lamp'],
      ['hello@kiosk.test', 'Your order K-1 has been shipped'],
    ])
  },
)

// The number is how many alerts the store gets. A refused `from` is the store's own setting, so
// its account is switched off. The shop sets no reply address, so a refused `reply_to` isn't its
// doing, and `attachments` says nothing about the account. The platform sends the mail in all
// three cases.
test.each([
  ['Invalid `from` field. The email address needs to follow the `email@example.com` format.', 1],
  ['Invalid `reply_to` field.', 0],
  ['Invalid `attachments` field.', 0],
])(
  'what Resend refuses for another reason than its address comes from the platform: %s',
  async (message, alerts) => {
    const shop = await openShop(backend, 'Stall')
    await backend.database.query(`update stores set email = 'hello@stall.test' where id = $1`, [shop.id])
    const sender = { api_key: valid, from_email: 'tea@stall.test' }
    await connectorOf(backend, shop, 'notifications-config').call('save_resend', sender)
    outside.failNext(Response.json({ name: 'validation_error', message }, { status: 422 }))
    backend.mails.length = 0
    await queueCustomerMessage(backend.database, shop.id, {
      to: 'leo@mail.test',
      subject: 'Your lamp',
      text: [],
    })
    await runJobs(backend)
    expect(backend.mails.filter(({ to }) => to === 'leo@mail.test')).toHaveLength(1)
    const toStore = backend.mails.filter(({ to }) => to === 'hello@stall.test').map(({ subject }) => subject)
    expect(toStore).toEqual(Array(alerts).fill(expect.stringContaining('Integration disconnected')))
  },
)

// The first code is about the store's sender number, so the text waits and goes out once Twilio is
// connected again. The second is about the customer's number, which no retry can mend, so nothing
// is sent later.
test.each([
  [21659, "The 'From' number +15551234567 is not a Twilio phone number", 'waiting', ['sms']],
  [21211, "The 'To' number is not a valid phone number", 'failed', []],
])('a text that Twilio refuses with code %i: %s', async (code, message, status, sentLater) => {
  const shop = await openShop(backend, 'Buoy')
  const { call } = connectorOf(backend, shop, 'notifications-config')
  const connect = () =>
    call('save_twilio', { account_sid: 'AC1', auth_token: valid, from_number: '+15551234567' })
  await connect()
  sent.length = 0
  outside.failNext(Response.json({ code, message, status: 400 }, { status: 400 }))
  await backend.database.query(
    `select app.queue_template($1, 'customer_welcome', null, '+15557654321', '{"customer_name": "Kim"}')`,
    [shop.id],
  )
  await runJobs(backend, { mayFail: true })
  const { activity } = await call('recent_activity')
  expect(activity).toMatchObject([{ status, error: expect.stringContaining(message) }])
  // Connecting again is what a waiting text needs; the hour then makes its next attempt due.
  await connect()
  await moveClock(backend, '1 hour')
  await runJobs(backend)
  expect(sent).toEqual(sentLater)
})

test('of the texts that waited, a customer gets those that are still true', async () => {
  const shop = await openShop(backend, 'Late')
  const connect = () =>
    connectorOf(backend, shop, 'notifications-config').call('save_twilio', {
      account_sid: 'AC1',
      auth_token: valid,
      from_number: '+15551234567',
    })
  await connect()
  texts.length = 0
  // One refusal is enough: the texts queued after it have to wait as well until `connect` runs
  // again.
  outside.failNext(Response.json({ code: 21659, message: 'Not a Twilio number' }, { status: 400 }))
  const [order] = await backend.database.query<{ id: string }>(
    `insert into online_orders (store_id, order_number, total_amount, customer_phone)
     values ($1, 'L-1', 7, '+15557654321') returning id`,
    [shop.id],
  )
  await runJobs(backend, { mayFail: true })
  // The jobs run after each step, so that the texts have had an attempt before the order moves on.
  // Only later attempts are checked for being outdated.
  for (const status of ['processing', 'shipped']) {
    await backend.database.query('select app.move_order($1, $2)', [order?.id, status])
    await runJobs(backend, { mayFail: true })
  }
  await connect()
  await moveClock(backend, '1 hour')
  await runJobs(backend)
  // The order is shipped by now, so its confirmation is past and is skipped, while the news of the
  // shipping still holds.
  expect(texts.map(({ body }) => body)).toEqual(['Late: your order L-1 has been shipped.'])
})

test('a mail that was sent is not repeated because there was no room to note it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const shop = await openShop(backend, 'Full')
  const activity = 'alter table customer_message_activity'
  // `not valid` spares the rows that earlier tests left with this status, but new ones are still
  // checked. Only the note of a success fails, after the mail has gone out.
  await backend.database.query(`${activity} add constraint no_room check (status <> 'sent') not valid`)
  await backend.database.query(
    `select app.queue_template($1, 'customer_welcome', 'eve@mail.test', null, '{"customer_name": "Eve"}')`,
    [shop.id],
  )
  // The second round would mail Eve again if the failed note had made the job fail.
  for (const _ of ['sent', 'again']) {
    await runJobs(backend, { mayFail: true })
    await backend.database.query('update app.jobs set run_at = now() where store_id = $1', [shop.id])
  }
  // The database is shared, so later tests couldn't record a sent message with this in place.
  await backend.database.query(`${activity} drop constraint no_room`)
  expect(backend.mails.filter(({ to }) => to === 'eve@mail.test')).toHaveLength(1)
})

test('after a refused key mails come from the platform, texts wait, and the store is told once', async () => {
  const shop = await openShop(backend, 'Leaf')
  sent.length = 0
  const { call } = connectorOf(backend, shop, 'notifications-config')
  const connectTexts = () =>
    call('save_twilio', { account_sid: 'AC1', auth_token: valid, from_number: '+15551234567' })
  const connectMail = () => call('save_resend', { api_key: valid, from_email: 'tea@leaf.test' })
  // Each order brings one mail and one text, its confirmation by both channels.
  const order = async () => {
    await backend.database.query(
      `insert into online_orders (store_id, order_number, total_amount, customer_email, customer_phone)
       values ($1, gen_random_uuid(), 7, 'ada@mail.test', '+15557654321')`,
      [shop.id],
    )
    await runJobs(backend, { mayFail: true })
  }
  const statuses = async () =>
    (await call('recent_activity')).activity
      .map((row: { channel: string; status: string }) => row.status)
      .sort()
  await connectTexts()
  await connectMail()
  await order()
  expect(sent.splice(0).sort()).toEqual(['email', 'sms'])

  valid = 'second'
  // The first order meets the refusal, the second finds both senders already switched off.
  for (const _ of ['found out', 'known']) await order()
  expect(sent).toEqual([])
  expect(backend.mails.filter(({ to }) => to === 'ada@mail.test')).toHaveLength(2)
  // Three orders make six messages. Both of the first order and the two later mails are sent, the
  // latter by the platform; the two later texts wait.
  expect(await statuses()).toEqual(['sent', 'sent', 'sent', 'sent', 'waiting', 'waiting'])
  const alerts = await backend.database.query(
    `select from transactional_notification_logs where store_id = $1 and trigger_key = 'integration_disconnected'`,
    [shop.id],
  )
  // One for Resend and one for Twilio, although two orders were affected.
  expect(alerts).toHaveLength(2)
  // A test message isn't kept.
  expect(await call('test_sms', { to: '+15557654321' })).toMatchObject({
    ok: false,
    error: expect.stringMatching(/No message was sent/),
  })

  // Three days without a connection must not make the waiting texts give up.
  await moveClock(backend, '3 days')
  await runJobs(backend, { mayFail: true })
  await connectTexts()
  await connectMail()
  await moveClock(backend, '61 minutes')
  await runJobs(backend)
  await order()
  // The two texts that waited, and the new order's mail and text. The mails that the platform sent
  // meanwhile aren't repeated.
  expect(sent.sort()).toEqual(['email', 'sms', 'sms', 'sms'])
})

test('an account that has sent all it may leaves the mail to the platform, and goes on afterwards', async () => {
  const shop = await openShop(backend, 'Busy')
  const { call } = connectorOf(backend, shop, 'notifications-config')
  await call('save_resend', { api_key: valid, from_email: 'tea@busy.test' })
  const providers = async () => {
    await backend.database.query(
      `select app.queue_template($1, 'customer_welcome', 'ada@busy.test', null, '{}')`,
      [shop.id],
    )
    await runJobs(backend)
    return (await call('recent_activity')).activity.map((row: { provider: string }) => row.provider)
  }
  // The status is that of a short rest, but the name says that the quota is used up. The mail then
  // goes through the platform and the account stays switched on.
  outside.failNext(
    Response.json(
      { name: 'monthly_quota_exceeded', message: 'You have reached your monthly email quota.' },
      { status: 429, headers: { 'retry-after': '600' } },
    ),
  )
  expect(await providers()).toEqual(['platform'])
  // The list holds both mails by now: the first by the platform, the second by Resend again.
  expect((await providers()).sort()).toEqual(['platform', 'resend'])
})

test('after a restored backup, which gives ids out again, customers get their mails', async () => {
  const shop = await openShop(backend, 'Restored')
  const { call } = connectorOf(backend, shop, 'notifications-config')
  await call('save_resend', { api_key: valid, from_email: 'tea@restored.test' })
  sent.splice(0)
  for (const name of ['Ada', 'Ben']) {
    await backend.database.query('alter table app.jobs alter column id restart with 1000000')
    await backend.database.query(
      `select app.queue_template($1, 'customer_welcome', $2 || '@restored.test', null, '{}')`,
      [shop.id, name],
    )
    await runJobs(backend)
  }
  expect(sent).toEqual(['email', 'email'])
})
