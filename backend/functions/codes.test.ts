/*
 * Tests the codes sent by mail, from the request for a code to what it opens: a merchant's
 * account, the operator's console, a single grave change, or an agency. Each test asks an edge
 * function for a code, reads it from the newest captured mail and sends it back, right or wrong.
 * The tests share one backend, so they take fresh addresses and must read a code before the next
 * mail is sent.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { createApp } from '../server/app.ts'
import { createAccount } from '../server/auth/accounts.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'

let backend: TestBackend
const PASSWORD = 'a good password'
const AGENCY = '00000000-0000-4000-8000-000000000001'

beforeAll(async () => {
  backend = await openTestBackend()
  // The active domain lets a sign-up be traced to the agency by its host. `risky` plays the part
  // of a grave change: it calls `app.confirm` before its insert, so an error there keeps the
  // change from happening.
  await backend.database.script(`
    insert into agencies (id, name, slug, status) values ('${AGENCY}', 'Harbour', 'harbour', 'active');
    insert into agency_domains (agency_id, host, kind, status) values ('${AGENCY}', 'harbour.example', 'custom', 'active');
    create table done (what text);
    create function risky(p_otp_code text) returns void language plpgsql security definer as $$
    begin
      perform app.confirm('merchant_ban', p_otp_code);
      insert into done values ('it');
    end $$;
    select app.callable('risky');`)
})
afterAll(() => backend.close())

let people = 0
/**
 * The counter gives everybody a new address, so limits and codes of one test do not touch another.
 */
async function person() {
  const email = `person${++people}@mail.example`
  const id = await createAccount(backend, { email, password: PASSWORD })
  const client = backend.client()
  await client.auth.signInWithPassword({ email, password: PASSWORD })
  return { id, email, client }
}
/**
 * Sets the flag on the user but opens no console; that still takes a code.
 */
async function operator() {
  const made = await person()
  await backend.database.query('update users set is_super_admin = true where id = $1', [made.id])
  return made
}
/**
 * Finds a line of exactly six digits in the newest mail, or gives an empty string.
 */
const lastCode = () => backend.mails.at(-1)?.text.match(/^\d{6}$/m)?.[0] ?? ''
/**
 * Gives a well-formed code that is sure to be wrong, whatever the right one is.
 */
const other = (code: string) => (code === '000000' ? '000001' : '000000')

/**
 * Gives the body of the answer also for an error, so tests compare both alike. Errors come in two
 * shapes: `{ error, code }` with a text, and `{ error: { code } }`.
 */
async function call(client: SupabaseClient, name: string, body: object, headers = {}) {
  const { data, error } = await client.functions.invoke(name, { body, headers })
  return error ? error.context.json() : data
}

