import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { openAgency, openClientShop } from '../../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addOperator } from '../../testing/operators.ts'
import { openShop, type Shop } from '../../testing/shops.ts'
import { makeCode } from '../auth/codes.ts'
import { renderNoticeBody } from './notice-markup.ts'

let backend: TestBackend
let shops: Shop[]

beforeAll(async () => {
  backend = await openTestBackend()
  shops = [await openShop(backend, 'Ann'), await openShop(backend, 'Bob'), await openShop(backend, 'Cy')]
  await backend.database.query(
    `insert into stores (store_name, store_code, owner_id) values ('Second', 'SECOND', $1)`,
    [shops[0]?.ownerId],
  )
})
beforeEach(() => {
  vi.restoreAllMocks()
  backend.mails.length = 0
})
afterAll(() => backend.close())

const reached = () => backend.mails.map(({ to }) => to.split('-')[0]).sort()

async function draft(sender: { id: string; token: string }, p_agency_id: string | null = null) {
  const client = backend.client(sender.token)
  const notice = {
    p_agency_id,
    p_preset: 'maintenance',
    p_audience: 'merchants',
    p_subject: 'Sunday',
    p_body: 'Soon',
  }
  const { data: p_id } = await client.rpc('broadcast_save', notice).throwOnError()
  const scope = p_agency_id ? 'agency_broadcast' : 'broadcast_send'
  const { code } = await makeCode(backend.database, `step-up:${scope}`, sender.id)
  return {
    begin: (p_otp_code = code) => client.rpc('broadcast_begin_send', { p_id, p_agency_id, p_otp_code }),
    deliver: (by = client) => by.functions.invoke('send-broadcast', { body: { broadcast_id: p_id } }),
    save: (p_body = 'Soon') => client.rpc('broadcast_save', { ...notice, p_body, p_id }),
    listed: async () =>
      (await client.rpc('broadcast_list', { p_agency_id })).data?.find(({ id }) => id === p_id),
  }
}

test('a confirmed notice reaches each merchant once, however often and by whom it is sent', async () => {
  const notice = await draft(await addOperator(backend, ['broadcasts']))
  expect((await notice.begin('nonsense')).error?.message).toMatch(/wrong/)
  expect((await notice.deliver()).error).not.toBeNull()
  await runJobs(backend)
  expect(reached()).toEqual([])

  expect((await notice.begin()).data).toEqual({ recipient_count: 3 })
  expect((await notice.begin()).data).toEqual({ recipient_count: 3 })
  expect((await notice.deliver(backend.client(shops[0]?.token))).error).not.toBeNull()
  await Promise.all([notice.deliver(), notice.deliver(), runJobs(backend)])
  expect((await notice.deliver()).data).toEqual({ sent: 3, failed: 0, pending: 0 })
  expect(reached()).toEqual(['ann', 'bob', 'cy'])
  expect(await notice.listed()).toMatchObject({ status: 'sent', sent_count: 3 })
  expect((await notice.save()).error).toBeNull()
  expect((await notice.save('Later')).error?.code).toBe('P0002')
})

test('the job alone finishes a send: it retries a day long as the same message and lists a rejected address', async () => {
  const notice = await draft(await addOperator(backend))
  const send = backend.sendMail
  let isDown = true
  const sendMail = vi.spyOn(backend, 'sendMail').mockImplementation(async (mail) => {
    if (mail.to.startsWith('cy'))
      throw Object.assign(new Error('No such user'), { command: 'RCPT TO', responseCode: 550 })
    if (mail.to.startsWith('bob') && isDown) throw new Error('Connection lost')
    await send(mail)
  })
  await notice.begin().throwOnError()
  await runJobs(backend)
  expect(await notice.listed()).toMatchObject({ status: 'sending', sent_count: 1, failed_count: 1 })

  for (let hour = 0; hour < 20; hour++) {
    await moveClock(backend, '1 hour')
    await runJobs(backend)
  }
  isDown = false
  await moveClock(backend, '1 hour')
  await runJobs(backend)
  expect(reached()).toEqual(['ann', 'bob'])
  const [first, ...later] = sendMail.mock.calls.filter(([{ to }]) => to.startsWith('bob'))
  expect(later.at(-1)).toEqual(first)
  expect(await notice.listed()).toMatchObject({
    status: 'sent',
    sent_count: 2,
    failed_recipients: [expect.stringMatching(/^cy/)],
  })
})

