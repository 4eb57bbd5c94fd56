import { expect, test } from 'vitest'
import { openTestBackend } from '../../testing/backend.ts'
import { openTestDatabase } from '../../testing/database.ts'
import { moveRows } from './move.ts'

const ROWS = `
insert into users (id, name, email) values ('00000000-0000-4000-8000-000000000001', 'Ada', 'ada@shop.test');
insert into stores (store_name, store_code, owner_id) values ('Ada''s "Café"', 'ADAADA', '00000000-0000-4000-8000-000000000001');
insert into categories (store_id, name) select id, 'Shelf ' || n from stores, generate_series(1, 9000) n where store_code = 'ADAADA';
insert into products (store_id, category_id, name, tags, description_blocks, created_at)
  select store_id, id, 'Cup', '{a b,"c,d"}', '{"b": 1, "a": [null, "ü"]}', '2026-02-03 04:05:06.789012+03' from categories where name = 'Shelf 7';`

test('all rows arrive on another database as they were', async () => {
  const from = await openTestBackend()
  const to = await openTestDatabase()
  await from.database.script(ROWS)
  expect(await moveRows(from.database, to.database)).toBeGreaterThan(9000)

  const tables = await from.database.query<{ name: string }>(
    `select format('%I.%I', schemaname, tablename) as name from pg_tables
     where schemaname in ('public', 'app', 'auth') and tablename <> 'installation'`,
  )
  for (const { name } of tables) {
    const content = `select count(*) as rows, md5(string_agg(t::text, ' ' order by t::text collate "C")) as text from ${name} t`
    expect([name, await to.database.query(content)]).toEqual([name, await from.database.query(content)])
  }
  await from.close()
  await to.close()
})
