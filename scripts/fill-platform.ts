import { connect } from '../backend/server/database/connections.ts'

/** Of what grows with a store's sales, each copy has a tenth: the rows whose document, in this column, falls to it. */
const DOCUMENTS: Record<string, string> = {
  'public.sales': 'id',
  'public.sale_items': 'sale_id',
  'public.journal_entries': 'id',
  'public.journal_entry_lines': 'journal_entry_id',
  'public.online_orders': 'id',
  'public.online_order_items': 'order_id',
  'public.specification_field_values': 'specification_id',
  'public.ledger_days': 'account_id',
}

interface Copy {
  name: string
  insert: string
  indexes: { name: string; definition: string }[]
}

/**
 * The statements that copy a store's rows for each row of `copies`, by the catalogue alone: ids are made anew from the old
 * ones, so that they still refer to each other, and texts that are unique on the whole platform get the copy's number.
 */
const COPIES = `
with own as (
  select c.oid, format('%I.%I', n.nspname, c.relname) as name,
    case when c.oid = 'stores'::regclass then 'id' when c.oid = 'app.listing_words'::regclass then 'product_id' else 'store_id' end as tenant
  from pg_class c join pg_namespace n on n.oid = c.relnamespace
  where c.relkind = 'r' and n.nspname in ('public', 'app') and n.nspname || '.' || c.relname not in ('app.files', 'app.jobs')
    and (c.oid in ('stores'::regclass, 'app.listing_words'::regclass)
      or exists (select from pg_attribute a where a.attrelid = c.oid and a.attname = 'store_id' and not a.attisdropped))
), cols as (
  select own.*, a.attnum, quote_ident(a.attname) as attname, case
    when a.attname = own.tenant and own.oid <> 'app.listing_words'::regclass then 'copies.id'
    when a.atttypid = 'uuid'::regtype and not exists (
      select from pg_constraint f where f.contype = 'f' and f.conrelid = own.oid and a.attnum = any (f.conkey)
        and f.confrelid not in (select oid from own)) then format('md5(t.%I::text || n)::uuid', a.attname)
    when a.atttypid = 'text'::regtype and exists (
      select from pg_index i where i.indrelid = own.oid and i.indisunique and i.indpred is null and a.attnum = any (i.indkey)
        and not exists (select from pg_attribute u where u.attrelid = own.oid and u.attnum = any (i.indkey)
          and u.atttypid = 'uuid'::regtype)) then format('t.%I || ''-'' || n', a.attname)
    else format('t.%I', a.attname) end as value
  from own join pg_attribute a on a.attrelid = own.oid and a.attnum > 0 and not a.attisdropped
    and a.attgenerated = '' and a.attidentity = ''
)
select name, format('insert into %s (%s) select %s from %s t, copies where t.%s = ', name, string_agg(attname, ', ' order by attnum),
    string_agg(value, ', ' order by attnum), name, tenant) as insert,
  (select coalesce(json_agg(json_build_object('name', i.indexrelid::regclass::text, 'definition', pg_get_indexdef(i.indexrelid))), '[]')
    from pg_index i where i.indrelid = cols.oid and not i.indisunique) as indexes
from cols group by oid, name, tenant order by pg_relation_size(oid) desc`

/** Adds copies of a store with all its rows to a PostgreSQL server on which nobody else works. */
export async function fillPlatform(url: string, storeCode: string, stores: number): Promise<void> {
  const client = connect(url, { max: 4 })
  try {
    const [model] = await client.unsafe(`select id from stores where store_code = $1`, [storeCode])
    const copies = (await client.unsafe(COPIES)) as unknown as Copy[]
    await client.unsafe(`create unlogged table copies as select n, gen_random_uuid() as id from generate_series(1, ${stores}) n`)
    await client.unsafe('analyze copies')
    const waiting = copies.values()
    const work = async () => {
      for (const { name, insert, indexes } of waiting)
        await client.begin(async (inside) => {
          // Checking each reference takes longer than storing the row, and so does keeping each index.
          await inside.unsafe(`set local session_replication_role = replica; set local jit = off; set local maintenance_work_mem = '256MB'`)
          for (const index of indexes) await inside.unsafe(`drop index ${index.name}`)
          const document = DOCUMENTS[name]
          const of = name === 'app.listing_words' ? `any (array(select id from products where store_id = '${model?.id}'))` : `'${model?.id}'`
          const began = performance.now()
          const done = await inside.unsafe(
            insert + of + (document ? ` and get_byte(uuid_send(t.${document}), 5) % 10 = n % 10` : ''),
          )
          for (const index of indexes) await inside.unsafe(index.definition)
          if (performance.now() - began > 2000) console.log(name, done.count, Math.round(performance.now() - began))
        })
    }
    await Promise.all([work(), work(), work(), work()])
    await client.unsafe('drop table copies')
    await client.unsafe('vacuum analyze')
  } finally {
    await client.end()
  }
}
