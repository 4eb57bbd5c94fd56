/*
 * Runs the sign-in, registration and password services against a test backend that answers in
 * place of the global fetch. The database is opened once and shared, so the order of the tests
 * matters: stores opened by the first ones are counted, reused or collided with later, and the
 * password change comes after the tests that sign in with the old one. Each test starts signed
 * out, and some swap fetch for a stub to imitate outages or another tab.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from 'vitest'
import { createAccount } from '../../../backend/server/auth/accounts.ts'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import type { RegistrationData } from './registration-service.ts'

let backend: TestBackend
let service: typeof import('./auth-service.ts') &
  typeof import('./registration-service.ts') &
  typeof import('./password-service.ts')
let client: typeof import('../backend/backend-client.ts')['backendClient']
let stores: typeof import('../store/store-service.ts')

// The services are imported here and not at the top, so that their modules load only after the
// test backend is open. Ada and Eve get accounts but no stores yet.
beforeAll(async () => {
  backend = await openTestApp()
  service = {
    ...(await import('./auth-service.ts')),
    ...(await import('./registration-service.ts')),
    ...(await import('./password-service.ts')),
  }
  stores = await import('../store/store-service.ts')
  client = (await import('../backend/backend-client.ts')).backendClient
  for (const { email, password } of [owner(), owner({ email: 'eve@shop.test' })])
    await createAccount(backend, { email, password })
})
afterAll(() => backend.close())
// Fetch is restored first, because the previous test may have left a stub that the sign-out would
// run into.
beforeEach(async () => {
  globalThis.fetch = backend.fetch
  await service.signOutSession()
  stores.forgetUserStores()
})

/**
 * Serves both as registration data and as credentials, since it holds the email and password;
 * `more` overrides single fields.
 */
const owner = (more: Partial<RegistrationData> = {}): RegistrationData => ({
  name: 'Ada',
  email: 'ada@shop.test',
  password: 'Difference1',
  role: 'owner',
  store_name: "Bob's Shop",
  business_country: 'Kenya',
  business_currency: 'KES',
  ...more,
})

const session = async () => (await client.auth.getSession()).data.session

describe('an owner', () => {
  // Signing up directly leaves the address unconfirmed, unlike the accounts made in `beforeAll`,
  // so the right password alone is not enough.
  test('who has not confirmed the address opens no store', async () => {
    const stranger = owner({ email: 'victim@shop.test' })
    await client.auth.signUp(stranger)
    expect(await service.registerAccount(stranger)).toMatchObject({
      user: null,
      error: 'Confirm your email address before you open a store.',
    })
  })

  test('opens a store that is set up at once', async () => {
    const first = await service.registerAccount(owner())
    expect(first.error).toBeNull()
    // The code matches the first six letters of the name in capitals, without apostrophe and
    // space: BOBSSHOP gives BOBSSH.
    expect(first.defaultStore).toMatchObject({
      store_name: "Bob's Shop",
      store_code: 'BOBSSH',
      currency: 'KES',
    })
    expect(first.defaultStore?.setup_complete).toBe(true)
    expect(first.user?.permissions).toContain('all')
    // A second client, signed in before the service signs out, shows that signing out ends only
    // the service's own session and not the person's other devices.
    const till = backend.client()
    await till.auth.signInWithPassword(owner())
    await service.signOutSession()
    expect(await session()).toBeNull()
    expect((await till.auth.getUser()).data.user?.email).toBe(owner().email)
  })

  test('adds a second store by the same password alone', async () => {
    const wrong = await service.registerAccount(owner({ store_name: 'Second', password: 'Wrong-one1' }))
    expect(wrong.error).toBe(
      'That email already has an account. Please enter your existing password to add another store.',
    )
    // The same name again can't get BOBSSH, which the first store holds, so the new store becomes
    // BOB001 and is the default one.
    const second = await service.registerAccount(owner({ store_name: "Bob's Shop" }))
    expect(second.availableStores.map(({ store_code }) => store_code).sort()).toEqual(['BOB001', 'BOBSSH'])
    expect(second.defaultStore?.store_code).toBe('BOB001')

    const again = await service.loginWithPassword(owner())
    expect(again.user?.stores.map(({ role }) => role)).toEqual(['owner', 'owner'])
    expect(await stores.getCurrentUserStores(again.user ?? undefined)).toHaveLength(2)
  })

  test('is told what is missing, and staff that they need an invitation', async () => {
    const nameless = await service.registerAccount(owner({ email: 'new@shop.test', store_name: '' }))
    expect(nameless.error).toBe('Store name is required for business owner registration')
    const staff = owner({ email: 'new@shop.test', role: 'cashier' })
    expect((await service.registerAccount(staff)).error).toBe(
      'Store association is required for employee registration',
    )
    // Takes a store that the earlier tests opened. Even a valid store id doesn't let a cashier
    // join without an invitation.
    const [shop] = await backend.database.query<{ id: string }>(
      'select id from stores where not is_master_store',
    )
    const joining = await service.registerAccount({ ...staff, store_id: shop?.id })
    expect(joining).toMatchObject({ user: null, error: expect.stringContaining('invitation') })
    // Only the number of rows counts, so the query selects no columns.
    expect(await backend.database.query("select from users where email = 'new@shop.test'")).toHaveLength(0)
  })

  // Eve's password is right, so the taken code is the only reason for the refusal. No session may
  // remain from the attempt.
  test('whose new store is refused stays signed out', async () => {
    const taken = await service.registerAccount(owner({ email: 'eve@shop.test', store_code: 'BOBSSH' }))
    expect(taken.user).toBeNull()
    expect(taken.error).toBe('This store code is already in use. Please choose another.')
    expect(await session()).toBeNull()
  })
})

