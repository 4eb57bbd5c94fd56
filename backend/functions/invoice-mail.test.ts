import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
const collectionId = crypto.randomUUID()
const pdfBase64 = btoa('%PDF-1.7 invoice')

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(
    `insert into collections (id, store_id, reference_number, amount, amount_paid, due_date)
     values ($1, $2, 'INV/7', 100, 30, '2030-03-01')`,
    [collectionId, shop.id],
  )
})
afterAll(() => backend.close())

async function send(changes: object = {}, { token, id }: Pick<Shop, 'token' | 'id'> = shop): Promise<number> {
  const data = {
    collectionId,
    recipientEmail: 'buyer@example.test',
    pdfBase64,
    pdfFilename: 'INV/7.pdf',
    ...changes,
  }
  const { error } = await backend
    .client(token)
    .functions.invoke('email-notifications', { body: { type: 'invoice', storeId: id, data } })
  return error?.context.status ?? 200
}

const isMarkedSent = async () =>
  (await backend.database.query('select from collections where invoice_sent_at is not null')).length === 1

test.each([
  ['refuses this address', { command: 'RCPT TO', responseCode: 550 }, 400],
  ['refuses the platform’s password', { command: 'AUTH PLAIN', responseCode: 535 }, 502],
])('a mail server that %s is no failure of the program', async (_, answer, status) => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const refusal = Object.assign(new Error('unknown'), answer)
  vi.spyOn(backend.mails, 'push').mockImplementationOnce(() => {
    throw refusal
  })
  expect(await send()).toBe(status)
  expect(await isMarkedSent()).toBe(false)
})

test("only the store's own people mail its invoice, as a PDF, to one address", async () => {
  await backend.database.query(
    `insert into roles (store_id, name, label, permissions)
     values ($1, 'buyer', 'Buyer', '["view_expenses", "manage_expenses"]')`,
    [shop.id],
  )
  // A buyer changes expenses, but can't open the page with the invoices.
  for (const role of ['cashier', 'buyer'])
    expect(await send({}, { ...shop, token: await addEmployee(backend, shop, role) })).toBe(403)
  expect(await send({}, await openShop(backend, 'Rival'))).toBe(404)
  expect(await send({ pdfBase64: btoa('MZ program') })).toBe(400)
  expect(await send({ recipientEmail: 'a,b@example.test' })).toBe(400)
  expect(await isMarkedSent()).toBe(false)

  expect(await send()).toBe(200)
  expect(backend.mails).toMatchObject([
    {
      subject: 'Invoice INV/7 from Corner',
      text: expect.stringContaining('Please pay $70.00 by 1 March 2030.'),
      attachments: [{ filename: 'INV-7.pdf', base64: pdfBase64 }],
    },
  ])
  expect(await isMarkedSent()).toBe(true)
})

test('one address is not flooded, and one user does not mail without end', async () => {
  const flooded = { recipientEmail: 'flooded@example.test' }
  for (let sent = 0; sent < 20; sent++) expect(await send(flooded)).toBe(200)
  expect(await send({ recipientEmail: 'FLOODED@example.test' })).toBe(429)

  let sent = 0
  while (sent < 120 && (await send({ recipientEmail: `buyer${sent}@example.test` })) === 200) sent++
  expect(sent).toBeGreaterThan(90)
  expect(await send({ recipientEmail: 'last@example.test' })).toBe(429)
})
