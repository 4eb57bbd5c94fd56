/*
 * Tests who may see and change memberships, accounts, roles and stores, by sending the same
 * requests as different people. Two shops and a set of named accounts are made once, and `ids` and
 * `clients` hold each person's id and signed-in client under that name. Before each test the
 * memberships are built anew, but roles, accounts and stores keep what earlier tests did to them,
 * so tests that alter those clean up or leave their mark. The direct database connection and the
 * service key arrange what no ordinary client could, while the people's own clients show what the
 * rules let through.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, beforeEach, describe, expect, test } from 'vitest'
import type { Database as Tables } from '../../src/foundation/backend/database.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop, type Shop, sessionToken } from '../testing/shops.ts'

type Client = SupabaseClient<Tables>
const ROLES = ['admin', 'manager', 'cashier', 'staff'] as const
/**
 * `owner` owns `shop`, the four roles are its people, `both` is staff in both shops, and
 * `stranger` starts each test in neither.
 */
type Name = 'owner' | (typeof ROLES)[number] | 'stranger' | 'both'

let backend: TestBackend
let shop: Shop
let other: Shop
/**
 * Both records are empty until `beforeAll` has run, in spite of their types. The tables of
 * `test.each` are built earlier, so they hold names, which the tests look up only while they run.
 */
const ids = {} as Record<Name, string>
const clients = {} as Record<Name, Client>

/**
 * The address follows from the name, and `openStore` builds the same one for the owner it names.
 */
async function account(name: string): Promise<string> {
  const [row] = await backend.database.query<{ id: string }>(
    'insert into users (email, name) values ($1, $2) returning id',
    [`${name}@people.test`, name],
  )
  return row?.id ?? ''
}

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Here')
  other = await openShop(backend, 'Elsewhere')
  for (const store of [shop, other]) {
    await backend.database.query(`select app.provision_store($1, 'retail')`, [store.id])
  }
  // The owner's account comes with the shop, so it is not made by `account`. It is set before the
  // loop over the keys of `ids`, which gives it a client like the others.
  ids.owner = shop.ownerId
  for (const name of [...ROLES, 'stranger', 'both'] as const) ids[name] = await account(name)
  for (const name of Object.keys(ids) as Name[]) {
    clients[name] = backend.client(await sessionToken(backend, ids[name]))
  }
})
afterAll(() => backend.close())

beforeEach(async () => {
  // Only the two owners keep their memberships. Everyone else loses theirs in all stores,
  // including any that a test has opened, before the standard set is put back.
  await backend.database.query('delete from user_stores where user_id <> $1 and user_id <> $2', [
    shop.ownerId,
    other.ownerId,
  ])
  const join = (person: string, store: string, role: string) =>
    backend.database.query('insert into user_stores (user_id, store_id, role) values ($1, $2, $3)', [
      person,
      store,
      role,
    ])
  for (const role of ROLES) await join(ids[role], shop.id, role)
  await join(ids.both, shop.id, 'staff')
  await join(ids.both, other.id, 'staff')
  // This records `shop` as the store that opened its people's accounts. The stranger is left out,
  // and so stays an account that no store here can claim as its own.
  await backend.database.query('update auth.accounts set opened_by = $1 where id = any ($2::uuid[])', [
    shop.id,
    [ids.both, ...ROLES.map((role) => ids[role])],
  ])
})

const membership = (client: Client, person: string) =>
  client.from('user_stores').select('role').eq('user_id', person).eq('store_id', shop.id)

/**
 * `owner` differs from `who` only when a test tries to open a store in someone else's name. The
 * permissions are left empty, yet the owner ends up with all of them.
 */
const openStore = (who: Name, code: string, owner = who) =>
  clients[who].rpc('create_owner_store', {
    p_user_id: ids[owner],
    p_name: owner,
    p_email: `${owner}@people.test`,
    p_permissions: [],
    p_store_name: 'Corner',
    p_store_code: code,
    p_currency: 'KES',
  })

