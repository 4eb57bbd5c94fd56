/*
 * Follows messages from the public contact form through filing, reply and deletion, and checks the
 * support desk's overview of waiting tickets. Visitors write with the anonymous key, while one
 * shared operator, who holds both capabilities needed, reads, answers and files. Messages are
 * found again by subject, so each test must use subjects of its own.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addOperator } from '../../testing/operators.ts'
import { openShop } from '../../testing/shops.ts'
import { deleteOldSpam } from './contact.jobs.ts'

let backend: TestBackend
let operator: ReturnType<TestBackend['client']>

beforeAll(async () => {
  backend = await openTestBackend()
  operator = backend.client((await addOperator(backend, ['broadcasts', 'support_desk'])).token)
})
afterAll(() => backend.close())

/**
 * Gives null when no message has the subject, which is how a deleted one shows.
 */
const read = async (subject: string) =>
  (await operator.from('contact_submissions').select().eq('subject', subject).maybeSingle()).data

async function write(subject: string, topic: string | null = null): Promise<string> {
  const message = {
    p_name: 'Vi',
    p_email: 'vi@visitor.test',
    p_subject: subject,
    p_message: 'Hello',
    p_inquiry_type: topic,
  }
  await backend.client(backend.keys.anon).rpc('submit_contact_message', message).throwOnError()
  // The id is looked up as the operator, since the visitor's call isn't used for one.
  return (await read(subject))?.id ?? ''
}

const answer = (submission_id: string, id?: string) =>
  operator.functions.invoke('contact-reply', {
    body: { id, submission_id, persona: 'support', subject: 'Re: Hello', message: 'Thank you' },
  })

test("a visitor's message is filed and answered, and nobody without the capability reads it", async () => {
  const id = await write('A hole', 'Security')
  expect(await read('A hole')).toMatchObject({ priority: 'urgent', status: 'new' })
  const reply = crypto.randomUUID()
  // Sending the same reply id twice stands for a repeated request: it must yield one mail and one
  // stored reply.
  for (const _ of [1, 2]) await answer(id, reply)
  expect(backend.mails).toMatchObject([{ to: 'vi@visitor.test' }])
  expect(await read('A hole')).toMatchObject({ status: 'resolved' })
  expect((await operator.from('contact_replies').select('body')).data).toEqual([{ body: 'Thank you' }])

  for (const { token } of [await openShop(backend, 'Nosy'), await addOperator(backend, ['support_desk'])])
    for (const table of ['contact_submissions', 'contact_replies'] as const)
      expect((await backend.client(token).from(table).select()).data).toEqual([])
})

test('support oversight counts a request that has waited a day, for the support desk only', async () => {
  const shop = await openShop(backend, 'Waiting')
  // Only "Late" is open and past a day. Of the two resolved tickets, the one from 40 days ago is
  // left out of the count, so resolved_count is 1.
  await backend.database.query(
    `insert into support_tickets (store_id, subject, status, resolver_kind, updated_at) values
       ($1, 'Late', 'Open', null, now() - interval '30 hours'), ($1, 'Done', 'Resolved', 'agent', now() - interval '30 hours'),
       ($1, 'Long done', 'Resolved', 'agent', now() - interval '40 days')`,
    [shop.id],
  )
  const body = { action: 'list_operator' }
  const { data } = await operator.functions.invoke('manage-support-tickets', { body })
  expect(data).toMatchObject({ breaches: 1, attribution: [{ resolver_kind: 'agent', resolved_count: 1 }] })
  expect(data.tickets[0]).toMatchObject({
    subject: 'Late',
    sender_name: 'Waiting',
    is_overdue: true,
    owed_by: 'mv',
  })
  for (const { token } of [shop, await addOperator(backend, ['merchant_admin'])])
    expect((await backend.client(token).functions.invoke('manage-support-tickets', { body })).data).toBeNull()
})

test('spam is deleted with its replies six months after its filing, unless it was re-filed', async () => {
  const file = (p_id: string, p_priority: string) =>
    operator.rpc('contact_set_priority', { p_id, p_priority }).throwOnError()
  const [spam, mistake, late] = [await write('Spam'), await write('Mistake'), await write('Late spam')]
  // Gives the spam a reply, because the job's statement names only the submissions and must still
  // get past it.
  await answer(spam)
  await file(spam, 'spam')
  await file(mistake, 'spam')
  await file(mistake, 'normal')
  // The first pass brings the spam to 5 months, so it survives. The second brings it to 7, past
  // the limit of 6. "Late spam" is first filed at month 5 and is at most 2 months old by then.
  for (const months of ['5 months', '2 months']) {
    expect(await read('Spam')).toMatchObject({ status: 'spam' })
    await moveClock(backend, months)
    await file(late, 'spam')
    await runJobs(backend, { schedules: [deleteOldSpam] })
  }
  // The re-filed message is as old as the deleted one, so age alone doesn't delete.
  expect([await read('Spam'), await read('Mistake'), await read('Late spam')]).toMatchObject([
    null,
    { status: 'new' },
    { status: 'spam' },
  ])
})
