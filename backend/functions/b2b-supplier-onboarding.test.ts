/*
 * Tests supplier onboarding from both ends: an operator who approves, renews and revokes
 * invitations, and a supplier who registers with the mailed link. Most tests skip the operator and
 * write the invitation straight into the database, then look at it through
 * `validate_supplier_invite` and use it through the edge function. All of them share one backend
 * that is opened once, so each test needs addresses of its own, and a changed deployment mode has
 * to be put back.
 */
import { randomUUID } from 'node:crypto'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createAccount } from '../server/auth/accounts.ts'
import { hashOfLink, makeToken } from '../server/auth/codes.ts'
import { expireSupplierInvites } from '../server/wholesale/wholesale.jobs.ts'
import { openAgency } from '../testing/agencies.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { moveClock, runJobs } from '../testing/jobs.ts'
import { addOperator } from '../testing/operators.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

/**
 * Stores an invitation and its application and returns the token of the link, of which the
 * database gets only the hash. A negative `days` makes an invitation that has already run out,
 * while its status is still the given one.
 */
async function invited(email: string, status = 'pending', days = 7) {
  const token = makeToken()
  await backend.database.query(
    `with invite as (
       insert into b2b_supplier_invites (id, applicant_email, status, expires_at)
       values ($1, $2, $3, now() + make_interval(days => $4::integer)) returning id),
     application as (
       insert into b2b_supplier_applications (business_name, applicant_email, vendor_type)
       values ('Acme', $2, 'manufacturer') returning id)
     select 1 from invite, application`,
    [randomUUID(), email, status, days],
  )
  // The two rows are paired by address alone, so a second invitation for the same address would be
  // linked with the wrong application too. Call `invited` once for each address.
  await backend.database.query(
    `insert into app.supplier_links select i.id, a.id, $2 from b2b_supplier_invites i
     join b2b_supplier_applications a using (applicant_email) where applicant_email = $1`,
    [email, hashOfLink(token)],
  )
  return token
}

/**
 * Sends a form that is complete by default; `more` replaces single fields. The email and the
 * vendor type differ on purpose from those of the invitation, so that tests can tell which of them
 * was used.
 */
async function register(token: string, more = {}, client = backend.client()) {
  const body = {
    action: 'register',
    token,
    name: 'Ada',
    email: 'someone@else.example',
    password: 'a good password',
    store_name: 'Acme Wholesale',
    vendor_type: 'wholesaler',
    country: 'Kenya',
    currency: 'KES',
    phone: null,
    ...more,
  }
  // Gives the answer, or the message of the error. For a refused invitation that message is the
  // bare marker, such as `revoked`, which the tests compare.
  const { data, error } = await client.functions.invoke('b2b-supplier-onboarding', { body })
  return error ? (await error.context.json()).error.message : data
}
const check = async (token: string) =>
  (await backend.client().rpc('validate_supplier_invite', { p_token: token })).data?.[0]

test('an invited supplier gets an account and a whole wholesale store, once', async () => {
  const email = 'acme@mail.example'
  const token = await invited(email)
  expect(await check(token)).toEqual({
    valid: true,
    reason: null,
    applicant_email: email,
    business_name: 'Acme',
    vendor_type: 'manufacturer',
    has_account: false,
  })
  expect(await register(token)).toMatchObject({ success: true })
  const client = backend.client()
  await client.auth.signInWithPassword({ email, password: 'a good password' })
  const { data } = await client
    .from('stores')
    .select('store_name, store_code, b2b_enabled, vendor_type, currency, setup_complete, wholesale_only')
  // The form said wholesaler and the application manufacturer: what the application says wins.
  expect(data).toEqual([
    {
      store_name: 'Acme Wholesale',
      store_code: 'ACMEWH',
      b2b_enabled: true,
      vendor_type: 'manufacturer',
      currency: 'KES',
      setup_complete: true,
      wholesale_only: true,
    },
  ])
  // Once shoppers buy there too, it is a shop like others.
  await backend.database.query(
    `insert into sales (store_id, total, payment_method) select id, 100, 'cash' from stores where store_code = 'ACMEWH'`,
  )
  expect((await client.from('stores').select('wholesale_only')).data).toEqual([{ wholesale_only: false }])
  // The first registration set the status to `accepted`, and a status other than `pending` comes
  // back as the marker of the refusal.
  expect(await register(token)).toBe('accepted')
  expect(await check(token)).toMatchObject({ valid: false, reason: 'accepted', applicant_email: null })
})

