/*
 * Tests the issuing and editing of gift cards against a real test backend, with one shop and its
 * owner's client set up once and shared by the tests. Cards are made and changed through the
 * procedures that the owner calls, while the direct database connection arranges states and reads
 * the journal and the audit log. Most checks compare three things that must agree: the stored
 * balance, the amounts posted to the liability account, and the audit rows. The tests run in order
 * on the same data, and one of them switches off an account for the rest of the run.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { Json, Database as Tables } from '../../src/foundation/backend/database.ts'
import { openTestBackend, type TestBackend } from '../testing/backend.ts'
import { openShop, type Shop } from '../testing/shops.ts'

type Fields = Record<string, Json>

let backend: TestBackend
let shop: Shop
let owner: SupabaseClient<Tables>

beforeAll(async () => {
  backend = await openTestBackend()
  shop = await openShop(backend, 'Corner')
  await backend.database.query(`select app.provision_store($1, 'retail')`, [shop.id])
  owner = backend.client(shop.token)
})
afterAll(() => backend.close())

/**
 * The fields are spread after the random code, so a test can fix the code itself, and cards that
 * name none do not collide.
 */
const issue = (fields: Fields, client = owner) =>
  client.rpc('issue_gift_card', { p_store_id: shop.id, p_card: { code: crypto.randomUUID(), ...fields } })

const edit = (id: string, changes: Fields, mode = 'topup', client = owner) =>
  client.rpc('update_gift_card', {
    p_store_id: shop.id,
    p_gift_card_id: id,
    p_changes: changes,
    p_balance_mode: mode,
  })

/** A card of 100 with 30 left. The entry of the sale is left out. */
async function partlySpent(): Promise<string> {
  const { data } = await issue({ value: 100 }).throwOnError()
  await backend.database.query('update gift_cards set balance = 30 where id = $1', [data.id])
  return data.id
}

/** What each of a card's entries added to the liability. */
async function posted(id: string) {
  // A credit raises a liability, so issuing a card of 25 gives 25 and a cut of 30 gives -30. The
  // order by time lets tests compare the whole history, not just the sum.
  const rows = await backend.database.query<{ amount: number }>(
    `select credit_amount - debit_amount as amount
     from journal_entries e join journal_entry_lines l on l.journal_entry_id = e.id
     join chart_of_accounts a on a.id = l.account_id and a.account_code = '2003'
     where e.reference_id = $1 order by e.created_at`,
    [id],
  )
  return rows.map(({ amount }) => amount)
}

const audited = (id: string) =>
  backend.database.query('select action, changed from audit_log where entity_id = $1 order by occurred_at', [
    id,
  ])

test('a card that is issued again after a lost response is one card, and one debt', async () => {
  const id = crypto.randomUUID()
  await issue({ id, value: 25 }).throwOnError()
  // The repeat carries the same id but a new value and code. The card takes them over, and only
  // the difference is posted: 25 first, then 30 - 25 = 5, so the debt adds up to 30.
  const { data: card } = await issue({ id, value: 30, code: 'RETRIED' }).throwOnError()
  expect(card).toMatchObject({ id, value: 30, balance: 30, code: 'RETRIED' })
  expect(await posted(id)).toEqual([25, 5])
})

test('a card is issued at its value, audited, and posted once, today, in the name of its issuer', async () => {
  // The balance and the date are sent to show that they are ignored: the balance follows the value
  // of 25, and the date is the day of `created_at` in the store's time zone.
  const { data: card } = await issue({
    value: 25,
    balance: 1_000_000,
    issued_date: '2020-01-01',
  }).throwOnError()
  // The day in the zone that stores start with.
  const issued_date = new Date(card.created_at ?? '').toLocaleDateString('sv', {
    timeZone: 'America/New_York',
  })
  expect(card).toMatchObject({ balance: 25, status: 'active', issued_date })
  // Issuing has already posted the card, so this explicit second posting must succeed without
  // adding an entry; `posted` still gives one 25.
  await owner
    .rpc('post_gift_card_issuance_journal', { p_store_id: shop.id, p_gift_card_id: card.id })
    .throwOnError()
  expect(await posted(card.id)).toEqual([25])
  expect(await audited(card.id)).toMatchObject([{ action: 'gift_cards.insert' }])
  const { data: entry } = await owner.from('journal_entries').select('*').eq('reference_id', card.id).single()
  expect(entry).toMatchObject({
    entry_date: card.issued_date,
    created_by: expect.stringMatching(/^corner-/),
    // Enough to find the card by, and too little to spend it.
    document: card.code?.slice(-4),
  })
})