describe('memberships', () => {
  // An update of rows that the person may not touch can end in two ways: without an error and with
  // no rows, or with an error and null as data. Callers that only ask whether it worked treat both
  // as refused.
  const change = (who: Name, whom: Name, role: string) =>
    clients[who]
      .from('user_stores')
      .update({ role })
      .eq('user_id', ids[whom])
      .eq('store_id', shop.id)
      .select('role')

  test.each<[Name, Name, string, boolean]>([
    ['owner', 'admin', 'manager', true],
    ['admin', 'cashier', 'manager', true],
    ['admin', 'cashier', 'admin', false],
    ['admin', 'admin', 'owner', false],
    ['admin', 'owner', 'staff', false],
    ['manager', 'cashier', 'staff', false],
    ['stranger', 'staff', 'cashier', false],
    ['owner', 'staff', 'no_such_role', false],
  ])('%s makes %s a %s: %s', async (who, whom, role, allowed) => {
    // The owner's client reads the membership before and after, because the reply to the change
    // alone would not prove that a refused one left the row as it was.
    const before = await membership(clients.owner, ids[whom])
    const { data } = await change(who, whom, role)
    expect(data ?? []).toEqual(allowed ? [{ role }] : [])
    const after = await membership(clients.owner, ids[whom])
    expect(after.data).toEqual(allowed ? [{ role }] : before.data)
  })

  // The new role `hr` stays in the store after this test, as do the other roles made here.
  test("a store's own role that manages people gives the roles below a manager's", async () => {
    await clients.owner
      .from('roles')
      .insert({ store_id: shop.id, name: 'hr', permissions: ['view_users', 'manage_users', 'manage_roles'] })
      .throwOnError()
    // From here on `clients.staff` acts with the rights of `hr`, without a new sign-in. It may
    // then give the cashier the role `staff`, but not `manager`.
    expect((await change('owner', 'staff', 'hr')).data).toEqual([{ role: 'hr' }])
    expect((await change('staff', 'cashier', 'manager')).error?.code).toBe('42501')
    expect((await change('staff', 'cashier', 'staff')).data).toEqual([{ role: 'staff' }])

    // The result is undefined if the role was made. `hr` itself holds neither `manage_inventory`
    // nor `manage_settings`, yet may give the first, so the limit is not simply the set of
    // permissions that it has.
    const make = async (name: string, permission: string) =>
      (
        await clients.staff
          .from('roles')
          .insert({ store_id: shop.id, name, permissions: ['view_users', permission] })
      ).error?.code
    expect(await make('packer', 'manage_inventory')).toBeUndefined()
    expect(await make('way_up', 'manage_settings')).toBe('42501')

    // For an HTTP error the Supabase client puts the response into `context`, which is where the
    // status comes from; an accepted invitation has no error and gives undefined.
    const invite = async (role: string) => {
      const body = { action: 'create', store_id: shop.id, email: `new-${role}@people.test`, role }
      return (await clients.staff.functions.invoke('user-invitations', { body })).error?.context.status
    }
    // The owner makes this role, since the question is whether `hr` can hand it out. Both ways are
    // closed, the direct change of a membership and the invitation, while the invitation as
    // `packer` goes through.
    const bookkeeper = { store_id: shop.id, name: 'bookkeeper', permissions: ['view_accounting'] }
    await clients.owner.from('roles').insert(bookkeeper).throwOnError()
    expect((await change('staff', 'cashier', 'bookkeeper')).error?.code).toBe('42501')
    expect(await invite('bookkeeper')).toBe(403)
    expect(await invite('packer')).toBeUndefined()
  })

  test('nobody lets themselves in', async () => {
    const { error } = await clients.stranger
      .from('user_stores')
      .insert({ user_id: ids.stranger, store_id: shop.id, role: 'owner' })
    expect(error?.code).toBe('42501')
  })

  test('who manages people adds an account known by its exact address, and only then sees it', async () => {
    // The whole address is needed, so `stranger` alone finds nothing, but a leading space and a
    // capital letter do not matter.
    const find = (address: string) =>
      clients.admin.rpc('find_account', { p_store_id: shop.id, p_email: address })
    // A row that may not be seen is left out without an error, so the proof is an empty list.
    expect((await clients.admin.from('users').select('id').eq('id', ids.stranger)).data).toEqual([])
    expect((await find('stranger')).data).toEqual([])
    expect((await find(' Stranger@people.test')).data).toMatchObject([{ id: ids.stranger }])
    // The cashier, who does not manage people, gets an error and not an empty list, so the answer
    // says nothing about whether an account has that address.
    expect(
      (await clients.cashier.rpc('find_account', { p_store_id: shop.id, p_email: 'x@y.test' })).error?.code,
    ).toBe('42501')

    const added = await clients.admin
      .from('user_stores')
      .insert({ user_id: ids.stranger, store_id: shop.id, role: 'cashier', permissions: ['all'] })
      .select('role, permissions')
      .single()
    // The permissions in the request are dropped, and the membership gets those of its role.
    // Otherwise an admin could add a cashier who may do everything.
    expect(added.data?.permissions).toContain('create_sales')
    expect(added.data?.permissions).not.toContain('all')
    // The stranger had no home store, so this first membership also fills in the store and the
    // role of the account.
    const { data } = await clients.stranger
      .from('users')
      .select('store_id, role')
      .eq('id', ids.stranger)
      .single()
    expect(data).toEqual({ store_id: shop.id, role: 'cashier' })
  })

  test('ending a membership ends the way into the store, and the home there', async () => {
    const { error } = await clients.admin
      .from('user_stores')
      .delete()
      .eq('user_id', ids.cashier)
      .eq('store_id', shop.id)
    expect(error).toBeNull()
    // The cashier's client is still signed in and gets no error, just no rows: access hangs on the
    // membership and not on the token.
    expect((await clients.cashier.from('products').select('id')).data).toEqual([])
    expect((await clients.cashier.from('user_stores').select('id')).data).toEqual([])
    const { data } = await clients.cashier
      .from('users')
      .select('store_id, permissions')
      .eq('id', ids.cashier)
      .single()
    // The account itself survives and can still be read by its holder, but with no home store and
    // no permissions.
    expect(data).toEqual({ store_id: null, permissions: [] })
  })
})

