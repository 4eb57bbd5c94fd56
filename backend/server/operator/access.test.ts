/*
 * Tries operator rights against a real test database, through clients that carry each caller's own
 * token. A test makes operators with chosen capabilities, attempts calls or plain table writes,
 * and then reads the error code, the held capabilities or the audit log. All tests share one
 * backend, one shop and one platform owner, and they leave their changes behind, so their order
 * matters: the first needs a sole owner, and the store listing needs "Corner" to be the only
 * store, before "Newcomer" opens.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { addOperator, type TestOperator } from '../../testing/operators.ts'
import { openShop, type Shop } from '../../testing/shops.ts'

let backend: TestBackend
let shop: Shop
let owner: TestOperator

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  owner = await addOperator(backend)
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  // The cross-store test takes a table as readable only if rows come back, so the shop needs a
  // customer to be found.
  await backend.database.query(`insert into customers (store_id, name) values ($1, 'Ada')`, [shop.id])
})
afterAll(() => backend.close())

const as = ({ token }: { token: string }) => backend.client(token)
const setRole = (by: TestOperator, id: string, p_role: string, p_capabilities: string[] | null = null) =>
  as(by).rpc('super_admin_role_set', { p_user_id: id, p_role, p_capabilities })
/**
 * Writes the flag straight to the user's row, the other way to operator rights besides the role
 * procedure. Both ways have to keep the same rules.
 */
const setFlag = (by: TestOperator, id: string, is_super_admin: boolean) =>
  as(by).from('users').update({ is_super_admin }).eq('id', id)
/**
 * Asks through the backend's own database handle, so the answer doesn't depend on what an
 * operator's client may read.
 */
const held = async (id: string) =>
  (await backend.database.query<{ held: string[] }>('select app.operator_capabilities($1) as held', [id]))[0]
    ?.held

test('the last platform owner stays, by role and by flag', async () => {
  expect((await setRole(owner, owner.id, 'analyst')).error?.message).toMatch(/last platform owner/)
  expect((await setFlag(owner, owner.id, false)).error?.message).toMatch(/last platform owner/)
  // With a second owner present, one of them can step down, because the first still remains.
  const second = await addOperator(backend)
  expect((await setRole(second, second.id, 'finance')).error).toBeNull()
  expect(await held(second.id)).toEqual(['money_movement', 'observability'])
})

test.each([
  ['an analyst', ['observability'], true],
  ['a platform owner who has not given the code', ['all'], false],
])('%s is refused money and role changes', async (_, capabilities, verified) => {
  const operator = await addOperator(backend, capabilities, { verified })
  const client = as(operator)
  // A refused request resolves with an error instead of rejecting, so all six outcomes are
  // gathered.
  const refusals = await Promise.all([
    setRole(operator, operator.id, 'finance'),
    client.rpc('super_admin_role_clear', { p_user_id: operator.id }),
    client.from('super_admin_roles').delete().eq('user_id', operator.id),
    client.from('users').update({ is_developer: true }).eq('id', operator.id),
    client.rpc('process_recurring_expenses', { p_store_id: shop.id }).setHeader('x-store-context', '*'),
    client.from('deployment_config').insert({}),
  ])
  // 42501 is PostgreSQL's insufficient_privilege. Comparing whole lists shows by position which
  // attempt got through.
  expect(refusals.map(({ error }) => error?.code)).toEqual(refusals.map(() => '42501'))
  // An update that row security filters out can succeed on zero rows, so the check is on what the
  // target holds afterwards, not on an error.
  await setFlag(operator, shop.ownerId, true)
  expect(await held(shop.ownerId)).toEqual([])
})

test.each([
  ['observability', [], false],
  ['catalog_admin', ['customers'], false],
  ['merchant_admin', ['customers', 'expense_categories', 'users'], false],
  ['all', ['customers', 'expense_categories', 'users'], true],
])('across stores, %s reads %j and moves money: %s', async (capability, tables, movesMoney) => {
  const client = as(await addOperator(backend, [capability]))
  const read = []
  for (const table of ['customers', 'expense_categories', 'users'] as const) {
    const { data } = await client
      .from(table)
      .select('id')
      .eq('store_id', shop.id)
      .setHeader('x-store-context', '*')
    // Row security hides rows without an error, so an empty answer is what a closed table looks
    // like. Names are pushed in loop order, which the expected lists follow.
    if (data?.length) read.push(table)
  }
  expect(read).toEqual(tables)
  const { error } = await client
    .rpc('process_recurring_expenses', { p_store_id: shop.id })
    .setHeader('x-store-context', '*')
  expect(error === null).toBe(movesMoney)
  // The array must match in length too: each of these operators sees exactly one store, whatever
  // the capability.
  expect((await client.rpc('operator_store_options')).data).toMatchObject([{ store_name: 'Corner' }])
})

