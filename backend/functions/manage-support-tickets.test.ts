import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { runJobs } from '../testing/jobs.ts'
import { addEmployee, openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
})
afterAll(() => backend.close())

/** The answer, or the status of a refusal. */
async function call(token: string, body: object) {
  const { data, error } = await backend
    .client(token)
    .functions.invoke('manage-support-tickets', { body: { storeId: shop.id, ...body } })
  return error ? error.context.status : data
}

test('a request is kept, confirmed by mail, reopened by a reply and hidden from other stores', async () => {
  const cashier = await addEmployee(backend, shop, 'cashier')
  const { ticket } = await call(cashier, {
    action: 'create',
    subject: 'Printer',
    message: '<b>No</b>\npaper',
  })
  const ticket_id = ticket.frappe_ticket_id
  await runJobs(backend)
  const cashiersAddress = expect.stringMatching(/^cashier-/)
  expect(backend.mails).toHaveLength(2)
  expect(backend.mails).toEqual(
    expect.arrayContaining([
      expect.objectContaining({
        to: cashiersAddress,
        subject: `We have your request #${ticket_id}: Printer`,
      }),
      expect.objectContaining({
        to: 'support@merovant.test',
        replyTo: cashiersAddress,
        subject: `Support request #${ticket_id}: Printer`,
        text: expect.stringContaining('<b>No</b>\npaper'),
      }),
    ]),
  )

  await backend.database.query(`update support_tickets set status = 'Resolved'`)
  await call(shop.token, { action: 'reply', ticket_id, message: 'Again' })
  expect(await call(shop.token, { action: 'get', ticket_id })).toMatchObject({
    ticket: { status: 'Open' },
    messages: [{ content: '&lt;b&gt;No&lt;/b&gt;<br>paper' }, { content: 'Again' }],
  })

  const other = await openShop(backend, 'Other')
  expect(await call(other.token, { action: 'list' })).toBe(403)
  expect(await call(other.token, { action: 'list', storeId: other.id })).toMatchObject({ tickets: [] })
  expect(await call(other.token, { action: 'reply', storeId: other.id, ticket_id, message: 'Hi' })).toBe(404)
})

test('a request or reply whose response was lost is sent once, however often the button is pressed', async () => {
  const [first, second] = [randomUUID(), randomUUID()]
  const ask = { action: 'create', subject: 'Lost', message: 'Once', message_id: first }
  const { ticket } = await call(shop.token, ask)
  expect(await call(shop.token, ask)).toEqual({ ticket })
  const reply = {
    action: 'reply',
    ticket_id: ticket.frappe_ticket_id,
    message: 'Once more',
    message_id: second,
  }
  for (let presses = 0; presses < 2; presses++)
    expect(await call(shop.token, reply)).toEqual({ success: true })
  await runJobs(backend)
  expect(await call(shop.token, { action: 'get', ticket_id: ticket.frappe_ticket_id })).toMatchObject({
    messages: [{ id: first }, { id: second }],
  })
  expect(backend.mails.filter((mail) => mail.subject.endsWith('Lost'))).toHaveLength(3)
})

test('requests go to whoever looks after the store, and are refused where nobody has an address', async () => {
  const { database, settings, mails } = backend
  const client = await openShop(backend, 'Client')
  const ask = async (subject: string) => {
    const answer = await call(client.token, {
      storeId: client.id,
      ...{ action: 'create', subject, message: 'Help' },
    })
    await runJobs(backend)
    return answer === 409
      ? answer
      : mails.findLast((mail) => mail.subject.endsWith(subject) && mail.replyTo)?.to
  }
  await database.query(`update deployment_config set branding = '{"support_email": "desk@platform.test"}'`)
  expect(await ask('One')).toBe('desk@platform.test')
  await database.query(
    `with agency as (insert into agencies (name, slug, status, brand)
       values ('Studio', 'studio', 'active', '{"support_email": "help@studio.test"}') returning id)
     update stores set agency_id = agency.id from agency where stores.id = $1`,
    [client.id],
  )
  expect(await ask('Two')).toBe('help@studio.test')

  await database.query(`update deployment_config set branding = '{}'`)
  await database.query(`update agencies set brand = '{}'`)
  const { demo, client: site } = settings
  Object.assign(settings, { demo: false, client: { ...site, siteOrigin: 'http://127.0.0.1:4000' } })
  const listed = { action: 'list', storeId: client.id }
  expect(await call(client.token, listed)).toMatchObject({ is_read: false })
  expect(await ask('Three')).toBe(409)
  expect((await call(client.token, listed)).tickets).toHaveLength(2)
  Object.assign(settings, { demo, client: site })
})

test('too many new requests are refused, but a reply never is', async () => {
  const cashier = await addEmployee(backend, shop, 'cashier')
  const ask = { action: 'create', subject: 'Till', message: 'Stuck' }
  const { ticket } = await call(cashier, ask)
  for (let more = 0; more < 19; more++) await call(cashier, ask)
  expect(await call(cashier, ask)).toBe(429)
  const reply = { action: 'reply', ticket_id: ticket.frappe_ticket_id, message: 'Still stuck' }
  expect(await call(cashier, reply)).toEqual({ success: true })
})

test('deleted records are listed for 90 days and restored by those who have the right', async () => {
  await backend.database.query(
    `insert into expense_categories (store_id, name, deleted_at)
     values ($1, 'Recent', now() - interval '89 days'), ($1, 'Old', now() - interval '91 days')`,
    [shop.id],
  )
  const { deletions } = await call(shop.token, { action: 'list_deleted', days: 90 })
  expect(deletions).toMatchObject([{ label: 'Recent', entity_type: 'expense_categories', restorable: true }])
  const restore = { action: 'restore', ...deletions[0] }

  const cashier = await addEmployee(backend, shop, 'cashier')
  expect(await call(cashier, { action: 'list_deleted' })).toEqual({ deletions: [] })
  expect(await call(cashier, restore)).toBe(403)
  expect(await call(shop.token, restore)).toEqual({ success: true })
  expect(await call(shop.token, restore)).toBe(409)
  expect(await call(shop.token, { action: 'list_deleted' })).toEqual({ deletions: [] })
})
