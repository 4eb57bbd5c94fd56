/*
 * Runs the deployment settings and the appointment of operators against one test database that the
 * whole file shares. The tests set `settings.deploymentMode`, call `applyDeploymentSettings` again
 * in place of a new start, and read back what the database then holds. The stored mode and the
 * stores carry over from test to test, so the order matters: the first test expects the mode of a
 * new database, and the one on wholesale pages begins in 'marketplace'.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { openShop } from '../../testing/shops.ts'
import { addAccount } from '../auth/accounts.ts'
import { applyDeploymentSettings } from './apply-settings.ts'
import { appointOperator } from './appoint-operator.ts'

let backend: TestBackend
beforeAll(async () => {
  backend = await openTestBackend()
})
afterAll(() => backend.close())

test('the mode follows the setting, and stays when there is none', async () => {
  const startWith = async (mode: typeof backend.settings.deploymentMode) => {
    backend.settings.deploymentMode = mode
    await applyDeploymentSettings(backend)
    return (await backend.client().from('deployment_config').select('mode').single()).data?.mode
  }
  expect(await startWith(null)).toBe('standard')
  expect(await startWith('marketplace')).toBe('marketplace')
  // `coalesce(null, mode)` keeps the 'marketplace' that the start before has stored, rather than
  // going back to 'standard'.
  expect(await startWith(null)).toBe('marketplace')
  expect(await startWith('standard')).toBe('standard')
})

test('what a marketplace owes its sellers stays in view when the mode changes', async () => {
  const { database, settings } = backend
  const switchTo = async (mode: typeof settings.deploymentMode) => {
    settings.deploymentMode = mode
    await applyDeploymentSettings(backend)
    const [config] = await database.query<{ flags: object }>(
      'select feature_overrides as flags from deployment_config',
    )
    return config?.flags
  }
  await switchTo('marketplace')
  // No order group exists yet, so nothing is owed and the overrides stay empty.
  expect(await switchTo('standard'), 'without an order').toEqual({})
  await switchTo('marketplace')
  await database.query(`insert into marketplace_order_groups (group_number) values ('GRP-1')`)
  // With null the mode remains 'marketplace', so the order group alone sets no override. Leaving
  // for 'supplier' on the next line does.
  expect(await switchTo(null)).toEqual({})
  expect(await switchTo('supplier')).toEqual({ 'payouts.operator_managed': true })

  await switchTo('marketplace')
  // The settings ask with `?` whether the key exists, not whether it is true. An explicit false
  // therefore counts as a decision and outlasts the next change of mode.
  await database.query(
    `update deployment_config set feature_overrides = '{"payouts.operator_managed": false}'`,
  )
  expect(await switchTo('standard'), 'as the operator decided').toEqual({ 'payouts.operator_managed': false })
})

test('a seller who waits for a review sells while nobody reviews, and waits again afterwards', async () => {
  const { database, settings } = backend
  const shop = await openShop(backend, 'Baskets')
  await database.query(`update stores set online_store_enabled = true where id = $1`, [shop.id])
  // The settings join `app.listing_gates`, so without this row they would pass over the shop.
  // PostgreSQL runs the insert inside `with` although nothing reads from `gate`.
  await database.query(
    `with gate as (insert into app.listing_gates values ($1, 'operator_approval', 0))
     insert into merchant_listing_reviews (merchant_store_id) values ($1)`,
    [shop.id],
  )
  const startIn = async (mode: typeof settings.deploymentMode) => {
    settings.deploymentMode = mode
    await applyDeploymentSettings(backend)
    const [store] = await database.query(
      `select marketplace_status, listing_status, id in (select id from app.selling_stores) as sells
       from stores where id = $1`,
      [shop.id],
    )
    return store
  }
  const waiting = { marketplace_status: 'pending_approval', listing_status: 'pending', sells: false }
  expect(await startIn('marketplace')).toEqual(waiting)
  expect(await startIn('standard')).toMatchObject({ sells: true })
  // As when an operator lifts a suspension.
  await database.query(`update stores set marketplace_status = 'active' where id = $1`, [shop.id])
  expect(await startIn('standard')).toMatchObject({ sells: true })
  // An 'active' that was set while nobody reviews must not pass for an approval: the shop waits
  // again, with its review still pending.
  expect(await startIn('marketplace')).toEqual(waiting)
})

test('a store keeps its wholesale pages while it has buyers', async () => {
  const { database, settings } = backend
  const [seller, shop] = [await openShop(backend, 'Depot'), await openShop(backend, 'Corner')]
  // Depot gets a buyer and Corner gets none, so Corner shows that stores without buyers are left
  // alone.
  await database.query(
    `with buyer as (insert into customers (store_id, name) values ($1, 'Hotel') returning id)
     insert into b2b_buyer_accounts (store_id, customer_id) select $1, id from buyer`,
    [seller.id],
  )
  const sellsWholesale = async (mode: typeof settings.deploymentMode) => {
    settings.deploymentMode = mode
    await applyDeploymentSettings(backend)
    const rows = await database.query<{ id: string }>('select id from stores where b2b_enabled')
    return [seller, shop].map(({ id }) => rows.some((row) => row.id === id))
  }
  expect(await sellsWholesale('supplier')).toEqual([false, false])
  expect(await sellsWholesale(null)).toEqual([false, false])
  // The settings compare the stored mode with the new one, so they must update the stores before
  // they store the mode. Afterwards the step out of 'supplier' could no longer be seen.
  expect(await sellsWholesale('marketplace')).toEqual([true, false])
  await database.query('update stores set b2b_enabled = false')
  // The stored mode is 'marketplace' by now, so this start does not leave 'supplier' and does not
  // turn the pages on again.
  expect(await sellsWholesale(null), 'as the operator decided').toEqual([false, false])
})

test('only a confirmed, active account becomes an operator', async () => {
  const { database } = backend
  // One account for each outcome. The account 'gone' is confirmed and made inactive below, so it
  // passes the check for confirmation and fails at the update that asks for an active user.
  for (const name of ['ada', 'unconfirmed', 'gone']) {
    const account = { email: `${name}@mail.example`, passwordHash: null, confirmed: name !== 'unconfirmed' }
    await database.transaction((inside) => addAccount(inside, account))
  }
  await database.query(`update users set status = 'inactive' where email = 'gone@mail.example'`)
  const appoint = (email: string) => database.transaction((inside) => appointOperator(inside, email))

  await expect(appoint('nobody@mail.example')).rejects.toThrow('There is no account')
  await expect(appoint('unconfirmed@mail.example')).rejects.toThrow('is not confirmed')
  await expect(appoint('gone@mail.example')).rejects.toThrow('is deactivated')
  await appoint('Ada@mail.example')
  // Weakens the existing role, so that the second appointment has to take the `on conflict` path
  // and restore both columns.
  await database.query(`update super_admin_roles set role = 'analyst', capabilities = '{}'`)
  await appoint('ada@mail.example')
  // The left join would also show a flagged user without a role, so a single row proves that the
  // refused accounts did not get the flag.
  expect(
    await database.query(
      `select email, r.role, 'all' = any (capabilities) as has_all
       from users u left join super_admin_roles r on r.user_id = u.id where is_super_admin`,
    ),
  ).toEqual([{ email: 'ada@mail.example', role: 'platform_owner', has_all: true }])
})