describe('accounts', () => {
  // The word `shop` in the row of the home store is a marker: the id of the shop is not known when
  // this table is built, so the test puts it in later. The last column tells whether a row comes
  // back, and a refusal counts the same whether it is an error or an empty result.
  test.each<[string, Name, Name, Partial<Tables['public']['Tables']['users']['Update']>, boolean]>([
    ['the own name', 'cashier', 'cashier', { name: 'Ann' }, true],
    ['the own role', 'cashier', 'cashier', { role: 'owner' }, false],
    ['the own permissions', 'cashier', 'cashier', { permissions: ['all'] }, false],
    ['the own home store', 'stranger', 'stranger', { store_id: 'shop' }, false],
    ['the own standing on the platform', 'owner', 'owner', { is_super_admin: true }, false],
    ['someone below who works only here', 'admin', 'cashier', { status: 'inactive' }, true],
    ['someone who also works elsewhere', 'owner', 'both', { status: 'inactive' }, false],
    ['the name of someone whom another store added', 'owner', 'both', { name: 'Bo' }, true],
    ['someone above', 'admin', 'owner', { name: 'Bob' }, false],
    ['someone below, without managing people', 'manager', 'cashier', { name: 'Bob' }, false],
  ])('%s', async (_, who, whom, change, allowed) => {
    const { data } = await clients[who]
      .from('users')
      .update(change.store_id ? { store_id: shop.id } : change)
      .eq('id', ids[whom])
      .select('id')
    expect(data?.length ?? 0).toBe(allowed ? 1 : 0)
    // `beforeEach` does not touch accounts, so without this an account that a row has switched off
    // would stay off for the rows after it.
    await backend.database.query(`update users set status = 'active'`)
  })

  test('a store that adds an account, or takes one back, decides about the membership only', async () => {
    const { owner } = clients
    await owner.from('user_stores').delete().eq('user_id', ids.cashier).throwOnError()
    // The stranger is an account from outside, and the cashier is one that the store has let go
    // and takes back. In both cases the owner is refused the account's name and status, but may
    // still switch off the membership.
    for (const id of [ids.stranger, ids.cashier]) {
      await owner.from('user_stores').insert({ user_id: id, store_id: shop.id, role: 'staff' }).throwOnError()
      for (const change of [{ name: 'Renamed' }, { status: 'inactive' }])
        expect((await owner.from('users').update(change).eq('id', id)).error?.code).toBe('42501')
      const { data } = await owner
        .from('user_stores')
        .update({ is_active: false })
        .eq('user_id', id)
        .select('is_active')
      expect(data).toEqual([{ is_active: false }])
    }
  })

  // The insert succeeds, but the id sent with it is replaced, so callers have to use the one that
  // is returned.
  test('the id of an entered person is made by the backend', async () => {
    const id = crypto.randomUUID()
    const { data } = await clients.owner
      .from('users')
      .insert({ id, email: 'entered@people.test', store_id: shop.id, role: 'staff' })
      .select('id')
      .single()
      .throwOnError()
    expect(data.id).not.toBe(id)
  })

  describe('that a store has switched off', () => {
    const setStatus = (status: 'active' | 'inactive') =>
      clients.owner.from('users').update({ status }).eq('id', ids.staff)
    // Gives the status followed by the stores that the person can enter. Each store has its own
    // role named `owner`, and one can read it only from inside, so `['inactive']` means in no
    // store and `['active', id]` means in that one.
    const standing = async () => {
      const user = await clients.staff.from('users').select('status').eq('id', ids.staff).single()
      const inside = await clients.staff.from('roles').select('store_id').eq('name', 'owner')
      return [user.data?.status, ...(inside.data ?? []).flatMap(({ store_id }) => store_id ?? [])]
    }
    // This runs after the outer `beforeEach`, so the account is a member of the shop again when
    // the owner switches it off.
    beforeEach(async () => void (await setStatus('inactive')))

    test('are let in no more, until it switches them on and they sign in again', async () => {
      expect(await standing()).toEqual(['inactive'])
      await setStatus('active')
      // The old token still read the account while it was off, but is refused with 401 once the
      // store has switched it on. The new client replaces the old one in `clients`, so later tests
      // use it too.
      expect((await clients.staff.from('users').select('status')).status).toBe(401)
      clients.staff = backend.client(await sessionToken(backend, ids.staff))
      expect(await standing()).toEqual(['active', shop.id])
    })

    test('are free again once it lets them go', async () => {
      // Ending the membership lifts the block that the store had set. The account is active again,
      // though in no store.
      await clients.owner.from('user_stores').delete().eq('user_id', ids.staff)
      expect(await standing()).toEqual(['active'])
    })

    test('work for the next store that takes them on, and still not here', async () => {
      // Being taken on by the other shop makes the account active, but the first shop's membership
      // does not come back to life with it: only the other id is listed.
      await backend
        .client(other.token)
        .from('user_stores')
        .insert({ user_id: ids.staff, store_id: other.id, role: 'cashier' })
      expect(await standing()).toEqual(['active', other.id])
    })

    test('can open a store of their own', async () => {
      const own = await openStore('staff', 'THEIRS')
      await backend.database.query(`select app.provision_store($1, 'retail')`, [own.data?.id])
      expect(await standing()).toEqual(['active', own.data?.id])
      // The outer `beforeEach` clears memberships but not stores, so the test removes the one it
      // has opened.
      await backend.database.query('delete from stores where id = $1', [own.data?.id])
    })
  })
})

