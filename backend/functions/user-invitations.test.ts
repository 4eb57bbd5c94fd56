/*
 * Plays invitations through from end to end on one test backend: somebody is invited, the token is
 * read out of the mail that went out, and a client accepts with it and signs in. The backend, its
 * mails and the shop with its roles are opened once and shared, so what one test leaves behind is
 * there for the next, and each test uses mail addresses of its own. A token has to be read before
 * another mail is sent. States that take time to come about, such as an expiry in the past, are
 * written straight into the database.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { createAccount } from '../server/auth/accounts.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { addEmployee, openShop, type Shop } from '../testing/shops.ts'

let backend: TestBackend
let shop: Shop
let owner: SupabaseClient
/**
 * Has to satisfy the strength check of accept, which turns 'short' away; otherwise nearly every
 * test here would stop at weak_password.
 */
const PASSWORD = 'a good password'

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Harbour')
  owner = backend.client(shop.token)
  // The levels decide who may invite whom: a manager (3) may invite a cashier (2) but not another
  // manager. Admin and manager both hold manage_users, so lowering an admin to manager takes away
  // rank without the right to invite.
  await backend.database.query(
    `insert into roles (store_id, name, label, permissions, hierarchy_level)
     values ($1, 'admin', 'Administrator', '["manage_users", "view_accounting"]', 4),
       ($1, 'manager', 'Manager', '["manage_users"]', 3), ($1, 'cashier', 'Cashier', '["create_sales"]', 2)`,
    [shop.id],
  )
})
afterAll(() => backend.close())

/** The answer's data, or the code and message of its refusal. */
async function call(client: SupabaseClient, body: Record<string, unknown>) {
  // The client reports a refusal as an error whose context is the HTTP response, so code and
  // message have to be read from its JSON body. Tests can then match a success and a refusal in
  // the same way.
  const { data, error } = await client.functions.invoke('user-invitations', { body })
  return error ? (await error.context.json()).error : data
}
/**
 * The default for by is evaluated at each call, so it finds the owner that beforeAll has set by
 * then.
 */
const invite = (email: string, role = 'cashier', by = owner) =>
  call(by, { action: 'create', store_id: shop.id, email, role })
/**
 * Looks only at the newest mail, whoever it went to, so a test that needs two tokens keeps the
 * first before it invites again. Without a link in that mail the result is an empty string, which
 * fails at accept and not here.
 */
const lastToken = () => backend.mails.at(-1)?.text.match(/\/join\?token=(\S+)/)?.[1] ?? ''
/**
 * Tests take the first entry for the latest invitation, so they rely on the newest coming first.
 */
const list = async () => {
  const { data } = await owner.rpc('list_user_invitations', { p_store_id: shop.id })
  return (data ?? []) as { id: string; email: string; status: string }[]
}

test('an invited person joins with the role that the manager chose, and signs in', async () => {
  // The logo is looked up while the mail is being made, so it has to be in place before the
  // invitation.
  await backend.database.query(
    `update stores set logo_url = 'https://harbour.example/logo.png' where id = $1`,
    [shop.id],
  )
  expect(await invite('Ada@Mail.example', 'manager')).toEqual({ emailed: true })
  expect(backend.mails.at(-1)).toMatchObject({ to: 'ada@mail.example', fromName: 'Harbour' })
  expect(backend.mails.at(-1)?.html).toContain('https://harbour.example/logo.png')
  expect(await invite('ada@mail.example')).toMatchObject({ code: 'refused' })
  const visitor = backend.client()
  const accepting = { action: 'accept', token: lastToken(), name: ' Ada ', password: PASSWORD }
  // A refused password must not use up the link: the next line accepts with the same token.
  expect(await call(visitor, { ...accepting, password: 'short' })).toMatchObject({ code: 'weak_password' })
  expect(await call(visitor, accepting)).toEqual({ success: true, store_id: shop.id })
  expect(await call(visitor, accepting)).toMatchObject({ message: 'already_accepted' })

  const { data } = await visitor.auth.signInWithPassword({ email: 'ada@mail.example', password: PASSWORD })
  // The role is kept both on the user and on the membership in the store, and the permissions on
  // the membership too, so all of them are compared with the role that was invited.
  const [person] = await backend.database.query(
    `select u.name, u.role, u.store_id, u.status, m.role as member, m.permissions
     from users u join user_stores m on m.user_id = u.id where u.id = $1`,
    [data.user?.id],
  )
  expect(person).toEqual({
    name: 'Ada',
    role: 'manager',
    store_id: shop.id,
    status: 'active',
    member: 'manager',
    permissions: ['manage_users'],
  })
  expect((await list())[0]).toMatchObject({ email: 'ada@mail.example', status: 'accepted' })
  // Refused for another reason than before: the first invitation is no longer open, but Ada now
  // works in the store.
  expect(await invite('ada@mail.example')).toMatchObject({ code: 'refused' })

  // The visitor's client has been signed in as the manager Ada since the password was entered
  // above, so her level 3 is what counts: a peer is refused, a cashier goes through.
  expect(await invite('peer@mail.example', 'manager', visitor)).toMatchObject({ code: 'not_allowed' })
  expect(await invite('below@mail.example', 'cashier', visitor)).toEqual({ emailed: true })
})