// `NaN` and `Infinity` are strings because JSON has no such numbers, yet PostgreSQL's numeric
// types can read these words. A plain comparison with 0 would let them through, as PostgreSQL
// ranks both above every ordinary number.
test.each([0, -5, null, 'NaN', 'Infinity'])('a value of %s is refused', async (value) => {
  expect((await issue({ value })).error?.message).toMatch(/must be above 0/)
  expect((await edit(await partlySpent(), { value })).error?.message).toMatch(/must be above 0/)
})

test('nobody writes the table directly, and no other store calls its procedures', async () => {
  const id = await partlySpent()
  const rival = backend.client((await openShop(backend, 'Rival')).token)
  // Supabase queries are sent only when awaited, so building this list starts nothing, and the
  // loop runs the attempts one after another. 42501 is PostgreSQL's code for insufficient
  // privilege.
  for (const attempt of [
    owner.from('gift_cards').insert({ store_id: shop.id, code: 'FREE', value: 0, balance: 1_000_000 }),
    owner.from('gift_cards').update({ balance: 1_000_000 }).eq('id', id),
    issue({ value: 5 }, rival),
    edit(id, { value: 500 }, 'topup', rival),
  ]) {
    expect((await attempt).error?.code).toBe('42501')
  }
})

// The card has a value of 100 and 30 left, so 70 are spent. `topup` moves the balance by the
// change in value: 150 gives 30 + 50 = 80, while 50 would give -20, stops at 0 and posts only the
// -30 that was left. `keep` leaves 30 and posts nothing. `replace` sets the balance to the value,
// so 150 posts 150 - 30 = 120. In the last row the value stays the same, and the balance sent
// along has no effect.
test.each<[mode: string, changes: Fields, balance: number, entries: number[]]>([
  ['topup', { value: 150 }, 80, [100, 50]],
  ['topup', { value: 50 }, 0, [100, -30]],
  ['keep', { value: 150 }, 30, [100]],
  ['replace', { value: 150 }, 150, [100, 120]],
  ['replace', { value: 100 }, 100, [100, 70]],
  ['topup', { value: 100, balance: 100, expiry_date: '2999-01-01' }, 30, [100]],
])('an edit in mode %s with %j leaves %d of the stored balance', async (mode, changes, balance, entries) => {
  const id = await partlySpent()
  expect((await edit(id, changes, mode)).data?.balance).toBe(balance)
  expect(await posted(id)).toEqual(entries)
  // The empty object stands for the row of the issue. The lengths must match too, so the edit adds
  // exactly one row, even if the balance stays as it was.
  expect(await audited(id)).toMatchObject([{}, { action: 'gift_cards.update' }])
})

test('a draft posts nothing, and no edit makes it spendable', async () => {
  const { data: draft } = await issue({ value: 40, status: 'draft' }).throwOnError()
  expect((await edit(draft.id, { status: 'active' })).error?.code).toBe('42501')
  expect(await posted(draft.id)).toEqual([])
})

