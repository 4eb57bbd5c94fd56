import { afterAll, expect, onTestFinished, test } from 'vitest'
import { openAgency } from '../../testing/agencies.ts'
import { actAs, openTestApp } from '../../testing/app-client.ts'
import { connectorOf, routeToStandIn } from '../../testing/connectors.ts'
import { moveClock, runJobs } from '../../testing/jobs.ts'
import { addProduct } from '../../testing/past-sales.ts'
import { openQuickBooks, QUICKBOOKS_HOSTS, REALM_ID } from '../../testing/quickbooks.ts'
import { openShop } from '../../testing/shops.ts'
import { describeAlert } from '../notifications/describe-alert.ts'
import { quickBooksSweep } from './quickbooks.jobs.ts'
import { suggestAccount } from './suggest-account.ts'

const backend = await openTestApp()
/**
 * Imported here because a static import would be evaluated before the app above is open.
 */
const { postPendingSale } = await import('@/services/accounting/posting-queue')
afterAll(() => backend.close())

/**
 * Finishes the work already queued, then moves the clock and sweeps. The 61 seconds are enough for
 * a first retry, which send puts one minute ahead.
 */
async function nextMinute() {
  await runJobs(backend)
  await moveClock(backend, '61 seconds')
  await runJobs(backend, { schedules: [quickBooksSweep] })
}

/**
 * Nothing is sold, connected or mapped yet when this returns. The variant costs 0 and sells for 5,
 * which keeps the amounts in the entries easy to predict.
 */
async function openStore() {
  const shop = await openShop(backend, 'Books')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  const [variant] = await addProduct(backend, shop.id, {
    name: 'Tea',
    variants: [{ name: 'Tin', price: 5, cost: 0, stock: 9 }],
  })
  const intuit = await openQuickBooks()
  routeToStandIn(backend, QUICKBOOKS_HOSTS, intuit)
  const { call, start, finish } = connectorOf(backend, shop, 'quickbooks')
  onTestFinished(async () => {
    await call('disconnect')
    await intuit.close()
  })
  // Makes the sale at the till, reads the stored row back and posts it to the journal as the
  // shop's user. Sending it to QuickBooks is left to the jobs or to "sync_now".
  async function sell() {
    const items = [{ variant_id: variant?.id ?? '', quantity: 1, price: 5 }]
    const p_payload = {
      checkout_key: crypto.randomUUID(),
      items,
      total: 5,
      payment_method: 'cash',
      payment_provider: 'cash',
    }
    const till = backend.client(shop.token)
    const { data } = await till.rpc('create_pos_sale', { p_store_id: shop.id, p_payload }).throwOnError()
    const sale = await till.from('sales').select('*').eq('id', data.sale_id).single().throwOnError()
    actAs(backend, shop.token)
    await postPendingSale({ ...sale.data, sale_items: [] })
  }
  // Cash goes to the given account and every other suggested account to '2', so a cash sale debits
  // '1' and credits '2' unless a test asks otherwise.
  async function mapAccounts(cashAccount = '1') {
    const { accounts } = await call('suggest_map')
    const mappings = accounts.map((account: Record<string, string>) => ({
      mv_account_code: account.mv_account_code,
      external_account_id: account.mv_account_type === 'CASH_BANK' ? cashAccount : '2',
    }))
    return call('save_map', { mappings })
  }
  const connect = async () => finish(await start(), { realm_id: REALM_ID })
  return { shop, intuit, call, connect, sell, mapAccounts, queue: async () => (await call('status')).queue }
}

test('a sale arrives as one entry, also when the first answer never comes', async () => {
  const { intuit, connect, sell, mapAccounts, queue } = await openStore()
  await connect()
  await mapAccounts()
  await sell()
  // The entry stays pending after the timeout, and send keeps its request_id on this path, so the
  // second attempt repeats the same request instead of making a new one.
  intuit.faults.losesNextAnswer = true
  // Shortened so that the run gives up on the lost answer after a second.
  backend.settings.outboundTimeoutMs = 1000
  await nextMinute()
  backend.settings.outboundTimeoutMs = 20_000
  expect(await queue()).toEqual({ pending: 1 })

  await nextMinute()
  expect(await queue()).toEqual({ sent: 1 })
  // toMatchObject compares the length of arrays too, so this proves one entry with exactly two
  // lines.
  expect([...intuit.entries.values()]).toMatchObject([
    {
      Line: [
        { Amount: 5, JournalEntryLineDetail: { PostingType: 'Debit', AccountRef: { value: '1' } } },
        { Amount: 5, JournalEntryLineDetail: { PostingType: 'Credit', AccountRef: { value: '2' } } },
      ],
    },
  ])
})

