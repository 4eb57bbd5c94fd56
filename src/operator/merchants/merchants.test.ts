/*
 * Exercises the merchants service against a test backend, with SQL to prepare data that the
 * service can't create. One backend, its mails and one operator are shared by the tests, so each
 * test opens stores under names of its own and finds its mails by them. `actAs` sets whose token
 * the service calls use; a test that switches it has to switch back to `operator`, or the next
 * service calls run as somebody else.
 */
import { afterAll, beforeAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import type { TestBackend } from '../../../backend/testing/backend.ts'
import { runJobs } from '../../../backend/testing/jobs.ts'
import { addOperator } from '../../../backend/testing/operators.ts'
import { addEmployee, openShop } from '../../../backend/testing/shops.ts'
import { classifyMerchantStatus } from './merchant-status'
import type { MerchantListFilters } from './merchants-service'

let backend: TestBackend
/**
 * A type only, which loads nothing. The module itself is imported in `beforeAll`, after the test
 * app is open.
 */
let service: typeof import('./merchants-service')
let operator: string

beforeAll(async () => {
  backend = await openTestApp()
  service = await import('./merchants-service')
  operator = (await addOperator(backend, ['merchant_admin'])).token
  actAs(backend, operator)
  await (await import('@/foundation/backend/backend-client')).setSuperAdminContext()
})
afterAll(() => backend.close())

const sql = (text: string, ...values: unknown[]) => backend.database.query(text, values)
/**
 * Asks for the first 25 rows of a database that also holds the stores of earlier tests, so exact
 * expectations need a narrowing filter.
 */
const list = async (filters: MerchantListFilters) =>
  (await service.listMerchants({ filters, sort: null, from: 0, to: 24 })).rows
/**
 * Oldest entry first, so the expectations below also check the order in which the actions were
 * recorded.
 */
const auditOf = (id: string) =>
  sql('select action, payload from super_admin_audit where target_id = $1 order by created_at', id)
/**
 * Shows whether a store takes orders: the insert rejects when it doesn't. The random order number
 * lets a test call it repeatedly.
 */
const order = (id: string) =>
  sql(
    'insert into online_orders (store_id, order_number, total_amount) values ($1, gen_random_uuid(), 10)',
    id,
  )

/**
 * Runs the waiting jobs before looking, so that mails sent by them are included. The match is on
 * the start of the subject, and the list keeps growing, so a longer prefix such as "Dodgy is
 * active again" picks out one kind of mail.
 */
async function mailsAbout(name: string) {
  await runJobs(backend)
  return backend.mails.filter(({ subject }) => subject.startsWith(name))
}

test('a suspension closes the store to outsiders, and is audited and mailed once', async () => {
  const { id } = await openShop(backend, 'Dodgy')
  await sql(`insert into categories (store_id, name) values ($1, 'Watches')`, id)
  const visitor = backend.client(backend.keys.anon)
  // Looks at the store as an anonymous visitor, then hands the session back to the operator so
  // that the next service call is allowed. An open store gives its name and one category; a closed
  // one gives null and zero.
  const seen = async () => {
    actAs(backend, backend.keys.anon)
    const store = await visitor.from('stores').select('store_name').eq('id', id).single()
    const categories = await visitor.from('categories').select('name').setHeader('x-store-context', id)
    actAs(backend, operator)
    return [store.data?.store_name, categories.data?.length]
  }
  expect(await seen()).toEqual(['Dodgy', 1])

  await sql(
    `insert into online_orders (store_id, order_number, total_amount, payment_status) values ($1, 'DODGY-1', 5, 'paid')`,
    id,
  )
  // Of the two payouts only the pending one is still owed, so the mail must name KES 1,200.00 and
  // not 2,000.00. The paid order above accounts for "shipped: 1", and the connected ads account
  // below for the sentence about ads.
  await sql(
    `insert into marketplace_payouts (merchant_store_id, period_start, period_end, net_payout, currency, status)
     values ($1, now(), now(), 1200, 'KES', 'pending'), ($1, now(), now(), 800, 'KES', 'settled')`,
    id,
  )
  await sql(
    `insert into google_ads_settings (store_id, ads_connected, customer_id) values ($1, true, '1234567890')`,
    id,
  )
  await service.suspendMerchant(id, 'Counterfeits')
  // The same reason again must change nothing: the expectations below allow exactly one audit
  // entry and one mail for both calls.
  await service.suspendMerchant(id, 'Counterfeits')
  expect(await seen()).toEqual([null, 0])
  await expect(order(id)).rejects.toThrow('This store is not available.')
  expect(await auditOf(id)).toEqual([{ action: 'SUSPEND_STORE', payload: { reason: 'Counterfeits' } }])
  // An array given to `toMatchObject` must also match in length, so a second mail would fail here.
  // The `s` flag lets the pattern run across line breaks.
  expect(await mailsAbout('Dodgy')).toMatchObject([
    {
      to: expect.stringMatching(/^dodgy-/),
      text: expect.stringMatching(
        /till or back office.*shipped: 1\. We still owe you KES 1,200\.00\. Your ads .*Counterfeits.*Export your data/s,
      ),
    },
  ])

  // A colleague who had the same dialog open closes the store for another reason.
  await service.suspendMerchant(id, 'Late deliveries')
  // A new reason counts as a new decision even though the store is already suspended: it gets its
  // own audit entry and its own mail.
  expect((await auditOf(id)).map(({ payload }) => payload)).toContainEqual({ reason: 'Late deliveries' })
  expect((await mailsAbout('Dodgy')).at(-1)?.text).toContain('Late deliveries')

  // Changed while the store is still closed, so that the mail about the reactivation has to state
  // the new mode.
  await service.setStoreFulfillmentMode(id, 'operator')
  await service.reactivateMerchant(id)
  expect(await seen()).toEqual(['Dodgy', 1])
  await order(id)
  expect(await mailsAbout('Dodgy is active again')).toMatchObject([
    { text: expect.stringContaining('We ship your orders for you.') },
  ])
})

test('only the owner of a suspended store reads why, and not once it is open again', async () => {
  const shop = await openShop(backend, 'Closed')
  const cashier = await addEmployee(backend, shop, 'cashier')
  await service.suspendMerchant(shop.id, 'Counterfeit bags')
  const reasonFor = async (token: string) =>
    (await backend.client(token).rpc('store_closure_reason', { p_store_id: shop.id })).data
  // Owner and cashier ask the same procedure about the same store; the cashier gets null rather
  // than an error.
  expect([await reasonFor(shop.token), await reasonFor(cashier)]).toEqual(['Counterfeit bags', null])
  await service.reactivateMerchant(shop.id)
  expect(await reasonFor(shop.token)).toBeNull()
})

test('the staff of a suspended store change nothing in it, while the platform ships what was paid', async () => {
  const shop = await openShop(backend, 'Closed')
  const elsewhere = await openShop(backend, 'Open')
  // Makes the owner of the closed store an owner of an open one too. The last insert into
  // `customers` then proves that the block follows the store and not the person.
  await sql(
    `insert into user_stores (user_id, store_id, role) values ($1, $2, 'owner')`,
    shop.ownerId,
    elsewhere.id,
  )
  // Has to exist before the suspension, since a suspended store refuses new orders.
  const [paid] = await sql(
    `insert into online_orders (store_id, order_number, total_amount, payment_status, order_status)
     values ($1, 'CLOSED-1', 5, 'paid', 'confirmed') returning id`,
    shop.id,
  )
  await sql(`insert into customers (store_id, name) values ($1, 'Ada')`, shop.id)
  // A suspension may go without a reason, unlike a rejection.
  await service.suspendMerchant(shop.id, '')

  const owner = backend.client(shop.token)
  // Tries four ways of writing: an insert, an update and two procedures. `Promise.all` keeps their
  // order, so the last result belongs to `set_returns_enabled`, whose message is checked below.
  const refusals = await Promise.all([
    owner.from('customers').insert({ store_id: shop.id, name: 'Bob' }),
    owner
      .from('customers')
      .update({ name: 'Bob' })
      .eq('store_id', shop.id)
      .setHeader('x-store-context', shop.id),
    owner.rpc('update_online_order', {
      p_store_id: shop.id,
      p_order_id: String(paid?.id),
      p_changes: { order_status: 'cancelled' },
    }),
    owner.rpc('set_returns_enabled', { p_store_id: shop.id, p_enabled: true }),
  ])
  // 42501 is the PostgreSQL code for insufficient privilege.
  expect(refusals.map(({ error }) => error?.code)).toEqual(Array(4).fill('42501'))
  expect(refusals.at(-1)?.error?.message).toMatch(/^This store is suspended/)
  // Files are checked apart from tables. The store is recognised by the first part of the path.
  const upload = await owner.storage.from('store-assets').upload(`${shop.id}/a.png`, new Blob(['a']))
  expect(upload.error?.message).toMatch(/may only change/)
  // This update reports no error and yet changes nothing: the read below still finds a null
  // description. It also shows that the owner can go on reading the store and its customers.
  await owner.from('stores').update({ description: 'Back soon' }).eq('id', shop.id).throwOnError()
  const read = await owner.from('stores').select('description, customers(name)').eq('id', shop.id).single()
  expect(read.data).toEqual({ description: null, customers: [{ name: 'Ada' }] })
  // They go on working elsewhere.
  await owner.from('customers').insert({ store_id: elsewhere.id, name: 'Bob' }).throwOnError()

  await service.setStoreFulfillmentMode(shop.id, 'operator')
  // Shipping is done by a second operator with another role, so the session has to return to
  // `operator` afterwards.
  actAs(backend, (await addOperator(backend, ['money_movement'])).token)
  const { operatorFulfillTransition } = await import('../fulfillment/fulfillment-service')
  await operatorFulfillTransition(String(paid?.id), 'ship')
  actAs(backend, operator)
  expect(await sql('select order_status from online_orders where id = $1', paid?.id)).toEqual([
    { order_status: 'shipped' },
  ])
})

test('a rejection needs a reason, and a ban a code as well', async () => {
  const { id } = await openShop(backend, 'Declined')
  // Fixes the address, so that the recipients can be compared exactly at the end.
  await sql(`update stores set email = 'shop@declined.test' where id = $1`, id)
  // Two spaces count as no reason.
  await expect(service.rejectMerchant(id, '  ')).rejects.toThrow('A reason is required to reject a merchant.')
  await expect(service.banMerchant(id, 'Fraud', '000000')).rejects.toThrow(/wrong/)
  // Neither refused attempt may leave an audit entry.
  expect(await auditOf(id)).toEqual([])

  // The blanks around the reason are there to be trimmed; the audit entry below holds "No
  // licence".
  await service.rejectMerchant(id, ' No licence ')
  expect(await list({ status: 'rejected' })).toMatchObject([{ id, is_active: false }])

  await backend
    .client(operator)
    .functions.invoke('super-admin-otp', { body: { action: 'send_merchant_ban' } })
  // Takes the code from the newest mail, so nothing else may be mailed between the request and
  // this line. The word boundaries keep the pattern from cutting six digits out of a longer
  // number.
  await service.banMerchant(id, 'Fraud', /\b\d{6}\b/.exec(backend.mails.at(-1)?.text ?? '')?.[0] ?? '')
  expect(await auditOf(id)).toMatchObject([
    { action: 'REJECT_STORE', payload: { reason: 'No licence' } },
    { action: 'BAN_STORE' },
  ])
  // One mail for the rejection and one for the ban. The mail with the code isn't counted, as its
  // subject doesn't start with the store's name.
  expect((await mailsAbout('Declined')).map(({ to }) => to)).toEqual([
    'shop@declined.test',
    'shop@declined.test',
  ])
})

test('a merchant is told who ships from now on, also the orders that wait', async () => {
  const { id } = await openShop(backend, 'Handed Over')
  await order(id)
  await sql(`update online_orders set payment_status = 'paid' where store_id = $1`, id)
  // Four mode changes are made in this test but two mails are expected. The repeated `operator`
  // changes nothing, and the last change falls in the suspension, when no such mail goes out. The
  // paid order is the one reported as waiting when the store goes back to `merchant`.
  for (const mode of ['operator', 'operator', 'merchant'] as const)
    await service.setStoreFulfillmentMode(id, mode)
  await service.suspendMerchant(id, '')
  await service.setStoreFulfillmentMode(id, 'operator')
  expect(await mailsAbout('Who ships the orders of Handed Over')).toMatchObject([
    { text: expect.stringContaining('We ship your orders for you.') },
    { text: expect.stringMatching(/wait to be shipped: 1\.\s+You ship your orders yourself\./) },
  ])
})

test('direct changes to a store are audited too', async () => {
  const { id } = await openShop(backend, 'Direct')
  await service.setStoreVendorType(id, 'supplier')
  await service.setStoreFulfillmentMode(id, 'operator')
  // Goes around the service with a plain table update, which must still leave an audit entry.
  await backend
    .client(operator)
    .from('stores')
    .update({ is_active: false })
    .eq('id', id)
    .setHeader('x-store-context', '*')
    .throwOnError()
  expect(await auditOf(id)).toMatchObject([
    { action: 'SET_VENDOR_TYPE' },
    { action: 'SET_FULFILLMENT_MODE' },
    { action: 'CHANGE_STORE_STANDING' },
  ])
})

test('only a verified administrator of merchants lists them or changes their standing', async () => {
  const shop = await openShop(backend, 'Guarded')
  await service.suspendMerchant(shop.id, '')
  const analyst = await addOperator(backend, ['observability'])
  const unverified = await addOperator(backend, ['all'], { verified: false })
  // Three callers fail for different reasons: a store owner is no operator, the analyst has
  // another role, and the third has the role `all` but isn't verified.
  for (const { token } of [shop, analyst, unverified]) {
    actAs(backend, token)
    await expect(list({})).rejects.toMatchObject({ code: '42501' })
    await expect(service.reactivateMerchant(shop.id)).rejects.toMatchObject({ code: '42501' })
    await expect(service.setStoreFulfillmentMode(shop.id, 'operator')).rejects.toThrow()
  }
  actAs(backend, operator)
  // The outcome of the owner's own attempt isn't checked here; the list below shows that the store
  // is still suspended.
  await backend.client(shop.token).from('stores').update({ is_active: true }).eq('id', shop.id)
  expect(await list({ status: 'suspended' })).toContainEqual(expect.objectContaining({ id: shop.id }))
})

test('the filters agree with the badges', async () => {
  // The rows are chosen so that columns disagree or are empty. "Sorted A" has no marketplace
  // status and counts as active, while "Sorted B" has the status `active` but is switched off and
  // counts as suspended.
  await sql(`with agency as (insert into agencies (name, slug) values ('Acme', 'acme') returning id)
    insert into stores (store_name, store_code, is_active, marketplace_status, b2b_enabled, vendor_type, agency_id)
    values ('Sorted A', 'SORTA', true, null, null, null, null), ('Sorted B', 'SORTB', false, 'active', true, 'supplier', null),
      ('Sorted C', 'SORTC', true, 'pending_approval', true, 'wholesaler', (select id from agency))`)
  // Pairs a filter with the store codes and statuses it must give. Retail with `supplier` still
  // finds "Sorted A", since the vendor type applies to wholesale only. The search with a wildcard
  // and a quote must be taken literally and find nothing.
  const cases: [MerchantListFilters, string[]][] = [
    [{ status: 'active' }, ['SORTA active']],
    [{ status: 'suspended' }, ['SORTB suspended']],
    [{ storeType: 'retail', vendorType: 'supplier' }, ['SORTA active']],
    [{ storeType: 'wholesale', vendorType: 'supplier' }, ['SORTB suspended']],
    [{ search: "%') or true --" }, []],
    [{ source: 'agency' }, ['SORTC pending_approval']],
  ]
  for (const [filters, expected] of cases) {
    // The common search keeps out stores of other tests, and its blanks and lower case must not
    // matter. A case with its own `search` replaces it, because the spread comes last.
    const rows = await list({ search: ' sorted ', ...filters })
    expect(rows.map((row) => `${row.store_code} ${classifyMerchantStatus(row)}`)).toEqual(expected)
  }
})