test('a role stays while somebody is invited with it', async () => {
  const supervisor = { store_id: shop.id, name: 'supervisor' }
  await owner.from('roles').insert({ ...supervisor, label: 'Supervisor', hierarchy_level: 2 })
  await invite('new@mail.example', 'supervisor')
  // Asks for the deleted rows back, since a delete that row security filters out would report no
  // error and merely remove nothing.
  const remove = () => owner.from('roles').delete().match(supervisor).select('name')
  expect((await remove()).error?.message).toContain('Revoke the invitation first.')

  // The invitation itself holds the role, so revoking it is enough for the same delete to succeed.
  const invite_id = (await list()).find(({ email }) => email === 'new@mail.example')?.id
  await call(owner, { action: 'revoke', store_id: shop.id, invite_id })
  expect((await remove()).data).toEqual([{ name: 'supervisor' }])
})

test('an invited person who gives no name keeps the one that the manager typed, with the picture', async () => {
  const avatar = 'https://harbour.example/brian.png'
  await call(owner, {
    action: 'create',
    store_id: shop.id,
    email: 'brian@mail.example',
    name: 'Brian Otieno',
    role: 'cashier',
    avatar,
  })
  // An empty name counts as none given, so accept falls back to the name stored with the
  // invitation.
  await call(backend.client(), { action: 'accept', token: lastToken(), name: '', password: PASSWORD })
  const { data } = await owner.from('users').select('name, avatar').eq('email', 'brian@mail.example').single()
  expect(data).toEqual({ name: 'Brian Otieno', avatar })
})

test('nobody joins under the name of a colleague', async () => {
  const join = (name: string) =>
    call(backend.client(), { action: 'accept', token: lastToken(), name, password: PASSWORD })
  await invite('first@mail.example')
  expect(await join('Wanjiku Njoroge')).toMatchObject({ success: true })
  await invite('second@mail.example')
  // Case and surplus spaces do not make a name different: ' wanjiku  njoroge' is still 'Wanjiku
  // Njoroge'. The refusal undoes the whole attempt, so the next line can join with the same token
  // under a longer name.
  expect(await join(' wanjiku  njoroge')).toMatchObject({ message: 'name_taken' })
  expect(await join('Wanjiku Njoroge-Mwangi')).toMatchObject({ success: true })
})

test('who has an account joins signed in to it, and only with the address invited', async () => {
  await createAccount(backend, { email: 'known@mail.example', password: PASSWORD })
  await createAccount(backend, { email: 'other@mail.example', password: PASSWORD })
  await invite('known@mail.example')
  // The wrong password is deliberate. For a confirmed account accept ignores it, and the sign-in
  // at the end shows that the old password was not replaced.
  const accepting = { action: 'accept', token: lastToken(), name: '', password: 'not their password' }
  expect(await call(backend.client(), accepting)).toMatchObject({ message: 'account_exists_sign_in' })
  const other = backend.client()
  await other.auth.signInWithPassword({ email: 'other@mail.example', password: PASSWORD })
  // Being signed in is not enough: the caller's account must be the one that belongs to the
  // invited address.
  expect(await call(other, accepting)).toMatchObject({ message: 'invitation_email_mismatch' })
  const knownClient = backend.client()
  await knownClient.auth.signInWithPassword({ email: 'known@mail.example', password: PASSWORD })
  expect(await call(knownClient, accepting)).toEqual({ success: true, store_id: shop.id })
  const again = await knownClient.auth.signInWithPassword({ email: 'known@mail.example', password: PASSWORD })
  expect(again.error).toBeNull()
})

