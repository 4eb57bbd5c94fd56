/*
 * Runs sign-up, sign-in, sessions and mailed codes end to end against one test backend, mostly
 * through the client library and in places by bare requests or SQL. The backend opens before the
 * first test and closes after the last, so accounts, counted attempts and mails pile up in
 * between; tests therefore take addresses of their own and compare mail counts with an earlier
 * count. Codes and links are read from the text of the mail recorded last. Where time or many
 * attempts matter, the tests rewrite timestamps and counters in the database instead of waiting.
 */
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { runJobs } from '../../testing/jobs.ts'
import { createApp } from '../app.ts'
import { createAccount } from './accounts.ts'
import { pruneSessions } from './sessions.jobs.ts'
import { openSession } from './sessions.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

const PASSWORD = 'a good password'
/**
 * Numbers the default addresses. A repeated one would make createAccount throw
 * user_already_exists, as the tests share a database.
 */
let people = 0
/**
 * The account is confirmed from the start and no session is opened. Being confirmed matters below:
 * a mailed link or code that proves the address again doesn't wipe the password.
 */
async function person(email = `person${++people}@mail.example`) {
  const id = await createAccount(backend, { email, password: PASSWORD, metadata: { name: 'Ada' } })
  return { id, email }
}
/**
 * Each call uses a new client, so two calls for one person give two independent sessions. A
 * refusal comes back as `error` and isn't thrown, which lets tests check its code.
 */
async function signIn(email: string, password = PASSWORD) {
  const client = backend.client()
  const { data, error } = await client.auth.signInWithPassword({ email, password })
  return { client, session: data.session, error }
}

describe('signing up', () => {
  test('opens a session at once and a row for the person, without any right from metadata', async () => {
    const client = backend.client()
    const { data, error } = await client.auth.signUp({
      email: 'New.Person@Mail.example',
      password: PASSWORD,
      options: { data: { full_name: 'New Person', role: 'owner', is_super_admin: true } },
    })
    expect(error).toBeNull()
    expect(data.session?.access_token).toBeTruthy()
    // Checks just the listed fields, so further metadata may be present. The address was sent in
    // mixed case and has to come back in lower case.
    expect(data.user).toMatchObject({
      email: 'new.person@mail.example',
      user_metadata: { full_name: 'New Person' },
    })
    const [row] = await backend.database.query('select * from users where id = $1', [data.user?.id])
    // The name comes from full_name, since addAccount takes the first of name and full_name that
    // is a non-blank string. The role and is_super_admin sent in the metadata must leave the
    // columns of the same names untouched.
    expect(row).toMatchObject({
      name: 'New Person',
      email: 'new.person@mail.example',
      role: null,
      permissions: [],
      store_id: null,
      is_super_admin: false,
    })
  })

  test.each([
    ['a taken address in other letters', 'TAKEN@mail.example', PASSWORD, 'user_already_exists'],
    ['a short password', 'short@mail.example', '1234567', 'weak_password'],
    ['no address', 'nobody', PASSWORD, 'email_address_invalid'],
    ['an address in brackets', '<ada@shop.co>', PASSWORD, 'email_address_invalid'],
  ])('refuses %s', async (_, email, password, code) => {
    // Runs before each row of the table. From the second row on the account exists and
    // createAccount throws, which is ignored; a row that is run alone still finds the address
    // taken.
    await person('taken@mail.example').catch(() => null)
    const { data, error } = await backend.client().auth.signUp({ email, password })
    expect(error?.code).toBe(code)
    expect(data.session).toBeNull()
  })
})

