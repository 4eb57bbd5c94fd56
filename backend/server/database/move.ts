import type { Database, Queries } from './database.ts'

const PAGES_AT_ONCE = 100

interface Table {
  name: string
  /** Every column that takes values. */
  columns: string
  pages: number
}

const OURS = `n.nspname = any ((select schemas from app.installation)::text[]) and c.oid <> 'app.installation'::regclass`

const tablesIn = (database: Queries) =>
  database.query<Table>(
    `select format('%I.%I', n.nspname, c.relname) as name, pg_relation_size(c.oid) / 8192 as pages,
       (select string_agg(quote_ident(attname), ', ' order by attnum) from pg_attribute
        where attrelid = c.oid and attnum > 0 and not attisdropped and attgenerated = '') as columns
     from pg_class c join pg_namespace n on n.oid = c.relnamespace where c.relkind = 'r' and ${OURS} order by 1`,
  )

/** Copies every row into another database that holds the same schema and nothing that is needed. */
export async function moveRows(from: Database, to: Database): Promise<number> {
  const tables = await tablesIn(from)
  let movedRows = 0
  await to.transaction(async (inside) => {
    // The rows were checked when they were written, and arrive in any order.
    await inside.query('set local session_replication_role = replica')
    // Reading the rows may take longer than a request may leave a transaction idle.
    await inside.query('set local idle_in_transaction_session_timeout = 0')
    await inside.query(`truncate ${tables.map((table) => table.name).join(', ')}`)
    for (const { name, columns, pages } of tables) {
      for (let page = 0; page < pages; page += PAGES_AT_ONCE) {
        const [part] = await from.query<{ rows: string | null; count: number }>(
          `select json_agg(t)::text as rows, count(*) as count from ${name} t where ctid >= $1::tid and ctid < $2::tid`,
          [`(${page},0)`, `(${page + PAGES_AT_ONCE},0)`],
        )
        if (!part?.rows) continue
        await inside.query(
          `insert into ${name} (${columns}) overriding system value
           select ${columns} from json_populate_recordset(null::${name}, $1::text::json)`,
          [part.rows],
        )
        movedRows += part.count
      }
    }
    const sequences = await from.query<{ name: string }>(
      `select format('%I.%I', n.nspname, c.relname) as name from pg_class c join pg_namespace n on n.oid = c.relnamespace
       where c.relkind = 'S' and ${OURS}`,
    )
    for (const { name } of sequences) {
      const [state] = await from.query<{ last_value: number; is_called: boolean }>(`select * from ${name}`)
      await inside.query('select setval($1::text::regclass, $2, $3)', [
        name,
        state?.last_value,
        state?.is_called,
      ])
    }
  })
  return movedRows
}