// The sale comes before the connection, so it can reach the queue only as part of the earlier
// journal. Without mapped accounts its lines aren't postable and syncBatch marks it as skipped.
test('earlier entries are skipped until their accounts are mapped, and reconnecting repeats none', async () => {
  const { intuit, call, connect, sell, mapAccounts, queue } = await openStore()
  await sell()
  await connect()
  await nextMinute()
  expect(await queue()).toEqual({ skipped: 1 })
  expect((await mapAccounts('no such account')).error.code).toBe('invalid_request')

  await mapAccounts('3')
  await nextMinute()
  expect(await queue()).toEqual({ sent: 1 })

  await call('disconnect')
  await sell()
  await nextMinute()
  // The second sale was made while disconnected and has to wait for the new connection.
  expect(intuit.entries.size).toBe(1)
  await connect()
  await nextMinute()
  // One request for each of the two sales; sending the first again after reconnecting would make
  // three.
  expect(intuit.requests.filter(({ path }) => path.endsWith('/journalentry'))).toHaveLength(2)
})

test('a closing entry is not copied, neither when it is posted nor with the earlier ones', async () => {
  const { shop, connect, mapAccounts, queue } = await openStore()
  // Builds a balanced entry of two lines: the comparison cast to int is 1 or 0, so account 4001
  // gets a debit of 5 and no credit, and account 3002 the reverse.
  const close = (day: string) =>
    backend.database.query(
      `select app.post_entry($1, jsonb_build_object('entry_number', 'C', 'reference_type', 'CLOSING', 'entry_date', $2::text),
         jsonb_agg(jsonb_build_object('account_id', id, 'debit_amount', 5 * (account_code = '4001')::int,
           'credit_amount', 5 * (account_code = '3002')::int)))
       from chart_of_accounts where store_id = $1 and account_code in ('3002', '4001')`,
      [shop.id, day],
    )
  // This one is in the journal before the connection, the next is posted after it, which covers
  // both ways into the queue.
  await close('2024-12-31')
  await connect()
  await close('2025-12-31')
  await mapAccounts()
  await nextMinute()
  // queueCounts lists the statuses that occur, so an empty object means that no entry was queued
  // at all, not even as skipped.
  expect(await queue()).toEqual({})
})

// The currency is compared on connecting, and it matters again later: the second half changes the
// store's currency under a working connection and expects the next sale to stay out.
test('a company that counts in another currency is refused, and gets nothing once the store has changed its own', async () => {
  const { shop, intuit, connect, sell, mapAccounts } = await openStore()
  await backend.database.query(`update stores set currency = 'KES' where id = $1`, [shop.id])
  intuit.company.currency = 'USD'
  expect(await connect()).toMatchObject({ error: { code: 'wrong_currency' } })
  intuit.company.currency = 'KES'
  expect(await connect()).toMatchObject({ connected: true })

  await mapAccounts()
  const details = { p_phone: '', p_website: '', p_full_address: '', p_city: '', p_timezone: 'UTC' }
  await backend
    .client(shop.token)
    .rpc('save_store_details', {
      p_store_id: shop.id,
      p_store_name: 'Books',
      ...details,
      p_currency: 'USD',
      p_market_rate: 0.0077,
    })
    .throwOnError()
  await sell()
  await nextMinute()
  expect(intuit.entries.size).toBe(0)
  expect(await connect()).toMatchObject({ error: { code: 'wrong_currency' } })
})

test('a new sale is posted ahead of the backlog', async () => {
  const { intuit, call, connect, sell, mapAccounts } = await openStore()
  await sell()
  await connect()
  await mapAccounts()
  // Lets the jobs queue the first sale before the second is made. The sweep isn't passed in, so it
  // starts no sync here.
  await runJobs(backend)
  await sell()
  await call('sync_now')
  const [newest] = await backend.database.query<{ entry_number: string }>(
    'select entry_number from journal_entries order by created_at desc limit 1',
  )
  // The first entry to arrive must name the newest journal entry in its note; the empty object
  // accepts whatever follows. Should no journal entry be found, 'none' makes the test fail.
  expect([...intuit.entries.values()]).toMatchObject([
    { PrivateNote: expect.stringContaining(newest?.entry_number ?? 'none') },
    {},
  ])
})