test('an agency reaches only its own merchants, and nobody else writes at all', async () => {
  const { database } = backend
  const member = await addOperator(backend, ['observability'])
  await expect(draft(member)).rejects.toThrow(/broadcasts capability/)
  const agency = crypto.randomUUID()
  await database.query(
    `insert into agencies (id, name, slug, status, brand)
     values ($1, 'Studio', 'studio', 'active', '{"support_email": "help@studio.test"}')`,
    [agency],
  )
  await database.query('update stores set agency_id = $1 where id = $2', [agency, shops[1]?.id])
  await database.query(`insert into agency_members (agency_id, user_id, role) values ($1, $2, 'owner')`, [
    agency,
    member.id,
  ])
  await expect(draft(member, agency)).rejects.toThrow(/owner or admin/)

  await database.query(
    'insert into app.agency_sessions (agency_id, session_id) select $1, id from auth.sessions where user_id = $2',
    [agency, member.id],
  )
  await (await draft(member, agency)).begin().throwOnError()
  await runJobs(backend)
  expect(backend.mails.filter(({ subject }) => subject === 'Sunday')).toMatchObject([
    { to: expect.stringMatching(/^bob/), fromName: 'Studio', replyTo: 'help@studio.test' },
  ])
})

test.each([
  [
    '**Sunday** at *two*\n\nThanks',
    '<p><strong>Sunday</strong> at <em>two</em></p><p>Thanks</p>',
    'Sunday at two\n\nThanks',
  ],
  [
    'Plan:\n- one\n- two\nDone',
    '<p>Plan:</p><ul><li>one</li><li>two</li></ul><p>Done</p>',
    'Plan:\n- one\n- two\nDone',
  ],
  [
    '[Read](https://a.test/"x)',
    '<p><a href="https://a.test/&quot;x">Read</a></p>',
    'Read (https://a.test/"x)',
  ],
  [
    '<b> [Run](javascript:x) 2 * 3 * 4',
    '<p>&lt;b&gt; [Run](javascript:x) 2 * 3 * 4</p>',
    '<b> [Run](javascript:x) 2 * 3 * 4',
  ],
])('the markup %j', (body, html, plain) => {
  const { text, textHtml } = renderNoticeBody(body)
  expect(textHtml.replace(/ style="[^"]*"/g, '')).toBe(html)
  expect(text.join('\n\n')).toBe(plain)
})

test("an operator's notice reaches an agency's merchant under the agency's name", async () => {
  const agency = await openAgency(backend)
  const client = await openClientShop(backend, agency)
  const [owner] = await backend.database.query<{ email: string; name: string }>(
    `select u.email, app.agency_name(a) as name from users u, agencies a where u.id = $1 and a.id = $2`,
    [client.ownerId, agency.id],
  )
  // Their second store is another agency's client.
  const other = await openClientShop(backend, await openAgency(backend, 'Other'))
  await backend.database.query('update stores set owner_id = $1 where id = $2', [client.ownerId, other.id])
  const notice = await draft(await addOperator(backend))
  await notice.begin().throwOnError()
  await runJobs(backend)
  const sender = (email = '') => backend.mails.find(({ to }) => to === email)?.fromName
  expect(sender(owner?.email)).toBe(owner?.name)
  expect(sender(backend.mails.find(({ to }) => to.startsWith('ann'))?.to)).toBe('Merovant')
})