describe('signing in', () => {
  // A different message would tell the sender which addresses have an account.
  test('answers alike for a wrong password and an unknown address', async () => {
    const { email } = await person()
    const wrong = await signIn(email, 'wrong password')
    const unknown = await signIn('unknown@mail.example')
    expect(wrong.error).toMatchObject({ code: 'invalid_credentials', status: 400 })
    expect(unknown.error?.message).toBe(wrong.error?.message)
  })

  // Bypasses the client library to choose the sender's address and the cookie. The last argument
  // of `request` is the environment, shaped like the one that Hono's Node server passes, with the
  // socket of the incoming request. Each call builds a new app, so a count kept inside an app
  // instance would not reach the next request.
  const signInFrom = (remoteAddress: string, email: string, password = PASSWORD, cookie = '') =>
    createApp(backend).request(
      '/auth/v1/token?grant_type=password',
      { method: 'POST', body: JSON.stringify({ email, password }), headers: { cookie } },
      { incoming: { socket: { remoteAddress } } },
    )

  test('makes a sender wait after ten wrong passwords, for that address alone', async () => {
    const [{ email }, other] = [await person(), await person()]
    await Promise.all(Array.from({ length: 110 }, () => signInFrom('192.0.2.1', email, 'wrong password')))
    const answer = await signInFrom('192.0.2.1', email)
    expect(answer.status).toBe(429)
    expect(Number(answer.headers.get('retry-after'))).toBeGreaterThan(0)
    // The wait belongs to the pair of sender and account: the same sender gets into another
    // account, and another sender into the same account.
    expect((await signInFrom('192.0.2.1', other.email)).status).toBe(200)
    expect((await signInFrom('192.0.2.2', email)).status).toBe(200)
  })

  test('makes everybody wait after a hundred wrong passwords, but on a device that the account knows', async () => {
    const [{ email }, other] = [await person(), await person()]
    // Keeps the name and value of the cookie and drops its attributes, as a browser does when it
    // sends the cookie back.
    const cookie = (await signInFrom('192.0.2.4', email)).headers.get('set-cookie')?.split(';')[0]
    // The update below changes only a row that exists, so one wrong password comes first to leave
    // a count that can be raised to 100.
    await signInFrom('192.0.2.3', email, 'wrong password')
    await backend.database.query('update auth.attempts set count = 100 where what = $1', [
      `password:${email}`,
    ])
    // This sender has just signed in with the right password, but sends no cookie now. The cookie
    // makes a device known, not the network address.
    expect((await signInFrom('192.0.2.4', email)).status).toBe(429)
    expect((await signInFrom('192.0.2.5', email, PASSWORD, cookie)).status).toBe(200)

    // The cookie speaks for no other account, and guesses on the device are counted too.
    const tries = async (address: string) => {
      // Ten wrong guesses use up the allowance, and the answer to the eleventh is what the caller
      // checks.
      await Promise.all(Array.from({ length: 10 }, () => signInFrom('192.0.2.5', address, 'wrong', cookie)))
      return signInFrom('192.0.2.5', address, 'wrong', cookie)
    }
    expect((await tries(other.email)).status).toBe(429)
    expect((await signInFrom('192.0.2.6', other.email, PASSWORD, cookie)).status).toBe(200)
    expect((await tries(email)).status).toBe(429)
    // For the account that the cookie does name, the guesses are counted against the device.
    // Moving to a new sender address with the same cookie therefore doesn't end the wait.
    expect((await signInFrom('192.0.2.6', email, PASSWORD, cookie)).status).toBe(429)
  })

  test('fails where the password was replaced while it was being checked', async () => {
    const { id } = await person()
    // openSession is given the hash that the password was checked against. One that differs from
    // the stored hash stands for a change of password between the check and the opening, without
    // having to time a race.
    await expect(openSession(backend, id, 'password', 'the former hash')).rejects.toThrow(
      'Invalid email or password',
    )
  })
})