describe('a new merchant', () => {
  // `PASSWORD` goes along with each call, including `verify`, unless the body names another.
  const signup = (body: object, headers = {}) =>
    call(backend.client(), 'merchant-signup-verify', { password: PASSWORD, ...body }, headers)
  const email = 'New@Mail.io'

  test('gets an account with the password given with the mailed code, under the agency of the host', async () => {
    expect(await signup({ action: 'send', email, password: PASSWORD })).toEqual({ ok: true })
    const first = lastCode()
    await signup({ action: 'send', email, password: 'a second password' })
    const code = lastCode()
    // Prefers the first code, which the second mail replaced. Should both happen to be the same
    // digits, it falls back on one that is certainly wrong.
    const wrong = [first, other(code)].find((one) => one !== code)
    expect(await signup({ action: 'verify', email, code: wrong })).toEqual({
      error: 'That code is incorrect.',
      code: 'bad_code',
    })
    expect(await signup({ action: 'verify', email, code }, { origin: 'http://harbour.example' })).toEqual({
      ok: true,
      verified: true,
      agency_id: AGENCY,
    })
    // The second code was requested with this password, but it was verified with `PASSWORD`. What
    // counts is the password that comes with the code, not the one given when asking for it.
    const stranger = await backend.client().auth.signInWithPassword({ email, password: 'a second password' })
    expect(stranger.error?.code).toBe('invalid_credentials')
    const signedIn = await backend.client().auth.signInWithPassword({ email, password: PASSWORD })
    expect(signedIn.data.user?.email_confirmed_at).toBeTruthy()
    // A used code is gone, so trying it again finds none instead of a wrong one.
    expect(await signup({ action: 'verify', email, code })).toMatchObject({ code: 'no_code' })
    expect(await signup({ action: 'send', email, password: PASSWORD })).toMatchObject({ code: 'exists' })
  })

  test('who asks to join learns that an address has an account only with its code', async () => {
    const knownPerson = await person()
    const unconfirmed = 'unconfirmed@mail.io'
    await backend.client().auth.signUp({ email: unconfirmed, password: PASSWORD })
    const join = (email: string, more: object) => signup({ email, purpose: 'join', name: 'Ada', ...more })
    // A confirmed account, an unconfirmed one and no account at all: up to the right code, the
    // answers must be the same for all three.
    for (const email of [knownPerson.email, unconfirmed, 'unknown@mail.io']) {
      const told = [await join(email, { action: 'send' })]
      const code = lastCode()
      told.push(await join(email, { action: 'verify', code: other(code) }))
      expect(told).toEqual([{ ok: true }, { error: 'That code is incorrect.', code: 'bad_code' }])
      const answer = await join(email, { action: 'verify', code, password: 'a second password' })
      expect(answer).toMatchObject(email === 'unknown@mail.io' ? { verified: true } : { code: 'exists' })
    }
    // Proving the address in order to join must not confirm the account that somebody had opened
    // for it before.
    const signIn = await backend.client().auth.signInWithPassword({ email: unconfirmed, password: PASSWORD })
    expect(signIn.data.user?.email_confirmed_at).toBeUndefined()
  })

  test('keeps the code of the own page, however often strangers ask for the address and guess', async () => {
    const applicant = { email: 'wanted@mail.io', page: crypto.randomUUID() }
    await signup({ action: 'send', ...applicant })
    const code = lastCode()
    const stranger = { ...applicant, page: crypto.randomUUID() }
    // Five wrong tries lock a code, so the stranger uses up two codes of their own. The
    // applicant's code belongs to another `page` and keeps all its tries.
    for (let n = 0; n < 2; n++) {
      await signup({ action: 'send', ...stranger })
      for (let n = 0; n < 5; n++) await signup({ action: 'verify', ...stranger, code: other(lastCode()) })
    }
    expect(await signup({ action: 'verify', ...applicant, code })).toMatchObject({ verified: true })
  })

  test('gets the code although a few networks ask for the address all the time, which run out of guesses', async () => {
    const email = 'besieged@mail.io'
    // Calls the app directly instead of through the client, because only this way can the test
    // choose the network address that a request comes from.
    async function ask(action: string, network: number, page = crypto.randomUUID(), code = '') {
      const answer = await createApp(backend).request(
        '/functions/v1/merchant-signup-verify',
        { method: 'POST', body: JSON.stringify({ action, email, page, code, password: PASSWORD }) },
        { incoming: { socket: { remoteAddress: `192.0.2.${network}` } } },
      )
      return answer.json()
    }
    // Networks 0 to 5 ask 7 times each (42 / 6). The next request from network 1 is refused, while
    // network 7, which has not asked before, still gets its mail.
    for (let n = 0; n < 42; n++) await ask('send', n % 6)
    expect(await ask('send', 1)).toMatchObject({ code: 'over_request_rate_limit' })
    const page = crypto.randomUUID()
    expect(await ask('send', 7, page)).toEqual({ ok: true })
    const code = lastCode()
    // These guesses use up the allowance of network 1, so it is refused even with the right page
    // and code. The refusal does not spend the code: network 7 can use it afterwards.
    for (let n = 0; n < 20; n++) await ask('verify', 1)
    expect(await ask('verify', 1, page, code)).toMatchObject({ code: 'over_request_rate_limit' })
    expect(await ask('verify', 7, page, code)).toMatchObject({ verified: true })
  })

  test('is told when the code is too old or was tried too often, and what is wrong with the form', async () => {
    const late = 'late@mail.io'
    const verify = (code: string) => signup({ action: 'verify', email: late, code })
    await signup({ action: 'send', email: late, password: PASSWORD })
    for (let n = 0; n < 5; n++) await verify(other(lastCode()))
    // After five wrong tries the right code is refused too; it takes a new one to go on.
    expect(await verify(lastCode())).toMatchObject({ code: 'locked' })
    await signup({ action: 'send', email: late, password: PASSWORD })
    // This ages every code in the table, which is harmless as the tests run one after another and
    // none needs an earlier code.
    await backend.database.query("update auth.codes set expires_at = now() - interval '1 second'")
    expect(await verify(lastCode())).toMatchObject({ code: 'expired' })
    expect(await signup({ action: 'send', email: 'x@mailinator.com', password: PASSWORD })).toMatchObject({
      code: 'email_address_invalid',
      error: expect.stringContaining('real email address'),
    })
    // The password is judged when the code is asked for, so a weak one is reported before any mail
    // is needed.
    expect(await signup({ action: 'send', email: late, password: 'short' })).toMatchObject({
      code: 'weak_password',
    })
  })

  test('takes over the row that a store entered for the address, which a bare sign-up does not', async () => {
    const email = 'entered@mail.io'
    const [row] = await backend.database.query<{ id: string }>(
      `insert into users (name, email, status) values ('Entered', $1, 'inactive') returning id`,
      [email],
    )
    // A bare sign-up proves nothing about the address, so it may not claim the row. The sign-up
    // with a code may, and keeps the row's id, so whatever refers to that user stays valid.
    const bare = await backend.client().auth.signUp({ email, password: PASSWORD })
    expect(bare.error?.code).toBe('user_already_exists')
    await signup({ action: 'send', email, password: PASSWORD })
    await signup({ action: 'verify', email, code: lastCode() })
    const { data } = await backend.client().auth.signInWithPassword({ email, password: PASSWORD })
    expect(data.user?.id).toBe(row?.id)
    expect(await backend.database.query('select status from users where email = $1', [email])).toEqual([
      { status: 'active' },
    ])
  })
})