test('a card that a checkout holds is neither emptied nor deleted', async () => {
  const id = await partlySpent()
  // The hold takes 20 of the 30 left. An edit to 80 in the mode `topup` would leave 30 - 20 = 10,
  // less than the checkout counts on.
  await backend.database.query(
    'insert into app.holds (store_id, checkout_key, offer_id, amount) values ($1, gen_random_uuid(), $2, 20)',
    [shop.id, id],
  )
  const deletion = owner.rpc('soft_delete_row', { p_table: 'gift_cards', p_store_id: shop.id, p_id: id })
  for (const attempt of [edit(id, { value: 80 }), deletion])
    expect((await attempt).error?.message).toMatch(/A sale is being paid/)
})

test('a change that cannot be posted is not made', async () => {
  const id = await partlySpent()
  // The card has to exist before this, as issuing posts too. Nothing here switches the account on
  // again, so tests that post entries must stand before this one.
  await backend.database.query(`update chart_of_accounts set is_active = false where account_code = '6004'`)
  expect((await issue({ code: 'UNPOSTED', value: 5 })).error?.message).toMatch(/missing 6004/)
  expect((await edit(id, { value: 150 })).error?.message).toMatch(/missing 6004/)
  // Asking for both cards at once shows both refusals: the old card is unchanged, and the refused
  // one has left no row.
  const { data } = await owner.from('gift_cards').select('value, balance').or(`id.eq.${id},code.eq.UNPOSTED`)
  expect(data).toEqual([{ value: 100, balance: 30 }])
})

test('the figures cover live cards, what deleted ones have paid, and automation rules, for the store’s own staff only', async () => {
  const { id, token } = await openShop(backend, 'Counted')
  // A expired a week ago with 60 spent, B is inactive and runs out today, C has 40 spent and no
  // end. D and E are deleted, D unspent and E fully spent. The three sales use 60, 40 and 0, and
  // each applies the rule with a reward of 5.
  await backend.database.query(
    `with cards as (
       insert into gift_cards (store_id, code, value, balance, status, expiry_date, deleted_at) values
         ($1, 'A', 100, 40, 'active', app.store_day($1) - 7, null), ($1, 'B', 100, 100, 'inactive', app.store_day($1), null),
         ($1, 'C', 200, 160, 'active', null, null), ($1, 'D', 900, 900, 'active', null, now()),
         ($1, 'E', 100, 0, 'active', null, now())
     ), rule as (insert into gift_card_automation_rules (store_id, name, threshold, reward) values ($1, 'Thanks', 10, 5) returning id)
     insert into sales (store_id, total, payment_method, used_gift_cards, applied_automation_rules)
     select $1, 1, 'cash', jsonb_build_array(jsonb_build_object('amount_used', used)), jsonb_build_array(jsonb_build_object('id', id, 'reward', 5))
     from rule, unnest('{60,40,0}'::integer[]) used`,
    [id],
  )
  // Issued are A, B and C, but only C is active and not expired, with 160 left. Redeemed are 60 +
  // 40 + 100 = 200, since what E paid still counts. The total value is 400 for the live cards plus
  // E's 100, and 40 + 100 + 160 = 300 remain, so the rate is 200 / 500 = 40 %. The average skips
  // the sale that used 0: (60 + 40) / 2 = 50. Only B counts as expiring, as A already has.
  for (const [procedure, figures] of [
    [
      'gift_card_figures',
      { issued: 3, activeCards: 1, activeValue: 160, redeemedValue: 200, activeRules: 1 },
    ],
    [
      'gift_card_analytics',
      {
        totalIssued: 3,
        totalValue: 500,
        totalRemaining: 300,
        redemptionRate: 40,
        averageRedemptionAmount: 50,
        mostPopularDenomination: 100,
        expiringCount: 1,
      },
    ],
    ['gift_card_rule_performance', [{ name: 'Thanks', totalTriggers: 3, totalRewardValue: 15 }]],
  ] as const) {
    expect((await backend.client(token).rpc(procedure, { p_store_id: id })).data).toMatchObject(figures)
    expect((await owner.rpc(procedure, { p_store_id: id })).error?.message).toBe('not authorized for store')
  }
})
