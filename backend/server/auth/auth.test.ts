import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { createAccount } from './accounts.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

const PASSWORD = 'a good password'
let people = 0
async function person(email = `person${++people}@mail.example`) {
  const id = await createAccount(backend, { email, password: PASSWORD, metadata: { name: 'Ada' } })
  return { id, email }
}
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
    expect(data.user).toMatchObject({
      email: 'new.person@mail.example',
      user_metadata: { full_name: 'New Person' },
    })
    const [row] = await backend.database.query('select * from users where id = $1', [data.user?.id])
    expect(row).toMatchObject({
      name: 'New Person',
      email: 'new.person@mail.example',
      role: null,
      permissions: null,
      store_id: null,
      is_super_admin: false,
    })
  })

  test.each([
    ['a taken address in other letters', 'TAKEN@mail.example', PASSWORD, 'user_already_exists'],
    ['a short password', 'short@mail.example', '1234567', 'weak_password'],
    ['no address', 'nobody', PASSWORD, 'email_address_invalid'],
  ])('refuses %s', async (_, email, password, code) => {
    await person('taken@mail.example').catch(() => null)
    const { data, error } = await backend.client().auth.signUp({ email, password })
    expect(error?.code).toBe(code)
    expect(data.session).toBeNull()
  })
})

describe('signing in', () => {
  test('answers alike for a wrong password and an unknown address', async () => {
    const { email } = await person()
    const wrong = await signIn(email, 'wrong password')
    const unknown = await signIn('unknown@mail.example')
    expect(wrong.error).toMatchObject({ code: 'invalid_credentials', status: 400 })
    expect(unknown.error?.message).toBe(wrong.error?.message)
  })

  test('makes an address wait after ten wrong passwords, and no other', async () => {
    const [{ email }, other] = [await person(), await person()]
    await Promise.all(Array.from({ length: 10 }, () => signIn(email, 'wrong password')))
    const answer = await backend.fetch('http://merovant.test/auth/v1/token?grant_type=password', {
      method: 'POST',
      body: JSON.stringify({ email, password: PASSWORD }),
    })
    expect(answer.status).toBe(429)
    expect(Number(answer.headers.get('retry-after'))).toBeGreaterThan(0)
    expect((await signIn(email)).error?.code).toBe('over_request_rate_limit')
    expect((await signIn(other.email)).error).toBeNull()
  })
})

describe('a session', () => {
  test('is renewed with rotation; two tabs may send the same token, a late one ends the session', async () => {
    const { email } = await person()
    const { client, session } = await signIn(email)
    const first = { refresh_token: session?.refresh_token ?? '' }
    const [one, two] = await Promise.all([
      client.auth.refreshSession(first),
      backend.client().auth.refreshSession(first),
    ])
    expect(one.error ?? two.error).toBeNull()
    expect(one.data.session?.refresh_token).not.toBe(first.refresh_token)
    await backend.database.query("update auth.sessions set refreshed_at = now() - interval '1 minute'")
    const stolen = await backend.client().auth.refreshSession(first)
    expect(stolen.error?.code).toBe('refresh_token_already_used')
    const after = await backend
      .client()
      .auth.refreshSession({ refresh_token: one.data.session?.refresh_token ?? '' })
    expect(after.error?.code).toBe('refresh_token_not_found')
  })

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
        expect(!!refreshed.data.session).toBe(!!data.user)
        return !!data.user
      }),
    )
    expect(alive).toEqual(open)
  })

  test('a new password ends the other sessions and the old password', async () => {
    const { email } = await person()
    const [here, there] = [await signIn(email), await signIn(email)]
    const { data, error } = await here.client.auth.updateUser({
      password: 'another password',
      data: { full_name: 'Ada L' },
    })
    expect(error).toBeNull()
    expect(data.user?.user_metadata).toEqual({ name: 'Ada', full_name: 'Ada L' })
    expect((await here.client.auth.getUser()).data.user?.email).toBe(email)
    expect((await there.client.auth.getUser()).data.user).toBeNull()
    expect((await signIn(email)).error?.code).toBe('invalid_credentials')
    expect((await signIn(email, 'another password')).error).toBeNull()
  })
})