describe('an operator', () => {
  test('opens the console for this sign-in only, by a code mailed to the own address', async () => {
    const { id, email, client } = await operator()
    const isOperator = async (one = client) => (await one.rpc('set_super_admin_context')).error === null
    // The address in the body is ignored: the code goes to the account's own, as the next check
    // shows.
    expect(await call(client, 'super-admin-otp', { action: 'send', email: 'thief@mail.example' })).toEqual({
      ok: true,
    })
    expect(backend.mails.at(-1)?.to).toBe(email)
    const code = lastCode()
    expect(await call(client, 'super-admin-otp', { action: 'verify', email, code: other(code) })).toEqual({
      error: 'That code is incorrect.',
      code: 'bad_code',
    })
    expect(await isOperator()).toBe(false)
    expect(await call(client, 'super-admin-otp', { action: 'verify', email, code })).toEqual({ user_id: id })
    expect(await isOperator()).toBe(true)

    const elsewhere = backend.client()
    const { data } = await elsewhere.auth.signInWithPassword({ email, password: PASSWORD })
    // The same account in a second session has no console, because the code opened it for the
    // first session only.
    expect(await isOperator(elsewhere)).toBe(false)
    await elsewhere.auth.updateUser({ password: 'changed after a theft' })
    // Changing the password in one session closes the console of the other. `data.session` guards
    // the check: had the sign-in failed, the result would be null, which is not `false`, and the
    // test would fail.
    expect(data.session && (await isOperator())).toBe(false)
  })

  test('is nobody else', async () => {
    const { client } = await person()
    // The count of mails shows that a refused request also sends nothing.
    const before = backend.mails.length
    for (const action of ['send', 'verify', 'send_merchant_ban'])
      expect(await call(client, 'super-admin-otp', { action })).toHaveProperty('error')
    expect(backend.mails.length).toBe(before)
  })

  test('confirms a grave change once, with the code for that change; wrong tries count', async () => {
    const { client } = await operator()
    // The casts are needed because `risky` exists only in this test's database and the client's
    // types do not know it.
    const risky = async (code: string | null) =>
      (await client.rpc('risky' as never, { p_otp_code: code } as never)).error?.message ?? 'done'
    expect(await risky(null)).toBe('step_up_required')
    await call(client, 'super-admin-otp', { action: 'send_agency_go_live' })
    // The digits are right but were mailed for another change, so they must not confirm this one.
    expect(await risky(lastCode())).toMatch(/wrong/)
    await call(client, 'super-admin-otp', { action: 'send_merchant_ban' })
    expect(await risky(lastCode())).toBe('done')
    expect(await risky(lastCode())).toMatch(/wrong/)

    await call(client, 'super-admin-otp', { action: 'send_merchant_ban' })
    // Each wrong try ends its call with an error and has to be counted all the same; after five,
    // the right code no longer works.
    for (let n = 0; n < 5; n++) await risky(other(lastCode()))
    expect(await risky(lastCode())).toMatch(/wrong/)
  })

  test('has nine wrong tries a day, also when they are sent at once; a right code costs none', async () => {
    const { client } = await operator()
    const newCode = () => call(client, 'super-admin-otp', { action: 'send_merchant_ban' })
    const risky = async (code: string) =>
      (await client.rpc('risky' as never, { p_otp_code: code } as never)).error?.message ?? 'done'
    const atOnce = (codes: string[]) => Promise.all(codes.map(risky))
    for (let n = 0; n < 2; n++) {
      await newCode()
      expect(await risky(lastCode())).toBe('done')
    }
    await newCode()
    // Four wrong tries stay below the five that end a code. The next code takes five more, and 4 +
    // 5 = 9 is the share of the day.
    await atOnce(Array(4).fill(other(lastCode())))
    await newCode()
    const wrong = Array(20).fill(other(lastCode()))
    // The right code is sent amid 40 wrong ones at the same moment. It must not slip through while
    // the tries are still being counted.
    expect(await atOnce([...wrong, lastCode(), ...wrong])).not.toContain('done')
    // With the day's tries used up, not even a new code is to be had.
    expect(await newCode()).toMatchObject({ error: { code: 'too_many_guesses' } })
  })
})

