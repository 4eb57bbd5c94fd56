/*
 * Queues mail through TypeScript or SQL, lets runJobs work the queue, and checks what has arrived
 * in `backend.mails`. Jobs that wait or failed become due by moving the clock, after which runJobs
 * is called again. Failing servers, small allowances and the mailer that writes files come in as
 * spread copies of the backend given to runJobs, so the shared backend keeps its own settings and
 * sender. One backend serves all the tests, and between them just its list of mails and the mocks
 * are reset, so a test has to tell its own stores and mails from others.
 */
import { randomUUID } from 'node:crypto'
import { readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import PostalMime from 'postal-mime'
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { openAgency, openClientShop } from '../../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { openShop } from '../../testing/shops.ts'
import type { Backend } from '../backend.ts'
import { DatabaseAway } from '../database/connections.ts'
import { offerLink } from '../returns/offer-link.ts'
import { queueCustomerMessage, queueMail } from './mail.jobs.ts'
import { createMailer, outboxFolder } from './mail.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
// The list is emptied in place because spread copies of the backend hold the same array; a new
// array would part them from it.
afterEach(() => {
  backend.mails.length = 0
  vi.restoreAllMocks()
})
afterAll(() => backend.close())

const mail = { to: 'ada@mail.example', subject: 'Hello', text: 'Hello' }
/**
 * Rejects with an Error that carries the given fields, as an SMTP client reports a server's
 * answer. What tells a lasting refusal from a passing trouble has to work from these fields, since
 * the message is the same in each case.
 */
const failingWith = (answer: object): Backend => ({
  ...backend,
  sendMail: () => Promise.reject(Object.assign(new Error('not sent'), answer)),
})

// The last column is the number of mails that arrive once the server works again: 1 if the job
// kept trying, 0 if the refusal ended it. The response code can't decide this alone: 550 with
// "SMTP authentication is required" is retried, while 550 with "No such user" is final. Nor can a
// phrase such as "Access denied", which occurs on both sides.
test.each([
  ['is down', { code: 'ECONNECTION' }, 1],
  ['refuses our password', { command: 'AUTH PLAIN', responseCode: 535 }, 1],
  ['defers the recipient', { command: 'RCPT TO', responseCode: 450 }, 1],
  [
    'relays nothing for us yet',
    { command: 'RCPT TO', responseCode: 554, response: '554 5.7.1 <ada@mail.example>: Relay access denied' },
    1,
  ],
  [
    'wants a login first',
    { command: 'RCPT TO', responseCode: 550, response: '550 SMTP authentication is required.' },
    1,
  ],
  [
    'takes mail from those with a login only',
    {
      command: 'RCPT TO',
      responseCode: 554,
      response: '554 5.7.1 <ada@mail.example>: Recipient address rejected: Access denied',
    },
    1,
  ],
  [
    'refuses our machine',
    {
      command: 'RCPT TO',
      responseCode: 554,
      response: '554 5.7.1 <unknown[203.0.113.7]>: Client host rejected: Access denied',
    },
    1,
  ],
  [
    'lets its login send from another address only',
    {
      command: 'RCPT TO',
      responseCode: 553,
      response: '553 5.7.1 <shop@mail.example>: Sender address rejected: not owned by user mailer',
    },
    1,
  ],
  ['rejects the recipient', { command: 'RCPT TO', responseCode: 550, response: '550 5.1.1 No such user' }, 0],
  [
    'has no such recipient, and calls that a denied access',
    {
      command: 'RCPT TO',
      responseCode: 550,
      response: '550 5.4.1 Recipient address rejected: Access denied.',
    },
    0,
  ],
  [
    'relays for the domain, which has no such recipient',
    {
      command: 'RCPT TO',
      responseCode: 550,
      response:
        '550 5.1.1 <ada@mail.example>: Recipient address rejected: User unknown in relay recipient table',
    },
    0,
  ],
  [
    'rejects an address whose domain relays',
    { command: 'RCPT TO', responseCode: 550, response: '550 <ada@relay.example>: unknown user' },
    0,
  ],
])('queued mail while the server %s', async (_, answer, delivered) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  await queueMail(backend.database, mail)
  // The outage lasts twelve hours. Moving the clock after each round gives a job that was put off
  // its next turn, and leaves it due when the working backend takes over below.
  for (let hour = 0; hour < 12; hour++) {
    await runJobs(failingWith(answer), { mayFail: true })
    await moveClock(backend, '1 hour')
  }
  await runJobs(backend)
  // With 0 this expects an empty list, with 1 exactly one mail, so a mail delivered twice would
  // fail as well.
  expect(backend.mails).toEqual(Array(delivered).fill(mail))
})