describe('signing in', () => {
  test('refuses a wrong password, and leaves no session behind when the profile is missing', async () => {
    expect(await service.loginWithPassword({ email: 'ada@shop.test', password: 'nope' })).toMatchObject({
      user: null,
      error: 'Invalid email or password',
    })
    expect((await service.loginWithPassword({ email: '', password: 'x' })).error).toBe(
      'Email and password are required',
    )
    // Fails only the requests for user rows. The password is still accepted, so a session has
    // begun by the time the profile can't be read, and it has to be ended again.
    globalThis.fetch = async (input, init) =>
      String(input).includes('/rest/v1/users')
        ? Response.json({ message: 'down' }, { status: 500 })
        : backend.fetch(input, init)
    const half = await service.loginWithPassword(owner())
    expect(half).toMatchObject({ user: null, session: null, error: 'User profile not found' })
    expect(await session()).toBeNull()
  })

  test('refuses whom the store has deactivated', async () => {
    const setStatus = (status: string) =>
      backend.database.query("update users set status = $1 where email = 'ada@shop.test'", [status])
    await setStatus('inactive')
    expect((await service.loginWithPassword(owner())).error).toMatch(/deactivated/)
    expect(await session()).toBeNull()
    // The database is shared, and the tests below sign in as Ada again.
    await setStatus('active')
  })
})

describe('a session that has expired', () => {
  const HOURS = 3_600_000
  const ownRows = () => client.from('user_stores').select('role').limit(1)
  // Signs in at the real time and then moves the clock two hours on, past the session's end.
  // Without fake timers this shifts only the date, so timeouts still run normally.
  beforeEach(async () => {
    await service.loginWithPassword(owner())
    vi.setSystemTime(Date.now() + 2 * HOURS)
  })
  afterEach(() => {
    vi.useRealTimers()
  })

  test('is renewed as soon as the connection is back', async () => {
    globalThis.fetch = async () => {
      throw new TypeError('Failed to fetch')
    }
    // Starts from the already shifted date, or the session would be valid again. The request is
    // started but not awaited, as it settles only while the 40 seconds are played through.
    vi.useFakeTimers({ now: Date.now() })
    const offline = ownRows().then(({ error }) => error?.message)
    await vi.advanceTimersByTimeAsync(40_000)
    // Going back to real timers also brings back the real date, so the shifted moment is saved and
    // set again.
    const now = Date.now()
    vi.useRealTimers()
    vi.setSystemTime(now)
    expect(await offline).toContain('Failed to fetch')

    globalThis.fetch = backend.fetch
    // Succeeds without a new sign-in, which shows that the failed renewal did not throw the
    // session away.
    expect(await ownRows()).toMatchObject({ error: null, data: [{ role: 'owner' }] })
  })

  test('is the one that another tab renews at the same time', async () => {
    // Plays the other tab: before the client sees the answer to its token request, a renewed
    // session is already in its storage. The body is read from a clone, because the client still
    // has to read the original. `expires_at` is in seconds, hence the division by 1000, and lies
    // an hour ahead.
    globalThis.fetch = async (input, init) => {
      const response = await backend.fetch(input, init)
      if (String(input).includes('/token')) {
        const renewed = { ...(await response.clone().json()), expires_at: Date.now() / 1000 + 3600 }
        // biome-ignore lint/complexity/useLiteralKeys: The field is protected.
        await client.auth['storage'].setItem(client.auth['storageKey'], JSON.stringify(renewed))
      }
      return response
    }
    expect(await ownRows()).toMatchObject({ error: null, data: [{ role: 'owner' }] })
  })
})