test('a member of an agency signs in to it by code, and is answered with the words the page knows', async () => {
  const { id, email, client } = await person()
  const agency = (body: object) => call(client, 'agency-otp', { agency_id: AGENCY, ...body })
  const isOpen = async () => (await client.rpc('has_agency_session', { p_agency_id: AGENCY })).data
  // Somebody who is no member is refused in two ways: signing in answers with a flat word for the
  // page, the other request with a nested code.
  expect(await agency({ action: 'send_agency_login' })).toMatchObject({ error: 'could_not_send_code' })
  expect(await agency({ action: 'send_agency_pricing' })).toMatchObject({ error: { code: 'not_allowed' } })
  await backend.database.query(
    `insert into agency_members (agency_id, user_id, role) values ($1, $2, 'member')`,
    [AGENCY, id],
  )
  expect(await agency({ action: 'send_agency_login' })).toEqual({ ok: true })
  expect(backend.mails.at(-1)?.to).toBe(email)
  const code = lastCode()
  expect(await agency({ action: 'verify', code: '' })).toMatchObject({ error: 'code_required' })
  expect(await agency({ action: 'verify', code: other(code) })).toMatchObject({ error: 'invalid_code' })
  expect(await isOpen()).toBe(false)
  // Spaces around a pasted code are ignored. The wrong try before it did not use the code up.
  expect(await agency({ action: 'verify', code: ` ${code} ` })).toEqual({ ok: true })
  expect(await isOpen()).toBe(true)
  expect(await agency({ action: 'verify', code })).toMatchObject({ error: 'code_already_used' })
  // The same request was refused at the start; now the person is a member and has the agency open.
  expect(await agency({ action: 'send_agency_pricing' })).toEqual({ ok: true })
})
