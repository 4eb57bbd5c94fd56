/*
 * Runs the user, role and audit log services against a test backend, with two owners, ada and bob,
 * who each have a store, and cas, who starts with an account alone. The tests share that backend,
 * the signed-in person and the open store, so their order matters: cas joins ada's store in the
 * first test, joins bob's in a later one and leaves both there. Some checks query the database
 * directly, to see what the services do not return.
 */
import { afterAll, beforeAll, describe, expect, test, vi } from 'vitest'
import { createAccount } from '../../../backend/server/auth/accounts.ts'
import { openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'

/**
 * The services are known here by type alone; beforeAll loads them once the test app is open.
 */
let backend: TestBackend
let users: typeof import('./user-service.ts')
let roleService: typeof import('./role-service.ts')
let auditLog: typeof import('./audit-log-service.ts')
let context: typeof import('../backend/backend-client.ts')
let signIn: typeof import('../auth/auth-service.ts')['loginWithPassword']

/**
 * User ids, filled in by beforeAll; `ada` and `bob` below hold the ids of their stores instead.
 */
const people = { ada: '', bob: '', cas: '' }
let ada = ''
let bob = ''

const password = 'Difference1'
const signInAs = (name: keyof typeof people) => signIn({ email: `${name}@shop.test`, password })

beforeAll(async () => {
  backend = await openTestApp()
  context = await import('../backend/backend-client.ts')
  users = await import('./user-service.ts')
  roleService = await import('./role-service.ts')
  auditLog = await import('./audit-log-service.ts')
  signIn = (await import('../auth/auth-service.ts')).loginWithPassword
  const { registerAccount } = await import('../auth/registration-service.ts')

  // Opens an account with a store of its own and returns the store's id, keeping the person's id
  // in `people`.
  const opens = async (name: 'ada' | 'bob') => {
    const data = { name, email: `${name}@shop.test`, password, role: 'owner', store_name: `${name} and sons` }
    await createAccount(backend, data)
    const { user, defaultStore } = await registerAccount(data)
    people[name] = user?.id ?? ''
    return defaultStore?.id ?? ''
  }
  ada = await opens('ada')
  bob = await opens('bob')
  // No store is registered for cas, so a place in one can come from createUser alone.
  people.cas = await createAccount(backend, { email: 'cas@shop.test', password, metadata: { name: 'Cas' } })
})
afterAll(() => backend.close())

describe('the people of a store', () => {
  // A function, because `ada` is still empty when this block is set up; it also gives each test
  // its own object.
  const cas = () => ({
    email: 'cas@shop.test',
    name: 'Cas',
    role: 'cashier',
    status: 'active',
    store_id: ada,
  })

  test('someone with an account is found by the address and gets one more place to work', async () => {
    await signInAs('ada')
    // checkUserExists looks in the open store, so the context has to be set before it is called.
    context.setGlobalStoreContext(ada)
    // The spaces and capitals test that the address is normalized before the lookup.
    expect(await users.checkUserExists('  CAS@shop.test')).toMatchObject({
      exists: true,
      user: { id: people.cas },
    })
    expect(await users.checkUserExists('nobody')).toEqual({ exists: false })
    expect(await users.createUser(cas())).toMatchObject({ id: people.cas })
    // The second call finds the account again, and the duplicate membership is what gets refused.
    await expect(users.createUser(cas())).rejects.toThrow('This user is already associated with this store')
    await expect(users.createUser({ ...cas(), store_id: null })).rejects.toThrow()

    const matchingUsers = await users.getUsersByStore(ada)
    // Both sides are sorted, since the ids are not known beforehand and the list promises no
    // order.
    expect(matchingUsers.map(({ id, role }) => [id, role]).sort()).toEqual(
      [
        [people.ada, 'owner'],
        [people.cas, 'cashier'],
      ].sort(),
    )
    expect(matchingUsers.find(({ id }) => id === people.cas)?.stores).toMatchObject([
      { store_id: ada, role: 'cashier', is_active: true, store: { store_name: 'ada and sons' } },
    ])
  })

  test('someone new is entered with a place to work, to be signed in to later', async () => {
    // createUser inserts the row as given, so the clean address expected below is not its own
    // doing.
    const dan = { ...cas(), email: ' Dan@shop.test', name: 'Dan' }
    const { id } = await users.createUser(dan)
    // Name and role come back together: the name from the account, the role from the place in
    // ada's store.
    expect(await users.updateUser(id, { role: 'manager' })).toMatchObject({ name: 'Dan', role: 'manager' })
    expect((await users.getUsersByStore(ada)).find((one) => one.id === id)).toMatchObject({
      email: 'dan@shop.test',
      role: 'manager',
    })
    expect(await users.deleteUser(id)).toBe(true)
  })

  test('a refused place is told as a failure', async () => {
    // bob has an account already, so this refusal comes from adding the membership: ada cannot
    // hand out her own rank.
    await expect(users.createUser({ ...cas(), email: 'bob@shop.test', role: 'owner' })).rejects.toThrow(
      /below your own/,
    )
    const stranger = { ...cas(), email: 'new@shop.test', role: 'juggler' }
    await expect(users.createUser(stranger)).rejects.toThrow()
    // Whichever step refuses the unknown role, no account may be left behind. The query selects no
    // columns, and its rows are merely counted.
    expect(await backend.database.query("select from users where email = 'new@shop.test'")).toHaveLength(0)
  })

  test('who also works elsewhere has a role in each store, and keeps the account when one lets them go', async () => {
    await signInAs('bob')
    context.setGlobalStoreContext(bob)
    await users.createUser({ ...cas(), store_id: bob })
    // The name is the one that cas already has, so the account does not really change; the role
    // goes to the membership in bob's store.
    expect(await users.updateUser(people.cas, { name: 'Cas', role: 'manager' })).toMatchObject({
      role: 'manager',
    })
    const roles = () =>
      backend.database.query('select store_id, role from user_stores where user_id = $1 order by role', [
        people.cas,
      ])
    // The role in ada's store must stay as it was.
    expect(await roles()).toEqual([
      { store_id: ada, role: 'cashier' },
      { store_id: bob, role: 'manager' },
    ])

    // A real change of name is refused, because the account is not bob's to alter.
    await expect(users.updateUser(people.cas, { name: 'Renamed' })).rejects.toThrow(/not your store/)
    // Status sent alone may fall back on the membership. Ending with 'active' leaves cas working
    // in bob's store again.
    for (const status of ['inactive', 'active']) {
      await users.updateUser(people.cas, { status })
      expect((await users.getUsersByStore(bob)).find(({ id }) => id === people.cas)?.status).toBe(status)
      // The account's own status must not follow the membership's.
      expect(await backend.database.query('select status from users where id = $1', [people.cas])).toEqual([
        { status: 'active' },
      ])
    }
    await expect(users.updateUser(people.cas, { email: 'stolen@shop.test' })).rejects.toThrow()
    // True here means that the place in bob's store is gone, as the next line shows.
    expect(await users.deleteUser(people.cas)).toBe(true)
    expect(await roles()).toEqual([{ store_id: ada, role: 'cashier' }])
    // ada has no membership in bob's store, so there is nothing to remove and the call fails.
    await expect(users.deleteUser(people.ada)).rejects.toThrow('Failed to delete user')

    await signInAs('ada')
    context.setGlobalStoreContext(ada)
    // This was the last membership, and even so the account has to survive.
    expect(await users.deleteUser(people.cas)).toBe(true)
    expect(await roles()).toEqual([])
    // The person signs in with it, so the account is not the store's to delete.
    expect(await backend.database.query('select from users where id = $1', [people.cas])).toHaveLength(1)
  })

  test('are searched by text that may hold anything', async () => {
    // Commas and parentheses have a meaning of their own in an `or` filter, so the term must not
    // break it; case is ignored.
    expect((await users.searchUsers('ADA,(*')).map(({ email }) => email)).toEqual(['ada@shop.test'])
  })
})

test('roles are the store’s own, and what nobody holds can go', async () => {
  const names = (await roleService.getRoles(ada)).map(({ name }) => name)
  expect(names).toEqual(expect.arrayContaining(['owner', 'manager', 'cashier']))
  const role = await roleService.createRole({
    store_id: ada,
    name: 'baker',
    permissions: ['view_sales'],
    hierarchy_level: 1,
  })
  // Two windows that both loaded an empty role.
  await roleService.changeRolePermissions(role.id, [], ['view_sales', 'view_reports'])
  // This window still believes that the role is empty, yet may not wipe out what the other one
  // saved.
  await roleService.changeRolePermissions(role.id, [], ['view_returns'])
  // view_sales, view_reports and view_returns are stored by now; taking away view_reports leaves
  // the two expected.
  expect(await roleService.changeRolePermissions(role.id, ['view_reports'], [])).toMatchObject({
    permissions: ['view_sales', 'view_returns'],
  })
  expect(await roleService.updateRole(role.id, { label: 'Baker' })).toMatchObject({
    name: 'baker',
    label: 'Baker',
  })
  expect(await roleService.deleteRole(role.id)).toBe(true)
  // A second delete matches no row, which deleteRole reports as an error.
  await expect(roleService.deleteRole(role.id)).rejects.toThrow('Failed to delete role')
})

test('what was done is found again, newest first and by kind', async () => {
  await auditLog.logAuditEvent(ada, {
    action: 'sale.completed',
    summary: 'Sold',
    entityType: 'sale',
    entityId: '7',
  })
  await auditLog.logAuditEvent(ada, { action: 'sale.voided', entityType: 'sale' })
  const sales = await auditLog.getAuditLog(ada, { entityType: 'sale' })
  expect(sales.map(({ action }) => action)).toEqual(['sale.voided', 'sale.completed'])
  // The events were logged without naming an actor, yet are found under ada, who has been signed
  // in since an earlier test.
  expect(await auditLog.getAuditLog(ada, { action: 'sale.completed', actorId: people.ada })).toMatchObject([
    { summary: 'Sold', entity_id: '7' },
  ])

  const error = vi.spyOn(console, 'error').mockImplementation(() => undefined)
  // ada is still signed in and has no place in bob's store. The call must resolve all the same and
  // leave a text message in the console.
  await auditLog.logAuditEvent(bob, { action: 'sale.completed' })
  expect(error).toHaveBeenCalledWith('logAuditEvent failed:', expect.any(String))
})