// Adding the customer makes the store write to them. The message leaves, then the note of it in
// customer_message_activity fails once. The note has to be repeated without sending the message
// again.
test('a message is sent once, though the database was away when that was to be noted', async () => {
  const { database } = backend
  const { id, token } = await openShop(backend, 'Kiosk')
  const customer = { id: randomUUID(), store_id: id, name: 'Ada', email: mail.to }
  await backend.client(token).from('customers').insert(customer).throwOnError()
  // Kept before the spy takes its place; calling `database.query` inside the mock would call the
  // mock again.
  const ask = database.query
  let outages = 0
  vi.spyOn(database, 'query').mockImplementation(async (sql, values) => {
    // The counter is read before it grows: the first note finds 0 and throws, the second finds 1
    // and goes through to the database. It ends at 2, which is what the test expects below.
    if (sql.includes('into customer_message_activity') && !outages++) throw new DatabaseAway('gone')
    return ask(sql, values)
  })
  await runJobs(backend)
  expect(outages).toBe(2)
  expect(backend.mails).toHaveLength(1)
})

// Both stores queue five messages under an allowance of 2. The young store sends 2 and has 3 left
// for later hours, while the store that is a year old sends all 5.
test('what a store sends beyond its allowance waits for the next hours, and the store is told', async () => {
  const { database, settings } = backend
  const limited = { ...backend, settings: { ...settings, mailAllowance: 2 } }
  const [young, old] = [await openShop(backend, 'Young'), await openShop(backend, 'Old')]
  // Runs the queue once and counts the mails of that round by sender, as [young, old]. The names
  // in the last line must stay in the order of the two stores.
  const sendNow = async () => {
    backend.mails.length = 0
    await runJobs(limited)
    const from = backend.mails.map(({ fromName }) => fromName)
    return [young, old].map((_, n) => from.filter((name) => name === ['Young', 'Old'][n]).length)
  }
  // A fixed time makes the next full hour predictable: the store is told 13:00 below.
  await moveClock(backend, { to: '12:00', zone: 'UTC' })
  // There is no `where`, so each store other than the old one counts as opened this moment. The
  // age is taken from app.now(), the clock that the tests move, and not from the machine's.
  await database.query(
    `update stores set created_at = app.now() - case when id = $1 then interval '1 year' else '0' end`,
    [old.id],
  )
  for (const { id } of [...Array(5).fill(young), ...Array(5).fill(old)])
    await queueCustomerMessage(database, id, { to: 'ada@mail.example', subject: 'Hi', text: ['Hi'] })

  expect(await sendNow()).toEqual([2, 5])
  // Asked with the store's own token, as its staff would see it: 5 queued less 2 sent leaves 3.
  const told = await backend.client(young.token).rpc('get_waiting_mails', { p_store_id: young.id })
  expect(told.data).toMatchObject({ waiting: 3, next_at: expect.stringMatching(/T13:00/) })
  // The 3 that wait leave as 2 and then 1. The last round expects 0, which shows that none is sent
  // again.
  for (const sent of [2, 1, 0]) {
    await moveClock(backend, '1 hour')
    expect(await sendNow()).toEqual([sent, 0])
  }
})