test('an outage of days loses no entry', async () => {
  const { intuit, connect, sell, mapAccounts, queue } = await openStore()
  await connect()
  await mapAccounts()
  await sell()
  // Twelve rounds are more than the 10 attempts that send grants other failures. The wait between
  // attempts stops growing at 64 minutes, so after each step of 65 the entry is due again.
  for (let attempt = 0; attempt < 12; attempt++) {
    backend.settings.providerUrls.quickbooks = 'http://127.0.0.1:1'
    await runJobs(backend, { schedules: [quickBooksSweep] })
    await moveClock(backend, '65 minutes')
  }
  routeToStandIn(backend, QUICKBOOKS_HOSTS, intuit)
  await nextMinute()
  expect(await queue()).toEqual({ sent: 1 })
})

test('a store whose agency withdraws its app is told, and its entries go out once the app is back', async () => {
  const { shop, intuit, call, connect, sell, mapAccounts, queue } = await openStore()
  await connect()
  await mapAccounts()
  await sell()
  intuit.tokens.valid.access = 'lapsed'
  const agency = await openAgency(backend)
  const moveTo = (agencyId: string | null) =>
    backend.database.query('update stores set agency_id = $2::uuid where id = $1', [shop.id, agencyId])
  await moveTo(agency.id)
  // Again more rounds than ATTEMPTS: a missing sign-in must not use up the entry's retries.
  for (let attempt = 0; attempt < 12; attempt++) {
    await runJobs(backend, { schedules: [quickBooksSweep] })
    await moveClock(backend, '65 minutes')
  }
  expect((await call('status')).problem).toContain('not offered')
  const told = await backend.database.query(
    `select record_id from transactional_notification_logs where store_id = $1 and trigger_key = 'integration_disconnected'`,
    [shop.id],
  )
  // One notice for the whole period, although the sync was tried in several rounds.
  expect(told).toEqual([{ record_id: 'accounting' }])

  await moveTo(null)
  await nextMinute()
  expect(await queue()).toEqual({ sent: 1 })
})

test('a refused entry is told, holds up no other, and is tried again by "Sync now"', async () => {
  const { shop, intuit, call, connect, sell, mapAccounts, queue } = await openStore()
  await connect()
  await mapAccounts()
  await sell()
  await sell()
  // Holds for one request, so the first entry sent is refused with a 400 and the second goes
  // through in the same batch.
  intuit.failNext(
    Response.json({ Fault: { Error: [{ Message: 'Account Period Closed' }] } }, { status: 400 }),
  )
  expect(await call('sync_now')).toEqual({ sent: 1, skipped: 0, failed: 1 })
  expect((await call('status')).problem).toContain('Account Period Closed')
  const alerts = await backend.database.query<{ event: string; recordIds: string[] }>(
    `select trigger_key as event, jsonb_build_array(record_id) as "recordIds" from transactional_notification_logs
     where store_id = $1 and trigger_key like 'accounting%'`,
    [shop.id],
  )
  // Turns the logged alerts into the mails they lead to. The expected array has one element, so a
  // second alert for the same refusal would fail here.
  expect(
    await Promise.all(
      alerts.map((alert) => describeAlert(backend.database, shop.id, { ...alert, count: 1, earlier: [] })),
    ),
  ).toMatchObject([
    { mail: { text: [expect.any(String), expect.stringContaining('Account Period Closed')] } },
  ])
  // Two runs at once compete for the entry that failed. The lease in send lets one of them have
  // it, and two entries in total show that it wasn't posted twice.
  await Promise.all([call('sync_now'), call('sync_now')])
  expect(await queue()).toEqual({ sent: 2 })
  expect(intuit.entries.size).toBe(2)
})

// "Wages Payable" shares just the filler word "payable" with the tax account, and "Sales
// Commissions" shares "sales" with an income account, whose type doesn't fit an expense. Both get
// no suggestion.
test.each([
  ['Sales Tax Payable', 'CURRENT_LIABILITIES', 'tax'],
  ['Wages Payable', 'CURRENT_LIABILITIES', null],
  ['Sales Revenue', 'SALES_REVENUE', 'sales'],
  ['Sales Commissions', 'OPERATING_EXPENSES', null],
])('the suggestion for %s', (name, type, expected) => {
  const accounts = [
    { id: 'tax', name: 'Sales tax payable', type: 'Other Current Liability' },
    { id: 'sales', name: 'Sales', type: 'Income' },
  ]
  expect(suggestAccount(name, type, accounts)).toBe(expected)
})
