/*
 * Runs the contact and agency application rules against one real test backend, calling its RPCs
 * and functions as a visitor would and checking outcomes in the returned errors, the tables and
 * the captured mails. The backend is opened once and nothing is cleared between tests, so rows,
 * rate counters and mails carry over. Tests therefore use their own addresses and depend in places
 * on running in the written order.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { createAccount } from '../server/auth/accounts.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

describe('contact messages', () => {
  // The fields in more are spread last, so a case can replace a default, p_email included.
  const send = (email: string, more = {}) =>
    backend.client().rpc('submit_contact_message', {
      p_name: 'Ada',
      p_email: email,
      p_subject: 'sales',
      p_message: 'Hello',
      ...more,
    })

  test('a visitor files a message and cannot read the inbox; a source that is no web address is dropped', async () => {
    expect((await send('ada@studio.dev', { p_source_url: 'javascript:alert(1)' })).error).toBeNull()
    // The query has no condition, so it holds only while no earlier test has filed a message.
    expect(await backend.database.query('select email, status, source_url from contact_submissions')).toEqual(
      [{ email: 'ada@studio.dev', status: 'new', source_url: null }],
    )
    // 42501 is the Postgres code for insufficient privilege: the read is refused outright instead
    // of returning an empty list.
    expect((await backend.client().from('contact_submissions').select()).error?.code).toBe('42501')
  })

  test.each([
    [{ p_name: ' \n' }, 'Your name is required.'],
    [{ p_email: 'nobody' }, 'Enter a valid email address.'],
    [{ p_message: 'x'.repeat(10_001) }, 'The message can be at most 10000 characters long.'],
  ])('refuses bad input (%#)', async (fields, message) => {
    expect((await send('bad@studio.dev', fields)).error?.message).toBe(message)
  })

  test('limits messages by address and by sender', async () => {
    for (let sent = 0; sent < 5; sent++) expect((await send('eager@studio.dev')).error).toBeNull()
    // The sixth message is refused although its address is in capitals, so the count per address
    // ignores case.
    expect((await send('EAGER@studio.dev')).error?.message).toMatch(/try again in an hour/)
    // Raising the sender's counter by hand saves many sends. The next address is new, so only the
    // limit by sender can refuse it.
    await backend.database.query("update auth.attempts set count = 20 where what = 'contact:in-process'")
    expect((await send('another@studio.dev')).error?.message).toMatch(/try again in an hour/)
  })
})

test('only an operator files and answers a message, and a reply that fails is recorded', async () => {
  const credentials = { email: 'operator@studio.dev', password: 'a good password' }
  const operator = await createAccount(backend, credentials)
  const client = backend.client()
  await client.auth.signInWithPassword(credentials)
  // Inserted by SQL because the sender's counter still stands at 20 from the test above, which
  // would make submit_contact_message refuse.
  const [{ id = '' } = {}] = await backend.database.query<{ id?: string }>(
    "insert into contact_submissions (name, email, message) values ('Bo', 'bo@studio.dev', 'Hi') returning id",
  )
  const file = async (p_priority: string, p_id = id) =>
    (await client.rpc('contact_set_priority', { p_id, p_priority })).error?.code
  // Gives 'sent' or the code from the function's JSON error body, which has to be read from the
  // response in error.context.
  async function reply() {
    const body = { submission_id: id, persona: 'sales', subject: 'Re: Hi', message: 'Hello Bo' }
    const { error } = await client.functions.invoke('contact-reply', { body })
    return error ? (await error.context.json()).error.code : 'sent'
  }
  expect([await file('urgent'), await reply()]).toEqual(['42501', 'forbidden'])

  await backend.database.query('update users set is_super_admin = true where id = $1', [operator])
  // This copies existing sessions, so the sign-in above must come first. The client then gains its
  // rights without signing in again.
  await backend.database.query(
    'insert into app.operator_sessions (session_id, user_id) select id, user_id from auth.sessions',
  )
  // The calls run in turn: success, a check violation for an unknown priority, and no data found,
  // since the operator's user id is a valid uuid but no message's id.
  expect([await file('urgent'), await file('someday'), await file('low', operator)]).toEqual([
    undefined,
    '23514',
    'P0002',
  ])
  expect(
    await backend.database.query(
      'select priority, priority_source, status from contact_submissions where id = $1',
      [id],
    ),
  ).toEqual([{ priority: 'urgent', priority_source: 'operator', status: 'new' }])

  expect(await reply()).toBe('sent')
  expect(backend.mails.at(-1)).toMatchObject({
    to: 'bo@studio.dev',
    replyTo: expect.stringMatching(/^sales@/),
  })
  // Only the next push throws; after that the spy falls back to the real one.
  vi.spyOn(backend.mails, 'push').mockImplementationOnce(() => {
    throw new Error('Mailbox full')
  })
  expect(await reply()).toBe('send_failed')
  // Ascending order puts nulls last in Postgres, so the failed reply comes first. Two rows for
  // three calls show that the forbidden one left none.
  expect(await backend.database.query('select error from contact_replies order by error')).toEqual([
    { error: 'Mailbox full' },
    { error: null },
  ])
})

describe('agency applications', () => {
  async function call(action: string, email: string, code?: string, page?: string) {
    const body = { action, email, purpose: 'agency', code, page }
    const { data, error } = await backend.client().functions.invoke('application-verify-email', { body })
    return error ? (await error.context.json()).code : data
  }
  // Reads the newest mail, so nothing else may be mailed between the send and this read.
  async function mailedCode(email: string) {
    await call('send', email)
    return backend.mails.at(-1)?.text.match(/\b\d{6}\b/)?.[0]
  }
  const verify = async (email: string) => call('verify', email, await mailedCode(email))
  async function apply(email: string, more = {}) {
    const { error } = await backend.client().rpc('submit_agency_application', {
      p_applicant_name: 'Ada',
      p_applicant_email: email,
      p_business_name: 'Studio',
      ...more,
    })
    return error?.message ?? 'filed'
  }

  test('only a verified address applies, once, and again after a rejection', async () => {
    const code = await mailedCode('Ada@Studio.dev')
    expect(await call('verify', 'ada@studio.dev', 'wrong')).toBe('bad_code')
    expect(await apply('ada@studio.dev')).toBe('email_not_verified')
    expect(await call('verify', 'ada@studio.dev', code)).toEqual({ ok: true, verified: true })
    expect(await apply('other@studio.dev')).toBe('email_not_verified')
    // A refused application keeps the verification, which is why the next line can file without a
    // new code.
    expect(await apply('ada@studio.dev', { p_desired_slug: '-ada' })).toMatch(/lowercase letters/)
    expect(await apply('ADA@studio.dev')).toBe('filed')
    // Filing used up the verification, so the same address has to verify again.
    expect(await apply('ada@studio.dev')).toBe('email_not_verified')
    await verify('ada@studio.dev')
    expect(await apply('ada@studio.dev')).toBe('application_already_exists')
    await backend.database.query("update agency_applications set status = 'rejected'")
    expect(await apply('ada@studio.dev')).toBe('filed')
  })

  test('a stranger who asks for the same address and guesses spoils no code', async () => {
    const [own, strange] = [crypto.randomUUID(), crypto.randomUUID()]
    await call('send', 'wanted@studio.dev', undefined, own)
    // Taken before the stranger's request, after which the newest mail may no longer be this one.
    const code = backend.mails.at(-1)?.text.match(/^\d{6}$/m)?.[0]
    await call('send', 'wanted@studio.dev', undefined, strange)
    // Six wrong guesses from the other page leave the first page's code usable.
    for (let n = 0; n < 6; n++) await call('verify', 'wanted@studio.dev', 'wrong', strange)
    expect(await call('verify', 'wanted@studio.dev', code, own)).toEqual({ ok: true, verified: true })
  })

  test('a verification expires', async () => {
    await verify('late@studio.dev')
    await backend.database.query(
      "update app.verified_applicants set expires_at = now() - interval '1 second'",
    )
    expect(await apply('late@studio.dev')).toBe('email_not_verified')
  })

  test('example and throwaway addresses are refused', async () => {
    expect(await call('send', 'ada@mailinator.com')).toBe('dummy_email_not_allowed')
    // This address was never verified, yet the answer is not email_not_verified: the check for
    // dummy addresses comes first.
    expect(await apply('ada@example.com')).toBe('dummy_email_not_allowed')
  })
})