/** A store opened just now, that may send so many mails an hour; `queue` has it write to a customer. */
async function openYoungStore(name: string, mailAllowance: number) {
  // Opening times are set on the test clock, so the store is new however far earlier tests have
  // moved it.
  const { database, settings } = backend
  const { id } = await openShop(backend, name)
  await database.query('update stores set created_at = app.now() where id = $1', [id])
  return {
    id,
    limited: { ...backend, settings: { ...settings, mailAllowance } },
    // Goes through the SQL function that fills a template, with one call for each message, so that
    // each waits or leaves by itself.
    async queue(template: string, times: number) {
      for (let n = 0; n < times; n++)
        await database.query(`select app.queue_template($1, $2, 'ada@mail.example', null, '{}')`, [
          id,
          template,
        ])
    },
  }
}

/**
 * The first word of a subject tells the templates apart: "Welcome" for customer_welcome, "Your"
 * for order_confirmation. Sorting makes the order of delivery irrelevant.
 */
const firstWords = () => backend.mails.map(({ subject }) => subject.split(' ')[0]).sort()

// With an allowance of 1, most of the seven messages still wait after the first run. One of the
// three confirmations has left by then, so two are expected after the suspension, and neither the
// "Win!" messages nor a welcome.
test('what a suspended store had waiting is not sent, but news of its orders is', async () => {
  const { database, settings } = backend
  const { id, limited, queue } = await openYoungStore('Spam', 1)
  for (let n = 0; n < 3; n++)
    await queueCustomerMessage(database, id, { to: 'ada@mail.example', subject: 'Win!', text: ['Now'] })
  await queue('customer_welcome', 1)
  await queue('order_confirmation', 3)
  await runJobs(limited)

  // Clearing `is_active` is what suspends the store. The mails of the first run are then dropped
  // from the list, so that it shows just what leaves afterwards.
  await database.query('update stores set is_active = false where id = $1', [id])
  backend.mails.length = 0
  await moveClock(backend, '1 hour')
  // An allowance of 100 rules out that messages are missing merely because the store has used it
  // up. The further run five hours later would catch any that were put off instead of dropped.
  await runJobs({ ...backend, settings: { ...settings, mailAllowance: 100 } })
  await moveClock(backend, '5 hours')
  await runJobs(backend)
  expect(firstWords()).toEqual(['Your', 'Your'])
})

// The welcomes are queued first and five of them compete for an allowance of 2, yet both
// confirmations leave in the same run: 2 + 2 mails, with three welcomes left waiting.
test('the confirmation of an order goes out when welcomes have used up the allowance', async () => {
  const { limited, queue } = await openYoungStore('Launch', 2)
  await queue('customer_welcome', 5)
  await queue('order_confirmation', 2)
  await runJobs(limited)
  expect(firstWords()).toEqual(['Welcome', 'Welcome', 'Your', 'Your'])
})

test("a store's message bears its name, reply address and attachment", async () => {
  const { database, settings } = backend
  const shop = await openShop(backend, 'Corner')
  await database.query(`update stores set email = 'corner@shop.example' where id = $1`, [shop.id])
  await queueCustomerMessage(database, shop.id, {
    to: 'ada@mail.example',
    subject: 'Your receipt',
    text: ['Thank you'],
    attachments: [{ filename: 'receipt.pdf', contentType: 'application/pdf', base64: btoa('%PDF') }],
  })
  // The mailer that writes to the outbox replaces the list here, so that the finished message can
  // be parsed and its headers and attachment checked.
  await runJobs({ ...backend, sendMail: createMailer(settings) })
  // Takes the first file it finds, and so relies on the outbox holding no other mail.
  const [file = ''] = await readdir(outboxFolder(settings))
  const raw = await readFile(join(outboxFolder(settings), file))
  // Decoding the attachment as UTF-8 gives back the "%PDF" that was encoded with btoa above.
  expect(await PostalMime.parse(raw, { attachmentEncoding: 'utf8' })).toMatchObject({
    from: { name: 'Corner' },
    to: [{ address: 'ada@mail.example' }],
    replyTo: [{ address: 'corner@shop.example' }],
    attachments: [{ filename: 'receipt.pdf', mimeType: 'application/pdf', content: '%PDF' }],
  })
})