describe('roles', () => {
  test('one that someone holds stays, with the words that the users page looks for', async () => {
    // The constraint's name is in the message that the users page searches, so renaming it in the
    // schema means changing that page as well.
    const { error } = await clients.owner.from('roles').delete().eq('store_id', shop.id).eq('name', 'cashier')
    expect(error?.code).toBe('23503')
    expect(error?.message).toContain('user_stores_role_fkey')
    await clients.owner.from('user_stores').delete().eq('user_id', ids.cashier)
    // Nobody in these tests holds `marketing`, so nothing refers to it and the deletion returns
    // its row.
    expect(
      (
        await clients.owner
          .from('roles')
          .delete()
          .eq('store_id', shop.id)
          .eq('name', 'marketing')
          .select('name')
      ).data,
    ).toEqual([{ name: 'marketing' }])
  })

  test('nobody widens a role at or above their own, and a change reaches its holders at once', async () => {
    // An admin may neither change the role `admin`, which is their own level, nor give the lower
    // role `staff` the permission `all`.
    const widen = (who: Name, name: string, permissions: string[]) =>
      clients[who]
        .from('roles')
        .update({ permissions })
        .eq('store_id', shop.id)
        .eq('name', name)
        .select('name')
    expect((await widen('admin', 'admin', ['all'])).error?.code).toBe('42501')
    expect((await widen('admin', 'staff', ['all'])).error?.code).toBe('42501')
    // Counts the audit rows that the staff client can see, at most one. It goes from 0 to 1 with
    // the same token, so permissions are looked up at each request. The role keeps this single
    // permission after the test.
    const sees = async () => (await clients.staff.from('audit_log').select('id').limit(1)).data?.length
    expect(await sees()).toBe(0)
    expect((await widen('admin', 'staff', ['view_activity_log'])).data).toEqual([{ name: 'staff' }])
    expect(await sees()).toBe(1)
  })
})