test('who signed up with an address without proving it is not found as an account, but invited', async () => {
  const email = 'claimed@mail.example'
  const squatter = backend.client()
  const { data } = await squatter.auth.signUp({ email, password: PASSWORD })
  // Signing up alone proves nothing about the address, so the owner cannot add this account to the
  // store by its id either.
  const added = await owner
    .from('user_stores')
    .insert({ user_id: data.user?.id ?? '', store_id: shop.id, role: 'cashier' })
  expect(added.error?.message).toMatch(/not confirmed/)
  const find = async () => (await owner.rpc('find_account', { p_store_id: shop.id, p_email: email })).data
  expect(await find()).toEqual([])
  await squatter.auth.signInWithOtp({ email })
  // The code stands alone on a line of six digits in the mail; the m flag lets the pattern match
  // that line within the text.
  const code = backend.mails.at(-1)?.text.match(/^\d{6}$/m)?.[0] ?? ''
  // Entered from a fresh client: it is the account that becomes confirmed, so find_account returns
  // it from now on.
  await backend.client().auth.verifyOtp({ email, token: code, type: 'email' })
  expect(await find()).toMatchObject([{ email }])
})

test('an unconfirmed account goes to whoever holds the invitation, with their password', async () => {
  const email = 'squatted@mail.example'
  const squatter = backend.client()
  await squatter.auth.signUp({ email, password: 'the squatter’s own' })
  await invite(email)
  expect(
    await call(backend.client(), { action: 'accept', token: lastToken(), password: PASSWORD }),
  ).toMatchObject({
    success: true,
  })
  // Whoever signed up first loses both ways in: the client they signed up with gets 401, and their
  // password no longer works. Only the password given with the invitation does.
  expect((await squatter.from('roles').select('id')).status).toBe(401)
  expect(
    (await squatter.auth.signInWithPassword({ email, password: 'the squatter’s own' })).error,
  ).not.toBeNull()
  expect((await backend.client().auth.signInWithPassword({ email, password: PASSWORD })).error).toBeNull()
})

test('a dismissed person keeps the account and loses the store, also in a session that is open', async () => {
  await invite('gone@mail.example')
  await call(backend.client(), { action: 'accept', token: lastToken(), name: 'Gone', password: PASSWORD })
  const gone = backend.client()
  const { data } = await gone.auth.signInWithPassword({ email: 'gone@mail.example', password: PASSWORD })
  const id = data.user?.id ?? ''
  // Runs in the session that was opened before the dismissal, so a change in the answer comes from
  // the database's check at each query and not from signing in again.
  const seen = async () => (await gone.from('roles').select('id').eq('store_id', shop.id)).data
  expect(await seen()).not.toEqual([])
  // As long as the person works in the store, the owner may edit their profile; the returned id
  // shows that a row was really changed.
  expect((await owner.from('users').update({ name: 'Going' }).eq('id', id).select('id')).data).toEqual([
    { id },
  ])
  // 42501 is the PostgreSQL code for insufficient privilege. An owner ends the membership but
  // cannot delete the person's account, which may be used elsewhere.
  expect((await owner.from('users').delete().eq('id', id)).error?.code).toBe('42501')
  expect((await owner.from('user_stores').delete().eq('user_id', id)).error).toBeNull()
  expect(await seen()).toEqual([])
  expect((await gone.auth.getUser()).data.user?.id).toBe(id)
})

test('nobody takes the name of a colleague, which their sales and refunds would bear', async () => {
  // The refusal below depends on this employee being called Cashier; '  Cashier ' matches once the
  // spaces around it are gone.
  await addEmployee(backend, shop, 'cashier')
  const rename = async (name: string) =>
    (await owner.from('users').update({ name }).eq('id', shop.ownerId)).error
  expect((await rename('  Cashier '))?.message).toContain('already has this name')
  expect(await rename('Wanjiru')).toBeNull()
})

test('who is dismissed or lowered, or may no longer manage people, leaves no invitations behind', async () => {
  // Brings somebody in through a real invitation from the owner and returns their signed-in
  // client. The address serves as the name too, so that no two of them collide as namesakes.
  const join = async (email: string, role = 'manager') => {
    await invite(email, role)
    const accepting = { action: 'accept', token: lastToken(), name: email, password: PASSWORD }
    await call(backend.client(), accepting)
    const client = backend.client()
    const { data } = await client.auth.signInWithPassword({ email, password: PASSWORD })
    return { client, id: data.user?.id ?? '' }
  }
  const [dismissed, demoted] = [await join('mo@mail.example'), await join('di@mail.example')]
  const accept = (token: string) =>
    call(backend.client(), { action: 'accept', token, name: '', password: PASSWORD })
  await invite('mo.again@mail.example', 'cashier', dismissed.client)
  // Each token is saved at once, because the next invitation's mail replaces it as the last one.
  const ownSecondAddress = lastToken()
  await invite('friend@mail.example', 'cashier', demoted.client)
  const friend = lastToken()
  // An admin (4) may invite a manager (3). Once lowered to manager, they still hold manage_users
  // but no longer stand above that role, so the link has to end although the right to invite
  // remains.
  const lowered = await join('lo@mail.example', 'admin')
  await invite('lo.again@mail.example', 'manager', lowered.client)
  const ownManager = lastToken()
  const inactive = await join('in@mail.example')
  await invite('in.again@mail.example', 'cashier', inactive.client)
  const whileInactive = lastToken()

  // The invitations sent by these two are withdrawn by the change itself, before anyone tries the
  // links: one sender has left the store, the other has become a cashier without manage_users.
  await owner.from('user_stores').delete().eq('user_id', dismissed.id).throwOnError()
  await owner.from('user_stores').update({ role: 'cashier' }).eq('user_id', demoted.id).throwOnError()
  expect(await accept(ownSecondAddress)).toMatchObject({ message: 'revoked' })
  expect(await accept(friend)).toMatchObject({ message: 'revoked' })

  await owner.from('user_stores').update({ role: 'manager' }).eq('user_id', lowered.id).throwOnError()
  expect(await accept(ownManager)).toMatchObject({ message: 'revoked' })

  // Here the membership is left alone and only the user's status changes, which must withdraw the
  // invitations just the same.
  await owner.from('users').update({ status: 'inactive' }).eq('id', inactive.id).throwOnError()
  expect(await accept(whileInactive)).toMatchObject({ message: 'revoked' })
})