describe('a session', () => {
  test('is renewed with rotation; a token may be sent again after a lost response, a late one ends the session', async () => {
    const { email } = await person()
    const { client, session } = await signIn(email)
    const first = { refresh_token: session?.refresh_token ?? '' }
    // Two clients send the same token at once, as happens when a response is lost and the request
    // repeated. Both must succeed.
    const [one, two] = await Promise.all([
      client.auth.refreshSession(first),
      backend.client().auth.refreshSession(first),
    ])
    expect(one.error ?? two.error).toBeNull()
    expect(one.data.session?.refresh_token).not.toBe(first.refresh_token)
    // Moves the last renewal of all sessions into the past, so that the server finds the given
    // time elapsed.
    const waitFor = (time: string) =>
      backend.database.query('update auth.sessions set refreshed_at = refreshed_at - $1::interval', [time])
    // After two minutes the replaced token is still accepted; after ten more it is refused.
    await waitFor('2 minutes')
    expect((await backend.client().auth.refreshSession(first)).error).toBeNull()
    await waitFor('10 minutes')
    const stolen = await backend.client().auth.refreshSession(first)
    expect(stolen.error?.code).toBe('refresh_token_already_used')
    // The late token ends the whole session, so the newer token that came from the first renewal
    // is gone as well, not just the one that was sent late.
    const after = await backend
      .client()
      .auth.refreshSession({ refresh_token: one.data.session?.refresh_token ?? '' })
    expect(after.error?.code).toBe('refresh_token_not_found')
  })

  // Each pair tells whether the session that signs out and the other one are still alive
  // afterwards: `local` ends the first, `others` the second, `global` both.
  test.each([
    ['local', [false, true]],
    ['others', [true, false]],
    ['global', [false, false]],
  ] as const)('signing out with scope %s ends what it should', async (scope, open) => {
    const { email } = await person()
    const [here, there] = [await signIn(email), await signIn(email)]
    expect((await here.client.auth.signOut({ scope })).error).toBeNull()
    const alive = await Promise.all(
      [here, there].map(async ({ session }) => {
        const { data } = await backend.client().auth.getUser(session?.access_token)
        const refreshed = await backend
          .client()
          .auth.refreshSession({ refresh_token: session?.refresh_token ?? '' })
        // Access token and refresh token must agree: a session that has ended may be neither used
        // nor renewed.
        expect(!!refreshed.data.session).toBe(!!data.user)
        const bearer = backend.client(session?.access_token)
        // Signing out can't alter an access token already handed out, so a 401 means that the
        // server also checks whether its session still exists.
        expect((await bearer.from('users').select('id')).status).toBe(data.user ? 200 : 401)
        const called = await bearer.functions.invoke('super-admin-otp', { body: { action: 'send' } })
        // This person is no super admin and is refused either way. The 403 shows that the session
        // was recognized and only the right was lacking.
        expect(called.response?.status).toBe(data.user ? 403 : 401)
        return !!data.user
      }),
    )
    expect(alive).toEqual(open)
  })

  test('a new password ends the other sessions and the old password', async () => {
    const { email } = await person()
    const [here, there] = [await signIn(email), await signIn(email)]
    // Whoever finds a browser signed in doesn't know the present password.
    await backend.database.query(`update auth.sessions set created_at = created_at - interval '1 hour'`)
    const found = await here.client.auth.updateUser({ password: 'of a passer-by' })
    expect(found.error?.code).toBe('reauthentication_needed')
    // Shows that the refused change left the old password in force. It also signs in on a new
    // client, after which the older session of `here` may change the password: a recent sign-in to
    // the account is enough, even in another session.
    expect((await signIn(email)).error).toBeNull()
    const { data, error } = await here.client.auth.updateUser({
      password: 'another password',
      data: { full_name: 'Ada L' },
    })
    expect(error).toBeNull()
    // New metadata is merged into the old: `name` stays although only `full_name` was sent.
    expect(data.user?.user_metadata).toEqual({ name: 'Ada', full_name: 'Ada L' })
    expect((await here.client.auth.getUser()).data.user?.email).toBe(email)
    expect((await there.client.auth.getUser()).data.user).toBeNull()
    expect((await signIn(email)).error?.code).toBe('invalid_credentials')
    expect((await signIn(email, 'another password')).error).toBeNull()
  })
})