describe('a store', () => {
  test('opens with its owner inside, once for each code', async () => {
    const open = (code: string) => openStore('stranger', code)
    const { data } = await open('CORNER')
    expect(data).toMatchObject({ store_code: 'CORNER', owner_id: ids.stranger })
    const held = await clients.stranger
      .from('user_stores')
      .select('role, permissions, stores(store_name)')
      .single()
    expect(held.data).toEqual({ role: 'owner', permissions: ['all'], stores: { store_name: 'Corner' } })
    // The same person asking again for the same code gets the first store back, so a request whose
    // response was lost can be repeated. For anyone else the code is taken, which is 23505,
    // PostgreSQL's unique violation.
    expect((await open('CORNER')).data).toEqual(data)
    expect((await openStore('staff', 'CORNER')).error?.code).toBe('23505')
    expect((await openStore('staff', 'ANOTHR', 'stranger')).error?.code).toBe('42501')
  })

  test('that changes hands leaves its former owner where the new one can remove them', async () => {
    const sold = await openShop(backend, 'Sold')
    const buyerId = await account('buyer')
    const buyer = backend.client(await sessionToken(backend, buyerId))
    const service = backend.client(backend.keys.service)
    // The service client changes the owner, and the database adjusts the memberships by itself:
    // the former owner becomes an admin, whom the buyer can then remove.
    await service.from('stores').update({ owner_id: buyerId }).eq('id', sold.id).throwOnError()
    const former = { store_id: sold.id, user_id: sold.ownerId }
    const removed = await buyer.from('user_stores').delete().match(former).select('role')
    expect(removed.data).toEqual([{ role: 'admin' }])
    // This token was issued while its holder owned the store. It is still accepted, but no longer
    // allows a new customer there.
    const seller = backend.client(sold.token)
    expect((await seller.from('customers').insert({ store_id: sold.id, name: 'Ada' })).error?.code).toBe(
      '42501',
    )
  })

  test('that changes hands has its mail sent to the new owner, unless it has a mailbox of its own', async () => {
    const heirId = await account('heir')
    const [own, shared] = await Promise.all([openShop(backend, 'Own'), openShop(backend, 'Shared')])
    // `Own` gets an address that differs from its owner's. `Shared` gets the owner's own address
    // with a capital letter, so the comparison that decides whether to replace it must ignore
    // case.
    await backend.database.query(
      `update stores s set email = case when s.id = $1 then 'hello@own.test' else initcap(u.email) end
       from users u where u.id = s.owner_id and s.id in ($1, $2)`,
      [own.id, shared.id],
    )
    const moved = await backend.database.query(
      'update stores set owner_id = $3 where id in ($1, $2) returning id',
      [own.id, shared.id, heirId],
    )
    expect(moved).toHaveLength(2)
    // Sorted by name, `Own` comes before `Shared`: the first keeps its mailbox, and the second
    // takes the heir's address.
    const stores = await backend.database.query<{ email: string }>(
      'select email from stores where id in ($1, $2) order by store_name',
      [own.id, shared.id],
    )
    expect(stores.map(({ email }) => email)).toEqual(['hello@own.test', 'heir@people.test'])
  })

  test('is given to nobody who would lock out its staff by confirming their address', async () => {
    const heirId = await account('unproven')
    // The row holds nothing but the id, so no confirmation of the address is on record, and the
    // transfer is refused.
    await backend.database.query('insert into auth.accounts (id) values ($1)', [heirId])
    const service = backend.client(backend.keys.service)
    const given = await service.from('stores').update({ owner_id: heirId }).eq('id', other.id)
    expect(given.error?.message).toContain('has not confirmed')
  })

  test('is one of so many that an account can open in a day', async () => {
    await backend.database.query('update deployment_config set stores_a_day = 2')
    // The three requests run at once, so the limit of 2 has to hold for simultaneous calls as
    // well: two succeed and one gets 42501, whichever it is.
    const opened = await Promise.all(['DAILY1', 'DAILY2', 'DAILY3'].map((code) => openStore('both', code)))
    // Asking again for a store that is already open works even at the limit, as it opens nothing
    // new.
    const again = await openStore('both', opened.find(({ data }) => data)?.data?.store_code ?? '')
    // The limit is restored before the checks, so a failed one does not leave it at 2 for later
    // tests. In the pattern, `_` stands for exactly one character, which fits the three codes.
    await backend.database.script(
      `update deployment_config set stores_a_day = 10; delete from stores where store_code like 'DAILY_'`,
    )
    // `sort` puts undefined last, so the single refusal comes first in any case.
    expect(opened.map(({ error }) => error?.code).sort()).toEqual(['42501', undefined, undefined])
    expect(again.error).toBeNull()
  })

  // In the mode `marketplace` people cannot open stores unless the override allows it. In
  // `standard` they can, as the tests above do, unless the override forbids it.
  test.each([
    ['marketplace', {}, 'SELF01', false],
    ['marketplace', { 'merchants.self_signup': true }, 'SELF02', true],
    ['standard', { 'merchants.self_signup': false }, 'SELF03', false],
  ])('in the mode %s with %o is opened by anyone (%s): %s', async (mode, overrides, code, allowed) => {
    const configure = (...values: string[]) =>
      backend.database.query(
        'update deployment_config set mode = $1, feature_overrides = $2::text::jsonb',
        values,
      )
    await configure(mode, JSON.stringify(overrides))
    const { error } = await openStore('stranger', code)
    // The configuration applies to the whole deployment, so it is put back before the check, which
    // may throw.
    await configure('standard', '{}')
    await backend.database.query('delete from stores where store_code = $1', [code])
    expect(error?.code).toBe(allowed ? undefined : '42501')
  })

  // The owner may rename the store and the manager may only set its closure message, but not even
  // the owner may change the marketplace status or the B2B switch, which are not the store's to
  // decide.
  test.each<[Name, Partial<Tables['public']['Tables']['stores']['Update']>, boolean]>([
    ['owner', { store_name: 'Here and there' }, true],
    ['manager', { closure_message: 'Back on Monday' }, true],
    ['manager', { store_name: 'Mine' }, false],
    ['owner', { marketplace_status: 'active' }, false],
    ['owner', { b2b_enabled: true }, false],
    ['staff', { closure_message: 'Closed' }, false],
  ])('%s changes %j: %s', async (who, change, allowed) => {
    const { data } = await clients[who].from('stores').update(change).eq('id', shop.id).select('id')
    expect(data?.length ?? 0).toBe(allowed ? 1 : 0)
  })

  test('tells strangers only its public side, and of a closed one that the code is taken', async () => {
    await backend.database.query('update stores set is_active = false where id = $1', [other.id])
    const { data } = await backend
      .client()
      .from('stores')
      .select('store_name, owner_id, is_active')
      .in('id', [shop.id, other.id])
      .order('is_active')
    // `false` sorts before `true`, so the closed store comes first. Its row stays visible, but
    // without a name; the open one shows its name and hides its owner.
    expect(data).toEqual([
      { store_name: null, owner_id: null, is_active: false },
      { store_name: expect.any(String), owner_id: null, is_active: true },
    ])
    await backend.database.query('update stores set is_active = true')
  })
})