test('who may not or can not sign in is not told that the password is wrong', async () => {
  // Signs in with the right password while the given fetch answers, so any refusal stems from that
  // answer.
  const refusal = async (fetch: typeof globalThis.fetch) => {
    globalThis.fetch = fetch
    return (await service.loginWithPassword(owner())).error
  }
  // The server's own message has to come through for 429 and 503; only when there is no answer at
  // all does the service supply its own.
  const locked = { code: 'over_request_rate_limit', message: 'Too many attempts. Try again in 9 minutes.' }
  expect(
    await refusal(async () => Response.json(locked, { status: 429, headers: { 'retry-after': '540' } })),
  ).toBe(locked.message)
  const full = { code: 'busy', message: 'The server has no room left.' }
  expect(await refusal(async () => Response.json(full, { status: 503 }))).toBe(full.message)
  expect(
    await refusal(async () => {
      throw new TypeError('Failed to fetch')
    }),
  ).toBe('The server cannot be reached. Check your connection and try again.')
})

test('a password is changed only by who knows the present one, in the same session', async () => {
  await service.loginWithPassword(owner())
  const before = (await session())?.access_token
  const change = (present: string, next: string) => service.changePassword('', present, next)
  // Breaks three rules at once, with five characters, no capital and no number, and all three are
  // reported together.
  expect(await change('Difference1', 'short')).toEqual({
    success: false,
    error:
      'Password must be at least 8 characters, Password must contain at least one uppercase letter, Password must contain at least one number',
  })
  expect((await change('Difference1', 'Difference1')).error).toBe(
    'New password must be different from current password',
  )
  expect((await change('Wrong-one1', 'Analytical2')).error).toBe('Failed to change password')
  const answering = globalThis.fetch
  // The update is sent by PUT and is dropped here before it reaches the backend. The client can't
  // tell that from a lost answer, so the error says that the new password may count already. The
  // same change then succeeds with the old password, as nothing had been changed.
  globalThis.fetch = async (input, init) => {
    if (init?.method === 'PUT') throw new TypeError('Failed to fetch')
    return answering(input, init)
  }
  expect((await change('Difference1', 'Analytical2')).error).toContain('may count already')
  globalThis.fetch = answering
  expect(await change('Difference1', 'Analytical2')).toEqual({ success: true })
  // Checking the present password must not replace the session: the token is the same as before,
  // and the backend still accepts it.
  expect((await session())?.access_token).toBe(before)
  expect((await client.auth.getUser()).error).toBeNull()
  expect((await service.loginWithPassword(owner())).error).toBe('Invalid email or password')
  // From here on Ada's password is Analytical2, so a later test that signs in with plain `owner()`
  // would be refused.
  expect((await service.loginWithPassword(owner({ password: 'Analytical2' }))).error).toBeNull()
})

// Signing up yields working tokens even for an unproved address, so a link made of them must not
// count as proof. The same link gives the address once the account is confirmed.
test('a link opens no account whose address nobody has proved, as when a stranger signed up under it', async () => {
  const { data } = await client.auth.signUp({ email: 'grace@shop.test', password: 'Difference1' })
  const { access_token = '', refresh_token = '' } = data.session ?? {}
  const link = { access_token, refresh_token, isRecovery: false, path: '/' }
  expect(await service.readLinkEmail(link)).toBeNull()
  await backend.database.query(`update auth.accounts set confirmed_at = now()`)
  expect(await service.readLinkEmail(link)).toBe('grace@shop.test')
})