test('nobody grants more than they hold, or changes someone who holds more', async () => {
  const admin = await addOperator(backend, ['operator_admin', 'observability'])
  const { ownerId: newcomer } = await openShop(backend, 'Newcomer')
  expect((await setFlag(admin, newcomer, true)).error).toBeNull()
  // The flag passes on the granter's own two capabilities, not all of them.
  expect(await held(newcomer)).toEqual(['operator_admin', 'observability'])

  // The queries are sent only when awaited, so these attempts run one after another. "finance"
  // would bring money_movement, which the admin lacks, and the last two target the owner, who
  // holds more.
  for (const attempt of [
    setRole(admin, newcomer, 'finance'),
    setRole(admin, admin.id, 'analyst', ['all']),
    as(admin).rpc('super_admin_role_clear', { p_user_id: newcomer }),
    setRole(admin, owner.id, 'analyst'),
    setFlag(admin, owner.id, false),
  ])
    expect((await attempt).error?.message).toMatch(/^You cannot/)
  // Even an owner can't store an unknown capability: 22023 is PostgreSQL's
  // invalid_parameter_value.
  expect((await setRole(owner, newcomer, 'analyst', ['typo'])).error?.code).toBe('22023')

  await setRole(admin, newcomer, 'analyst').throwOnError()
  await setFlag(admin, newcomer, false).throwOnError()
  const { data } = await as(admin)
    .from('super_admin_audit')
    .select('action')
    .eq('target_id', newcomer)
    .order('created_at')
  // One entry each for the flag set at the start, the role set and the flag removed. The refused
  // attempts in between left none.
  expect(data?.map(({ action }) => action)).toEqual([
    'GRANT_SUPER_ADMIN',
    'SET_OPERATOR_ROLE',
    'REVOKE_SUPER_ADMIN',
  ])
})

test('the audit log names the real actor, and only grows', async () => {
  const support = await addOperator(backend, ['support_desk'])
  // Claims the owner's identity in the columns that the database is expected to fill by itself.
  const forged = {
    actor_user_id: owner.id,
    actor_email_at_time: owner.email,
    action: 'NOTE',
    ip_address: 'forged',
  }
  await as(support)
    .from('super_admin_audit')
    .insert(forged)
    .setHeader('user-agent', 'Browser/1')
    .throwOnError()
  // A function, because each use needs a new query.
  const log = () => as(owner).from('super_admin_audit')
  const { data: entry } = await log().select('*').eq('action', 'NOTE').single()
  expect(entry).toMatchObject({
    actor_user_id: support.id,
    actor_email_at_time: support.email,
    user_agent: 'Browser/1',
  })
  expect(entry?.ip_address).not.toBe('forged')

  // This operator may add to the log but not read it, which is why the insert above doesn't ask
  // for its row back.
  expect((await as(support).from('super_admin_audit').select('id')).data).toEqual([])
  for (const attempt of [
    as(shop).from('super_admin_audit').insert(forged),
    log().update({ action: 'OTHER' }).eq('action', 'NOTE'),
    log().delete().eq('action', 'NOTE'),
  ])
    expect((await attempt).error?.code).toBe('42501')
})

test("a plain write to a store's standing is audited too", async () => {
  const support = await addOperator(backend, ['merchant_admin'])
  await as(support)
    .from('stores')
    .update({ is_active: false })
    .eq('id', shop.id)
    .setHeader('x-store-context', '*')
    .throwOnError()
  // The operator is new, so filtering by actor leaves just this one change. The payload holds only
  // the column that changed, with both values.
  const { data } = await as(owner)
    .from('super_admin_audit')
    .select('action, payload, ip_address')
    .eq('actor_user_id', support.id)
  expect(data).toEqual([
    {
      action: 'CHANGE_STORE_STANDING',
      payload: { is_active: { from: true, to: false } },
      ip_address: expect.any(String),
    },
  ])
})

test("whoever administers merchants has no way to a store's money", async () => {
  const support = await addOperator(backend, ['merchant_admin'])
  const client = as(support)
  const store = (patch: { owner_id?: string; stripe_connect_account_id?: string; phone?: string }) =>
    client.from('stores').update(patch).eq('id', shop.id).setHeader('x-store-context', '*')
  const refusals = await Promise.all([
    store({ owner_id: support.id }),
    store({ stripe_connect_account_id: 'acct_mine' }),
    client
      .from('user_stores')
      .insert({ store_id: shop.id, user_id: support.id, role: 'owner' })
      .setHeader('x-store-context', '*'),
    client.from('payment_settings').upsert({ store_id: shop.id }).setHeader('x-store-context', '*'),
  ])
  expect(refusals.map(({ error }) => error?.code)).toEqual(refusals.map(() => '42501'))
  // The phone goes through on the same row, so the refusals above concern the columns and not the
  // store. Selecting the result proves that a row was really updated.
  expect((await store({ phone: '555' }).select('phone')).data).toEqual([{ phone: '555' }])
})
