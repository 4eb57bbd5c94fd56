import { connect } from '../backend/server/database/connections.ts'

/**
 * Of what grows with a store's sales, each copy has a tenth: the rows whose document, in this column, falls to it. They
 * lie among those of other stores, as they would when all sell at the same time.
 */
const DOCUMENTS: Record<string, string> = {
  'public.sales': 'id',
  'public.sale_items': 'sale_id',
  'public.journal_entries': 'id',
  'public.journal_entry_lines': 'journal_entry_id',
  'public.online_orders': 'id',
  'public.online_order_items': 'order_id',
  'public.printed_receipts_log': 'sale_id',
  'public.specification_fields': 'template_id',
  'public.specification_field_values': 'specification_id',
  'public.ledger_days': 'account_id',
}

interface Table {
  name: string
  columns: string
  /** The columns' values for a copy: `t` is a row of the store's own, `copies` has the number and id of the other. */
  values: string
  own: string
  indexes: { name: string; definition: string }[]
}

/**
 * Every table with a store's rows, the largest first. Ids are made anew from the old ones, so that the copied rows refer
 * to each other, and texts that are unique on the whole platform get the copy's number.
 */
const TABLES = `
with tables as (
  select c.oid, format('%I.%I', n.nspname, c.relname) as name,
    case c.oid when 'stores'::regclass then 'id' when 'app.listing_words'::regclass then 'product_id' else 'store_id' end as tenant
  from pg_class c join pg_namespace n on n.oid = c.relnamespace
  where c.relkind = 'r' and n.nspname in ('public', 'app') and c.oid not in ('app.files'::regclass, 'app.jobs'::regclass)
), stored as (
  select t.*, a.attnum, a.attname, case
      when a.attname = t.tenant and t.tenant <> 'product_id' then 'copies.id'
      when a.atttypid = 'uuid'::regtype and not exists (
        select from pg_constraint f where f.contype = 'f' and f.conrelid = t.oid and a.attnum = any (f.conkey)
          and not exists (select from pg_attribute s where s.attrelid = f.confrelid and s.attname = 'store_id')
          and f.confrelid <> 'stores'::regclass)
        then format('md5(t.%I::text || n)::uuid', a.attname)
      when a.atttypid = 'text'::regtype and exists (
        select from pg_index i where i.indrelid = t.oid and i.indisunique and i.indpred is null and a.attnum = any (i.indkey)
          and not exists (select from pg_attribute u
            where u.attrelid = t.oid and u.attnum = any (i.indkey) and u.atttypid = 'uuid'::regtype))
        then format('t.%I || ''-'' || n', a.attname)
      else format('t.%I', a.attname) end as value
  from tables t join pg_attribute a on a.attrelid = t.oid and a.attnum > 0 and not a.attisdropped
    and a.attgenerated = '' and a.attidentity = ''
)
select name, string_agg(quote_ident(attname), ', ' order by attnum) as columns, string_agg(value, ', ' order by attnum) as values,
  case tenant when 'product_id' then 't.product_id in (select id from products where store_id = $1)'
    else format('t.%I = $1', tenant) end as own, (
    select coalesce(json_agg(json_build_object('name', i.indexrelid::regclass::text, 'definition', pg_get_indexdef(i.indexrelid))), '[]')
    from pg_index i where i.indrelid = stored.oid and not i.indisunique) as indexes
from stored group by oid, name, tenant having bool_or(attname = tenant) order by pg_relation_size(oid) desc`

/** Adds copies of a store with all its rows, on a PostgreSQL server that nobody else uses. */
export async function fillPlatform(url: string, storeCode: string, stores: number): Promise<void> {
  const client = connect(url, { max: 4 })
  try {
    const [model] = await client`select id from stores where store_code = ${storeCode}`
    const tables = await client.unsafe<Table[]>(TABLES)
    await client.unsafe(
      `create table copies as select n, gen_random_uuid() as id from generate_series(1, ${stores}) n; analyze copies`,
    )
    const tableQueue = tables.values()
    async function copyNext(): Promise<void> {
      for (const { name, columns, values, own, indexes } of tableQueue) {
        const document = DOCUMENTS[name]
        const share = document ? `and get_byte(uuid_send(t.${document}), 5) % 10 = n % 10` : 'order by n'
        await client.begin(async (inside) => {
          // Checking each reference takes longer than storing the row, and so does keeping each index.
          await inside.unsafe(
            `set local session_replication_role = replica; set local maintenance_work_mem = '256MB'; set local work_mem = '256MB'`,
          )
          for (const index of indexes) await inside.unsafe(`drop index ${index.name}`)
          await inside.unsafe(
            `insert into ${name} (${columns}) select ${values} from ${name} t, copies where ${own} ${share}`,
            [model?.id],
          )
          for (const index of indexes) await inside.unsafe(index.definition)
        })
      }
    }
    await Promise.all([copyNext(), copyNext(), copyNext(), copyNext()])
    await client.unsafe('drop table copies')
    await client.unsafe('select app.count_listings()')
    // A start at another address corrects it in all rows.
    await client.unsafe('delete from app.last_address')
    await client.unsafe('vacuum analyze')
  } finally {
    await client.end()
  }
}