describe('mailed links and codes', () => {
  // Reads a list that all tests share, so it has to be called before anything else sends a mail.
  const lastMail = () => backend.mails.at(-1)
  const linkIn = (text = '') => text.match(/http\S+\/auth\/v1\/verify\S+/)?.[0] ?? ''

  test('a recovery link opens a session that says so, until it has been used, on the page that asked', async () => {
    const { email } = await person()
    // A session from before the recovery, to see below that the new password ends it.
    const { client } = await signIn(email)
    const asked = await client.functions.invoke('auth-email', {
      body: {
        type: 'recovery',
        email: email.toUpperCase(),
        redirect_to: 'http://merovant.test/reset-password',
      },
    })
    expect(asked.data).toEqual({ success: true })
    expect(lastMail()?.to).toBe(email)
    const link = linkIn(lastMail()?.text)
    // As mail filters do.
    expect((await backend.fetch(link, { method: 'HEAD' })).status).toBe(200)
    // Opens the link fully once before the person does. For a recovery, checkLink leaves the
    // link's hash in place, so the next opening still gets a session.
    await backend.fetch(link)

    const opened = await backend.fetch(link)
    const target = new URL(opened.headers.get('location') ?? '')
    expect(target.origin + target.pathname).toBe('http://merovant.test/reset-password')
    // The tokens travel in the fragment of the address, which browsers don't send to the server of
    // the page.
    const session = new URLSearchParams(target.hash.slice(1))
    expect(session.get('type')).toBe('recovery')
    const recovering = backend.client()
    const { data } = await recovering.auth.setSession({
      access_token: session.get('access_token') ?? '',
      refresh_token: session.get('refresh_token') ?? '',
    })
    expect(data.user?.email).toBe(email)
    expect((await recovering.auth.getClaims()).data?.claims.amr).toMatchObject([{ method: 'recovery' }])
    expect((await recovering.auth.updateUser({ password: 'chosen anew' })).error).toBeNull()
    // The recovering session ends too, unlike the session that makes an ordinary change of
    // password, which goes on.
    for (const ended of [client, recovering])
      expect((await ended.from('users').select('id')).status).toBe(401)
    expect((await signIn(email, 'chosen anew')).error).toBeNull()

    const again = new URL((await backend.fetch(link)).headers.get('location') ?? '')
    expect(new URLSearchParams(again.hash.slice(1)).get('error_code')).toBe('otp_expired')
  })

  test('asking for an unknown address answers the same and mails nothing', async () => {
    const before = backend.mails.length
    const { data, error } = await backend
      .client()
      .functions.invoke('auth-email', { body: { type: 'recovery', email: 'ghost@mail.example' } })
    expect({ data, error }).toEqual({ data: { success: true }, error: null })
    expect(backend.mails.length).toBe(before)
  })

  test('a link never carries a session to a stranger’s site, and to an agency’s only for its own people', async () => {
    const [{ email, id }, merchant, employee] = [await person(), await person(), await person()]
    await backend.database.script(`
      insert into agencies (id, name, slug, status)
      values ('00000000-0000-4000-8000-000000000001', 'Harbour', 'harbour', 'active');
      insert into agency_domains (agency_id, host, kind, status)
      values ('00000000-0000-4000-8000-000000000001', 'shop.harbour.example', 'custom', 'active')`)
    const [store] = await backend.database.query<{ id: string }>(
      `insert into stores (store_name, store_code, owner_id, agency_id)
       values ('Quay', 'QUAY01', $1, '00000000-0000-4000-8000-000000000001') returning id`,
      [merchant.id],
    )
    // Stores list whom they like as staff: that alone makes nobody the agency's.
    for (const who of [id, employee.id])
      await backend.database.query(
        `insert into user_stores (user_id, store_id, role) values ($1, $2, 'staff')`,
        [who, store?.id],
      )
    // Both people are listed in user_stores; the accepted invitation is the one difference between
    // them. It shows that the employee agreed to belong to the store, and so opens the agency's
    // site to them.
    await backend.database.query(
      `insert into user_invitations (store_id, email, role, link_hash, status) values ($1, $2, 'staff', 'x', 'accepted')`,
      [store?.id, employee.email],
    )
    // Asks for a recovery, opens the mailed link and returns where it leads, without the fragment
    // that carries the tokens.
    const targetFor = async (redirectTo: string, email: string) => {
      await backend.client().auth.resetPasswordForEmail(email, { redirectTo })
      const opened = await backend.fetch(linkIn(lastMail()?.text))
      const target = new URL(opened.headers.get('location') ?? '')
      return target.origin + target.pathname
    }
    const own = 'http://merovant.test'
    const agency = 'http://shop.harbour.example'
    // Each row holds the site asked for, the person, and the site reached. In the second,
    // everything before the @ is user information and the host is evil.example, so comparing the
    // beginning of the text would be fooled. Subdomains of the own host are accepted. The agency's
    // site is reached by the store's owner and the invited employee, while the person merely
    // listed as staff lands on the own site.
    for (const [wanted, who, reached] of [
      ['https://evil.example', email, own],
      ['http://merovant.test@evil.example', email, own],
      ['http://shop.merovant.test', email, 'http://shop.merovant.test'],
      [agency, email, own],
      [agency, merchant.email, agency],
      [agency, employee.email, agency],
    ] as const)
      expect([wanted, await targetFor(`${wanted}/reset-password`, who)]).toEqual([
        wanted,
        `${reached}/reset-password`,
      ])
    // The last row was the employee's recovery on the agency's site, so the mail bears the
    // agency's name.
    expect(lastMail()?.fromName).toBe('Harbour')

    await backend
      .client()
      .auth.resetPasswordForEmail(merchant.email, { redirectTo: `${agency}/reset-password` })
    // The domain loses its active status after the mail has gone out. The target is judged when
    // the link is opened, so the link falls back to the own site.
    await backend.database.query(`update agency_domains set status = 'pending'`)
    const opened = await backend.fetch(linkIn(lastMail()?.text))
    expect(new URL(opened.headers.get('location') ?? '').origin).toBe(own)
  })

  test('strangers who ask for an address again and again leave its owner a link that works', async () => {
    const { email, id, client } = { ...(await person()), client: backend.client() }
    const before = backend.mails.length
    // All twenty requests succeed, though only five send a mail, so those who ask don't learn of
    // the limit. The requests beyond it must not make a new code either: makeCode would replace
    // the hash of the link mailed last and leave the owner with a dead one.
    for (let n = 0; n < 20; n++)
      expect((await backend.client().auth.resetPasswordForEmail(email)).error).toBeNull()
    expect(backend.mails.length - before).toBe(5)
    const link = linkIn(lastMail()?.text)

    // Codes for the account's own console count apart.
    await backend.database.query('update users set is_super_admin = true where id = $1', [id])
    await client.auth.signInWithPassword({ email, password: PASSWORD })
    // Still sends a code although the recovery mails for this account are used up.
    const sent = await client.functions.invoke('super-admin-otp', { body: { action: 'send' } })
    expect(sent.data).toEqual({ ok: true })
    expect(new URL((await backend.fetch(link)).headers.get('location') ?? '').hash).toContain('access_token=')
  })

  test('nine wrong codes are all that a day allows, and a mailed link ends the wait', async () => {
    const { email, id } = await person()
    await backend.database.query('update users set is_super_admin = true where id = $1', [id])
    const { client } = await signIn(email)
    // Returns the error code of a refusal, or the data of a success, so that outcomes of both
    // kinds can be compared directly.
    const operate = async (body: object) => {
      const { data, error } = await client.functions.invoke('super-admin-otp', { body })
      return error ? (await error.context.json()).code : data
    }
    const outcomes: string[] = []
    for (let codes = 0; codes < 2; codes++) {
      await operate({ action: 'send' })
      const right = lastMail()?.text.match(/^\d{6}$/m)?.[0]
      // Picks a code that is surely wrong, even in the rare case that the right one is 000000.
      const code = right === '000000' ? '000001' : '000000'
      for (let n = 0; n < 5; n++) outcomes.push(await operate({ action: 'verify', code }))
    }
    // Two codes with five tries each make ten. The fifth try on the second code is thus the tenth
    // of the day and is answered with `locked`.
    expect(outcomes).toEqual([...Array(9).fill('bad_code'), 'locked'])
    expect(await operate({ action: 'send' })).toBe('too_many_guesses')
    await backend.client().auth.resetPasswordForEmail(email)
    // Opening the link proves that the person reads the account's mail, so the wrong codes are
    // forgotten and a new code may be sent.
    await backend.fetch(linkIn(lastMail()?.text))
    expect(await operate({ action: 'send' })).toEqual({ ok: true })
  })

  test('the first confirmation of an address ends the password and sessions from before; a later one does not', async () => {
    const email = 'squatted@mail.example'
    // Asks for a code by mail and signs in with it, which also proves the address. The code is the
    // line of the mail that consists of six digits alone.
    async function signInByCode() {
      const client = backend.client()
      await client.auth.signInWithOtp({ email })
      await client.auth.verifyOtp({
        email,
        token: lastMail()?.text.match(/^\d{6}$/m)?.[0] ?? '',
        type: 'email',
      })
      return client
    }
    const squatter = backend.client()
    // Signs up without proving the address, so the account stays unconfirmed until its owner uses
    // a mailed code.
    await squatter.auth.signUp({ email, password: PASSWORD })
    const accomplice = await person()
    // Gives the unconfirmed account a store and makes the accomplice an admin there: access given
    // away before the owner of the address arrives.
    await backend.database.query(
      `with shop as (insert into stores (store_name, store_code, owner_id)
         select 'Front', 'FRONT1', id from users where email = $1 returning id)
       insert into user_stores (user_id, store_id, role) select $2, id, 'admin' from shop`,
      [email, accomplice.id],
    )
    const inside = (await signIn(accomplice.email)).client
    const storesSeen = async () =>
      (await inside.from('stores').select('owner_id').eq('store_code', 'FRONT1')).data
    expect(await storesSeen()).toMatchObject([{ owner_id: expect.any(String) }])
    const owner = await signInByCode()
    // The accomplice still sees the store, but it no longer belongs to the account. What is cut is
    // the tie between store and account, not the membership.
    expect(await storesSeen()).toMatchObject([{ owner_id: null }])
    expect((await squatter.from('users').select('id')).status).toBe(401)
    expect((await signIn(email)).error?.code).toBe('invalid_credentials')

    await owner.auth.updateUser({ password: 'the owner’s own' })
    // Proves the address a second time. confirmed_at is already set, so confirmAddress stops
    // before it touches sessions, and the owner's session and chosen password survive.
    await signInByCode()
    expect((await owner.from('users').select('id')).status).toBe(200)
    expect((await signIn(email, 'the owner’s own')).error).toBeNull()
  })

  test('a code signs in, makes the account of a new address, and locks after five wrong tries', async () => {
    const email = 'fresh@mail.example'
    const client = backend.client()
    expect(
      (await client.auth.signInWithOtp({ email, options: { data: { name: 'Fresh' } } })).error,
    ).toBeNull()
    const code = lastMail()?.text.match(/^\d{6}$/m)?.[0] ?? ''
    // A mail filter has opened the link.
    await backend.fetch(linkIn(lastMail()?.text))
    // The opened link doesn't spoil the code, as checkLink replaces only the link's hash.
    const { data } = await client.auth.verifyOtp({ email, token: code, type: 'email' })
    expect(data.user).toMatchObject({ email, user_metadata: { name: 'Fresh' } })
    expect(data.user?.email_confirmed_at).toBeTruthy()
    // A used code is refused when it is sent again.
    expect((await client.auth.verifyOtp({ email, token: code, type: 'email' })).error?.code).toBe(
      'otp_expired',
    )

    await client.auth.signInWithOtp({ email })
    const right = lastMail()?.text.match(/^\d{6}$/m)?.[0] ?? ''
    const wrong = right === '000000' ? '000001' : '000000'
    // After five wrong tries even the right code is refused, with the same error as an expired
    // one.
    for (let n = 0; n < 5; n++) await client.auth.verifyOtp({ email, token: wrong, type: 'email' })
    expect((await client.auth.verifyOtp({ email, token: right, type: 'email' })).error?.code).toBe(
      'otp_expired',
    )
  })
})

test('a device that has been away for three months has to sign in again, another stays signed in', async () => {
  const { email } = await person()
  const [away, used] = [await signIn(email), await signIn(email)]
  // The middle part of the access token holds its claims; session_id tells which of the two
  // sessions belongs to the device that was away.
  const { sub, session_id } = JSON.parse(atob(away.session?.access_token.split('.')[1] ?? ''))
  // Both sessions are a year old, so age alone must not end one. They differ in the last renewal,
  // 91 days ago against 89, on either side of the limit.
  await backend.database.query(
    `update auth.sessions set created_at = now() - interval '1 year',
       refreshed_at = now() - case when id = $2 then interval '91 days' else interval '89 days' end where user_id = $1`,
    [sub, session_id],
  )
  // Enqueuing only stores the job; runJobs carries it out before the sessions are tried.
  await pruneSessions.enqueue(backend.database, {})
  await runJobs(backend)
  expect((await away.client.auth.refreshSession()).error?.code).toBe('refresh_token_not_found')
  expect((await used.client.auth.refreshSession()).error).toBeNull()
})