test('an operator sees every store only past the second factor and with the all-stores mark', async () => {
  // The session id is chosen here because the token must carry the same id that is registered
  // later as an operator session.
  const session = crypto.randomUUID()
  const [operator] = await backend.database.query<{ id: string }>(
    `insert into users (email, is_super_admin) values ('operator@people.test', true) returning id`,
  )
  const token = await sessionToken(backend, operator?.id ?? '', 3600, session)
  const client = backend.client(token)
  // The header is the all-stores mark, and it is set for this one request only. The plain query
  // further down leaves it out and sees nothing, even with the operator session open.
  const everywhere = () =>
    client.from('roles').select('id').eq('store_id', shop.id).setHeader('x-store-context', '*')
  expect((await client.rpc('set_super_admin_context')).error?.code).toBe('42501')
  expect((await everywhere()).data).toEqual([])
  // Takes the place of passing the second factor. The token does not change, so the operator's
  // rights hang on this row, and closing the sessions ends them at once.
  await backend.database.query('insert into app.operator_sessions (session_id, user_id) values ($1, $2)', [
    session,
    operator?.id,
  ])
  expect((await client.rpc('set_super_admin_context')).error).toBeNull()
  expect((await everywhere()).data?.length).toBeGreaterThan(0)
  expect((await client.from('roles').select('id').eq('store_id', shop.id)).data).toEqual([])
  await client.rpc('close_operator_sessions')
  expect((await everywhere()).data).toEqual([])
})

test('the open windows of a store’s people, and no others, learn of its new currency', async () => {
  const told = new Set<string>()
  // The listener must be in place before the currency changes, since PostgreSQL does not keep
  // notifications for those who listen later. The set makes one of repeated messages to the same
  // person.
  await backend.database.listen('realtime_broadcast', (text) => told.add(JSON.parse(text).topic))
  await backend.database.query(`update stores set currency = 'UGX' where id = $1`, [shop.id])
  const staff = ['owner', ...ROLES, 'both'] as const
  // Notifications arrive some time after the update, hence the polling. Comparing the full list
  // also proves that neither the stranger nor the other shop's owner is told.
  await expect.poll(() => [...told].sort()).toEqual(staff.map((name) => `person:${ids[name]}`).sort())
})