// The revoked invitation has 7 days left, so its status alone must refuse it. The other is still
// stored as pending, so its date must, with `expires_at` a day in the past.
test.each([
  ['revoked', 7, 'revoked'],
  ['pending', -1, 'expired'],
])('an invitation that is %s and good for %i days opens nothing', async (status, days, reason) => {
  const token = await invited(`${reason}@mail.example`, status, days)
  expect(await check(token)).toMatchObject({ valid: false, reason, applicant_email: null })
  expect(await register(token)).toBe(reason)
})

test('an unknown link opens nothing', async () => {
  expect(await check('nonsense')).toMatchObject({ valid: false, reason: 'not_found' })
  expect(await register('nonsense')).toBe('invalid_invite')
})

test('somebody who has an account accepts with it, and nobody else does', async () => {
  const person = { email: 'known@mail.example', password: 'a good password' }
  await createAccount(backend, person)
  await createAccount(backend, { ...person, email: 'other@mail.example' })
  const token = await invited(person.email)
  expect(await check(token)).toMatchObject({ valid: true, has_account: true })
  const other = backend.client()
  await other.auth.signInWithPassword({ ...person, email: 'other@mail.example' })
  // Both hold a valid token, but one is not signed in and the other is signed in to a different
  // account. The link alone must not give a store to an account that exists.
  for (const stranger of [backend.client(), other])
    expect(await register(token, {}, stranger)).toBe('email_already_registered')
  const client = backend.client()
  await client.auth.signInWithPassword(person)
  // JSON drops an undefined field, so no password is sent. The owner's own stays in force, which
  // the last sign-in of this test checks.
  expect(await register(token, { password: undefined }, client)).toMatchObject({ success: true })
  expect((await client.from('user_stores').select('role')).data).toEqual([{ role: 'owner' }])
  expect((await backend.client().auth.signInWithPassword(person)).error).toBeNull()
})

test('in a marketplace, shoppers find a supplier only after the review of its listing', async () => {
  await backend.database.query(`update deployment_config set mode = 'marketplace'`)
  const token = await invited('mill@market.example')
  const { store_id } = await register(token, { store_name: 'Millers', currency: 'UGX', country: 'Uganda' })
  // The other tests share this database, so the mode goes back as soon as the store exists.
  await backend.database.query(`update deployment_config set mode = 'standard'`)
  const [store] = await backend.database.query(
    `select currency, marketplace_status, b2b_enabled, id in (select id from app.selling_stores) as sells
     from stores where id = $1`,
    [store_id],
  )
  // The form asked for UGX, so the KES here is neither an echo of the input nor the fallback for a
  // form without a currency. `sells` is false because the listing still waits for approval.
  expect(store).toEqual({
    currency: 'KES',
    marketplace_status: 'pending_approval',
    b2b_enabled: true,
    sells: false,
  })
})

