/*
 * Loads a dump of an older version into an empty database, upgrades it with `ensureSchema` and
 * checks that nothing was lost and that the old data works with the newer schema. The setup
 * remembers the rows of each table before the upgrade, and the first test compares them with what
 * is there afterwards. All tests for a sample share one upgraded database, and the later ones
 * change it by a sale and by ending access, so the comparison of rows has to come first.
 */
import { readFileSync } from 'node:fs'
import { afterAll, beforeAll, describe, expect, test } from 'vitest'
import { DEMO_PEOPLE, KNOWN_GOODS } from '../../demo/known.ts'
import { openTestBackend, type TestBackend } from '../../testing/backend.ts'
import { openTestDatabase } from '../../testing/database.ts'
import { DEFAULT_DEMO_PASSWORD } from '../settings.ts'
import { ensureSchema } from './schema.ts'

/** Stores get the accounts that automatic entries have come to need, and standard categories that are new. */
const GROWING = ['chart_of_accounts', 'expense_categories', 'expense_category_templates'].map(
  (name) => `public.${name}`,
)

// `withDroppedColumns` names the tables that lose columns in the upgrade and whose old values must
// therefore be found in a schema of their own.
describe.each([
  { sample: 'till-only', withDroppedColumns: [] },
  { sample: 'before-storefront', withDroppedColumns: ['b2b_catalog_items'] },
])('a database of the version $sample', ({ sample, withDroppedColumns }) => {
  let backend: TestBackend
  // The schema that holds the values set aside, or null if the upgrade had nothing to set aside.
  let kept: string | null
  const older = new Map<string, object[]>()

  /** Without the nulls, which may have become a column's default, and the mark of accounts that are needed by now. */
  async function rowsOf(table: string): Promise<object[]> {
    // A row `{id: 1, note: null}` is remembered as `{id: 1}`, so it still matches when `note` has
    // a value after the upgrade.
    const rows = await backend.database.query<{ row: object }>(
      `select jsonb_strip_nulls(to_jsonb(t)) - 'is_system_account' as row from ${table} t`,
    )
    return rows.map(({ row }) => row)
  }

  beforeAll(async () => {
    backend = await openTestBackend(await openTestDatabase('none'))
    const { database } = backend
    // The path is relative to the working directory, so the tests have to be started from the
    // directory that contains `backend`.
    await database.script(readFileSync(`backend/testing/older-databases/${sample}.sql`, 'utf8'))
    // Nobody had to confirm an address then. One opened a store with somebody else's, and let an accomplice in.
    await database.script(`
      update auth.accounts set confirmed_at = null;
      insert into stores (id, store_name, store_code, owner_id)
      select gen_random_uuid(), 'Front', 'FRONT1', a.id from auth.accounts a join users u on u.id = a.id
      where u.email <> '${DEMO_PEOPLE.owner.email}';
      insert into user_stores (id, user_id, store_id, role, permissions, is_primary, is_active, created_at)
      select gen_random_uuid(), u.id, s.id, 'admin', '[]', false, true, now() from stores s, users u
      where s.store_code in ('KETTLE', 'FRONT1') and u.email = '${DEMO_PEOPLE.cashier.email}';
      -- By an operator in a store of their own.
      update audit_log set actor_type = 'super_admin'`)
    // `%I` quotes names where needed, as `rowsOf` puts them into its SQL as they are.
    // `app.installation` is left out because it holds the hash of the schema, which an upgrade
    // changes.
    const tables = await database.query<{ name: string }>(
      `select format('%I.%I', schemaname, tablename) as name from pg_tables
       where schemaname in ('public', 'app', 'auth') and tablename <> 'installation'`,
    )
    // This has to happen before `ensureSchema`: afterwards there would be nothing older to compare
    // with.
    for (const { name } of tables) older.set(name, await rowsOf(name))
    kept = (await ensureSchema(database)).keptSchema
  }, 120_000)
  afterAll(() => backend.close())

  test('keeps every row, and sets aside the values of dropped columns', async () => {
    // If `kept` is null, the comparison in SQL matches no table, which gives the empty list
    // expected for a sample without dropped columns.
    const setAside = await backend.database.query<{ name: string }>(
      'select tablename as name from pg_tables where schemaname = $1 order by 1',
      [kept],
    )
    expect(setAside.map(({ name }) => name)).toEqual(withDroppedColumns)

    for (const [table, rows] of older) {
      const aside = setAside.find(({ name }) => table === `public.${name}`)
      // The matchers below accept additional rows, and one row may satisfy two equal expectations.
      // The exact count rules out both, except in tables that may grow.
      if (!GROWING.includes(table)) expect(await rowsOf(table), table).toHaveLength(rows.length)
      // A table that lost columns is compared with its copy set aside, as the present one no
      // longer has all the old values. The order of rows and any newer columns don't matter.
      expect(await rowsOf(aside ? `${kept}.${aside.name}` : table), table).toEqual(
        expect.arrayContaining(rows.map((row) => expect.objectContaining(row))),
      )
    }
  })

  test('says in newer columns and tables what its rows already meant', async () => {
    // `bool_and` gives null when there are no rows, so each `true` also proves that the sample has
    // such rows. For sales, the total plus the gift card less tax must equal the earned share of
    // the lines: with a total of 86, a gift card of 30, tax of 16, lines of 100 and a share of 1,
    // 86 + 30 - 16 - 100 = 0. The count of 1 rules out both a missing category and a second one.
    expect(
      await backend.database.query(`select
        (select bool_and(stock_taken) from online_orders where payment_status = 'paid') as stock_is_out,
        (select bool_and(budget_posted = budget) from campaigns where budget_type = 'prepaid') as budget_is_posted,
        (select bool_and(source_item_id is not null) from return_items) as returns_name_their_line,
        (select bool_and(abs(total + coalesce(gift_card_amount, 0) - coalesce(tax_amount, 0) - earned_share * (
          select sum(subtotal) from sale_items where sale_id = s.id)) < 0.001) from sales s) as sales_earned_as_much,
        (select bool_and(outcome = 'sale') from pending_c2b_payments where sale_id is not null) as payments_are_used,
        (select bool_and(is_system_account and is_active) from chart_of_accounts
          where account_code in ('3001', '5002')) as accounts_are_kept,
        (select count(*)::int from expense_categories where name = 'Goods for Resale') as categories_for_goods,
        (select sum(debit) from ledger_days) = (select sum(debit_amount) from journal_entry_lines) as days_add_up,
        (select array_agg(variant_id order by variant_id) from app.listings)
          = (select array_agg(variant_id order by variant_id) from marketplace_products_view) as shoppers_find_them`),
    ).toEqual([
      {
        stock_is_out: true,
        budget_is_posted: true,
        returns_name_their_line: true,
        sales_earned_as_much: true,
        payments_are_used: true,
        accounts_are_kept: true,
        categories_for_goods: 1,
        days_add_up: true,
        shoppers_find_them: true,
      },
    ])
  })

  test('lets its owner sign in with the old password and sell from the old stock', async () => {
    const client = backend.client()
    const { error } = await client.auth.signInWithPassword({
      email: DEMO_PEOPLE.owner.email,
      password: DEFAULT_DEMO_PASSWORD,
    })
    // The account came with the dump, so this shows that its stored password still works after the
    // upgrade.
    expect(error).toBeNull()
    const { sku, price } = KNOWN_GOODS.mug
    const { data: mug } = await client
      .from('product_variants')
      .select('id, store_id')
      .eq('sku', sku)
      .single()
      .throwOnError()
    // Reads the stock anew at each call, so that the same query serves before and after the sale.
    const stock = async () =>
      (
        await client
          .from('inventory_tracking')
          .select('stock')
          .eq('variant_id', mug.id)
          .single()
          .throwOnError()
      ).data.stock
    const before = await stock()

    await client
      .rpc('create_pos_sale', {
        p_store_id: mug.store_id,
        p_payload: {
          checkout_key: crypto.randomUUID(),
          items: [{ variant_id: mug.id, quantity: 1, price }],
          total: price,
          payment_method: 'cash',
          payment_provider: 'cash',
        },
      })
      .throwOnError()
    // Exactly one mug was sold, so the sale has to find the old stock and reduce it once.
    expect(await stock()).toBe(Number(before) - 1)
  })

  test('leaves a shop its staff when its owner confirms the address, and an empty front none', async () => {
    // The function runs once for each account. The cashier was made an admin of `FRONT1` in the
    // setup, a store that got nothing but its owner and this member; that access must end, while
    // the one to `KETTLE` stays.
    await backend.database.query('select auth.end_given_access(id) from auth.accounts')
    expect(
      await backend.database.query(
        `select s.store_code, m.is_active from user_stores m join stores s on s.id = m.store_id join users u on u.id = m.user_id
         where u.email = $1 order by 1`,
        [DEMO_PEOPLE.cashier.email],
      ),
    ).toEqual([
      { store_code: 'FRONT1', is_active: false },
      { store_code: 'KETTLE', is_active: true },
    ])
  })
})