test('replies to the mails of a closed store go to the platform', async () => {
  const shop = await openShop(backend, 'Closed')
  await backend.database.query(
    `update stores set email = 'gone@shop.example', is_active = false where id = $1`,
    [shop.id],
  )
  const order = { to: 'bea@mail.example', subject: 'Your order', text: [] }
  await queueCustomerMessage(backend.database, shop.id, order)
  await runJobs(backend)
  expect(backend.mails.findLast(({ to }) => to === order.to)).toMatchObject({
    fromName: 'Closed',
    replyTo: expect.stringMatching(/^support@/),
  })
})

test("a store of an agency writes to its customers from the agency's verified address, with links there", async () => {
  const { database } = backend
  const agency = await openAgency(backend)
  const shop = await openClientShop(backend, agency, 'Harbor')
  await database.query(
    `update agencies set brand = '{"email": {"transactional_from": "no-reply@studio.example"}}' where id = $1`,
    [agency.id],
  )
  const send = async () => {
    await queueCustomerMessage(database, shop.id, { to: 'ada@mail.example', subject: 'Your order', text: [] })
    await runJobs(backend)
  }
  await send()
  await database.query(
    `insert into agency_domains (agency_id, host, kind, status) values ($1, 'app.studio.example', 'custom', 'active')`,
    [agency.id],
  )
  await send()
  // Filtering by recipient leaves out other mails that opening the agency and its shop may have
  // caused.
  const toAda = backend.mails.filter(({ to }) => to === 'ada@mail.example')
  expect(toAda.map(({ fromName, fromAddress }) => [fromName, fromAddress])).toEqual([
    ['Harbor', undefined],
    ['Harbor', 'no-reply@studio.example'],
  ])
  // Links move to the agency's domain along with the sender. The random id will do, because just
  // the start of the address is checked.
  expect(await offerLink(backend, shop.id, randomUUID())).toContain('http://app.studio.example/credit-offer?')
})

test("a letter to a store's merchant leads to the page in that store", async () => {
  const shop = await openShop(backend, 'Quay')
  // A path within the dashboard, with a query of its own. It has to survive being a parameter of
  // another address, so the test compares the decoded parameters.
  const button = { label: 'Take a look', url: '/integrations?section=google-ads' }
  await backend.database.query('select app.queue_mail($1::text::jsonb, store => $2)', [
    JSON.stringify({ to: 'ada@mail.example', subject: 'Digest', text: ['One'], button }),
    shop.id,
  ])
  await runJobs(backend)
  // Without a link in the text this becomes `new URL('')`, which throws and so fails the test.
  const link = new URL(backend.mails[0]?.text.match(/https?:\S+/)?.[0] ?? '')
  expect(link.pathname).toBe('/dashboard-redirect')
  expect(Object.fromEntries(link.searchParams)).toEqual({ store: shop.id, redirect: button.url })
})

// Three recipients times two functions make six calls, of which the blank and the null recipient
// must leave nothing behind. The null paragraph must not stop the other two.
test("SQL queues mail whose button leads to the deployment's address, and none without a recipient", async () => {
  const shop = await openShop(backend, 'Kiosk')
  for (const to of ['ada@mail.example', ' ', null]) {
    const letter = { to, subject: 'Hello', text: ['One', null], button: { label: 'Open', url: '/orders' } }
    await backend.database.query(
      'select app.queue_mail($1::text::jsonb), app.queue_customer_message($2, $1::text::jsonb)',
      [JSON.stringify(letter), shop.id],
    )
  }
  await runJobs(backend)
  const text = expect.stringContaining('http://merovant.test/orders')
  // toMatchObject also compares the length of an array, so a third mail would fail here.
  expect(backend.mails).toMatchObject([
    { fromName: 'Merovant', text },
    { fromName: 'Kiosk', text },
  ])
})