test('an operator approves a supplier, whose mailed link works until it is renewed or revoked', async () => {
  const password = 'a good password'
  const operator = await createAccount(backend, { email: 'operator@mail.example', password })
  const client = backend.client()
  const { data } = await client.auth.signInWithPassword({ email: 'operator@mail.example', password })
  const [application] = await backend.database.query<{ id: string }>(
    `insert into b2b_supplier_applications (business_name, applicant_email) values ('Mill', 'Mill@mail.example') returning id`,
  )
  // Gives the answer, or the code of the error, unlike `register` above, which gives the message.
  const decide = async (action: string, body: object) => {
    const answer = await client.functions.invoke('b2b-supplier-onboarding', { body: { action, ...body } })
    return answer.error ? (await answer.error.context.json()).error.code : answer.data
  }
  // Reads the token from the newest mail, so a link that is needed later must be kept before
  // another one is mailed.
  const link = () => backend.mails.at(-1)?.text.match(/supplier-register\?token=(\S+)/)?.[1] ?? ''
  const approving = { application_id: application?.id }

  // The account is signed in but is no operator yet. The refusal must also leave the application
  // open, since the same approval succeeds below.
  expect(await decide('approve', approving)).toBe('not_allowed')
  await backend.database.query('update users set is_super_admin = true where id = $1', [operator])
  // This enrols the session that is already signed in, in place of the code by mail that otherwise
  // opens the console. It has to follow the sign-in, which creates the row in `auth.sessions`.
  await backend.database.query(
    `insert into app.operator_sessions (session_id, user_id) select id, user_id from auth.sessions where user_id = $1`,
    [data.user?.id],
  )
  const { invite_id } = await decide('approve', approving)
  expect(await decide('approve', approving)).toBe('already_settled')
  expect(backend.mails.at(-1)).toMatchObject({
    to: 'mill@mail.example',
    replyTo: expect.stringMatching(/^support@/),
  })

  const first = link()
  expect(await check(first)).toMatchObject({ valid: true, business_name: 'Mill' })
  await decide('resend', { invite_id })
  // Renewing replaces the link, so the old token is unknown from then on: `not_found`, where a
  // withdrawn invitation would say `revoked`.
  expect(await check(first)).toMatchObject({ reason: 'not_found' })
  expect(await check(link())).toMatchObject({ valid: true })
  await decide('revoke', { invite_id })
  // Read after revoking, yet it is still the renewed link, because revoking mails no new one. The
  // next check relies on this: with another token the reason would not be `revoked`.
  const revoked = link()
  expect(await check(revoked)).toMatchObject({ reason: 'revoked' })
  await decide('resend', { invite_id })
  expect(await check(revoked)).toMatchObject({ reason: 'not_found' })
  expect(await check(link())).toMatchObject({ valid: true })

  // The two refused approvals leave no entry; only the four decisions that took effect do, in
  // their order.
  const audit = await backend.database.query('select action from super_admin_audit order by created_at')
  expect(audit.map(({ action }) => action)).toEqual([
    'APPROVE_SUPPLIER_APPLICATION',
    'RESEND_SUPPLIER_INVITE',
    'REVOKE_SUPPLIER_INVITE',
    'RESEND_SUPPLIER_INVITE',
  ])
})

test('a supplier’s link leads to no agency’s host that could open an account with work elsewhere', async () => {
  const agency = await openAgency(backend)
  const operator = backend.client((await addOperator(backend, ['merchant_admin'])).token)
  // This person already owns a store that belongs to no agency, which is the only difference
  // between the two applicants below.
  await backend.database.script(`
    with person as (insert into users (email) values ('known@agency.example') returning id)
    insert into stores (store_name, store_code, owner_id) select 'Elsewhere', 'ELSE01', id from person`)
  const applications = await backend.database.query<{ id: string }>(
    `insert into b2b_supplier_applications (business_name, applicant_email, agency_id)
     select 'Mill', email, $1 from unnest('{new@agency.example,known@agency.example}'::text[]) email returning id`,
    [agency.id],
  )
  for (const { id } of applications) {
    const body = { action: 'approve', application_id: id }
    expect((await operator.functions.invoke('b2b-supplier-onboarding', { body })).error).toBeNull()
  }
  // Takes the host from the first mail to the address. Without such a link `new URL('')` throws,
  // so a mail that was not sent fails the test.
  const hostOf = (address: string) =>
    new URL(
      backend.mails.find(({ to }) => to === address)?.text.match(/http\S+supplier-register\S+/)?.[0] ?? '',
    ).host
  // Both applied through the same agency. The newcomer gets a link on the agency's host, but the
  // owner of a store elsewhere is led to the platform's own.
  expect(hostOf('new@agency.example')).toBe(agency.host)
  expect(hostOf('known@agency.example')).toBe('merovant.test')
})

test('an invitation that ran out is stored as expired within the hour', async () => {
  await invited('late@mail.example', 'pending', -1)
  await invited('open@mail.example')
  // An hour later the second invitation still has almost 7 days to run, so the job must change
  // just the first. The query names both addresses because earlier tests left invitations of their
  // own.
  await moveClock(backend, '1 hour')
  await runJobs(backend, { schedules: [expireSupplierInvites] })
  const stored = await backend.database.query(
    `select applicant_email as email, status from b2b_supplier_invites
     where applicant_email in ('late@mail.example', 'open@mail.example') order by 1`,
  )
  expect(stored).toEqual([
    { email: 'late@mail.example', status: 'expired' },
    { email: 'open@mail.example', status: 'pending' },
  ])
})