test('an invitation ends when its person is added or activated by hand, so that it lets nobody back in', async () => {
  const email = 'again@mail.example'
  await invite(email, 'manager')
  await createAccount(backend, { email, password: PASSWORD })
  const person = backend.client()
  const { data } = await person.auth.signInWithPassword({ email, password: PASSWORD })
  const member = { user_id: data.user?.id ?? '', store_id: shop.id }
  const setActive = (is_active: boolean) =>
    owner.from('user_stores').update({ is_active }).match(member).throwOnError()
  // Reads the token at each call, so the second use below tries the second invitation. No password
  // is needed, since the person is signed in to a confirmed account.
  const accept = () => call(person, { action: 'accept', token: lastToken() })

  // Adding the person by hand settles the open invitation. Otherwise its link, which offers the
  // higher role of manager, would still work after they are deactivated.
  await owner
    .from('user_stores')
    .insert({ ...member, role: 'cashier' })
    .throwOnError()
  await setActive(false)
  expect(await accept()).toMatchObject({ message: 'already_accepted' })

  // Somebody inactive can be invited again, which opens a second invitation. Switching them on by
  // hand settles that one too, so its link is dead when they are switched off again.
  expect(await invite(email)).toEqual({ emailed: true })
  await setActive(true)
  await setActive(false)
  expect(await accept()).toMatchObject({ message: 'already_accepted' })
})

test('a link ends when it is sent anew, withdrawn or a week old', async () => {
  await invite('late@mail.example')
  const [{ id } = { id: '' }] = await list()
  const first = lastToken()
  const manage = (action: string) => call(owner, { action, store_id: shop.id, invite_id: id })
  const accept = (token: string) =>
    call(backend.client(), { action: 'accept', token, name: '', password: PASSWORD })
  // Resending stores the hash of a new token on the same invitation, so the first link matches
  // nothing and is reported as invalid, not as expired.
  expect(await manage('resend')).toEqual({ emailed: true })
  expect(await accept(first)).toMatchObject({ message: 'invalid_invitation' })

  await backend.database.query(
    "update user_invitations set expires_at = now() - interval '1 day' where id = $1",
    [id],
  )
  expect(await accept(lastToken())).toMatchObject({ message: 'expired' })
  // Only the date was moved, yet the list says expired: the status shown follows from expires_at.
  expect((await list())[0]?.status).toBe('expired')
  // Expiry can be undone by sending anew, but revoking is final: the last resend is refused.
  expect(await manage('resend')).toEqual({ emailed: true })
  expect(await manage('revoke')).toEqual({ success: true })
  expect(await accept(lastToken())).toMatchObject({ message: 'revoked' })
  expect(await manage('resend')).toMatchObject({ code: 'refused' })
})

test('nobody else invites: visitors, another store’s owner, staff without the right', async () => {
  const rival = await openShop(backend, 'Rival')
  // The three refusals differ: without a session the caller is unauthorized, while the owner of
  // another store is known but not allowed here.
  expect(await invite('x@mail.example', 'cashier', backend.client())).toMatchObject({ code: 'unauthorized' })
  expect(await invite('x@mail.example', 'cashier', backend.client(rival.token))).toMatchObject({
    code: 'not_allowed',
  })
  // Listing another store's invitations gives an empty list, not an error.
  const { data } = await backend.client(rival.token).rpc('list_user_invitations', { p_store_id: shop.id })
  expect(data).toEqual([])
  // Not even the owner can invite somebody as owner.
  expect(await invite('x@mail.example', 'owner')).toMatchObject({ code: 'not_allowed' })
})
