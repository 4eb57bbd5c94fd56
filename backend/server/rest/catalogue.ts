/*
 * Reads the tables, foreign keys and functions of the database from PostgreSQL's system tables and
 * resolves the names in requests against them. `Catalogues.current` hands out one shared result
 * until the schema version moves or `doubt` drops it. `readCatalogue` builds that result from
 * three queries, and `linksOf` derives from the foreign keys how tables can be embedded in one
 * another. `relationOf`, `readable` and `linkTo` then look names up in it, and unknown or
 * ambiguous ones end in a `Failure`.
 */
import type { Caller, Database } from '../database/database.ts'
import { Failure } from './failure.ts'

export interface Column {
  name: string
  type: string
  /** The SQL of its default. */
  standard: string | null
  /** The client roles that may read it. */
  readers: string[]
}
export interface Relation {
  schema: string
  name: string
  columns: Map<string, Column>
  /**
   * Empty where there is no primary key, as for a view.
   */
  primary: string[]
  /** Unique indexes; one that covers only some rows says which. */
  unique: { columns: string[]; condition: string | null }[]
}
/** A relationship between two relations, possibly through a junction table. */
export interface Link {
  /**
   * The name of the foreign key; for a link through a junction table, that of the key leading to
   * the near side.
   */
  key: string
  to: string
  /**
   * Whether a row has at most one partner at the other end.
   */
  single: boolean
  /**
   * Columns of the relation that the link is filed under; they pair by position with `toColumns`.
   */
  columns: string[]
  toColumns: string[]
  /** Hints that disambiguate this relationship. */
  hints: string[]
  /**
   * The junction table: its `columns` pair with the link's `columns`, its `toColumns` with the
   * link's `toColumns`.
   */
  between: { name: string; columns: string[]; toColumns: string[] } | null
}
export interface Argument {
  /**
   * Empty for an unnamed parameter.
   */
  name: string
  type: string
  optional: boolean
}
export interface Procedure {
  name: string
  inputs: Argument[]
  many: boolean
  /** Declared volatile, so it may write. */
  writes: boolean
  /**
   * `row` covers composite types as well as functions with their own output columns.
   */
  kind: 'nothing' | 'value' | 'row'
  /** A whole row type rather than a list of its own answers: the row can be missing. */
  composite: boolean
  /**
   * Null if the row type belongs to no relation in `public`, as with a standalone composite type.
   */
  table: string | null
  columns: Column[]
}
export interface Catalogue {
  relations: Map<string, Relation>
  /** What client roles read in place of a table, by the table's name. */
  clientViews: Map<string, Relation>
  links: Map<string, Link[]>
  procedures: Map<string, Procedure[]>
}

/**
 * Types come without their length, so varchar(20) reads `character varying`. Generated columns get
 * no default, and unique indexes over expressions are left out because they can't be told as a
 * list of columns. Relations of the schema `seen` are read along with those of `public`.
 */
const RELATIONS = `
select coalesce(json_agg(json_build_object('schema', n.nspname, 'name', c.relname,
  'columns', (select coalesce(json_agg(json_build_object('name', a.attname, 'type', format_type(a.atttypid, -1),
      'standard', case when a.attgenerated = '' then pg_get_expr(d.adbin, d.adrelid) end,
      'readers', (select coalesce(json_agg(r), '[]') from unnest(array['anon', 'authenticated']) r
                  where has_column_privilege(r, c.oid, a.attnum, 'select'))) order by a.attnum), '[]')
    from pg_attribute a left join pg_attrdef d on d.adrelid = a.attrelid and d.adnum = a.attnum
    where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped),
  'unique', (select coalesce(json_agg(json_build_object('primary', i.indisprimary, 'condition', pg_get_expr(i.indpred, i.indrelid),
      'columns', (select json_agg(a.attname order by k.n) from unnest(i.indkey::int2[]) with ordinality k(num, n)
                  join pg_attribute a on a.attrelid = c.oid and a.attnum = k.num))), '[]')
    from pg_index i where i.indrelid = c.oid and i.indisunique and i.indexprs is null))), '[]')::text as found
from pg_class c join pg_namespace n on n.oid = c.relnamespace
where n.nspname in ('public', 'seen') and c.relkind in ('r', 'p', 'v', 'm', 'f')`

/**
 * The ordinality keeps both column lists in step: a key (a, b) that refers to (x, y) gives [a, b]
 * and [x, y]. `conparentid = 0` leaves out the copies of a key that partitions inherit. Views
 * can't have foreign keys, so `app.view_keys` supplies theirs, each from one column to an `id`.
 */
const KEYS = `
select coalesce(json_agg(k), '[]')::text as found from (
  select f.conname as key, c.relname as "from", t.relname as "to",
    (select json_agg(a.attname order by p.n) from unnest(f.conkey) with ordinality p(num, n)
     join pg_attribute a on a.attrelid = f.conrelid and a.attnum = p.num) as columns,
    (select json_agg(a.attname order by p.n) from unnest(f.confkey) with ordinality p(num, n)
     join pg_attribute a on a.attrelid = f.confrelid and a.attnum = p.num) as "toColumns"
  from pg_constraint f join pg_class c on c.oid = f.conrelid join pg_class t on t.oid = f.confrelid
  where f.contype = 'f' and f.conparentid = 0
    and c.relnamespace = 'public'::regnamespace and t.relnamespace = 'public'::regnamespace
  union all
  select view_name || '_' || column_name || '_fkey', view_name, refers_to, json_build_array(column_name), json_build_array('id')
  from app.view_keys
) k`

/**
 * PostgreSQL allows defaults only on the last inputs, so position tells which are optional: with
 * three inputs and one default, only n = 3 exceeds 3 - 1. Aggregates, window functions and trigger
 * functions are excluded.
 */
const PROCEDURES = `
select coalesce(json_agg(json_build_object('name', p.proname, 'many', p.proretset, 'writes', p.provolatile = 'v',
  'kind', case when p.prorettype = 'void'::regtype then 'nothing'
    when t.typtype = 'c' or o.columns is not null then 'row' else 'value' end,
  'composite', t.typtype = 'c', 'table', case when c.relnamespace = 'public'::regnamespace and c.relkind <> 'c' then c.relname end,
  'inputs', (select coalesce(json_agg(json_build_object('name', coalesce(p.proargnames[n], ''), 'type', format_type(ty, -1),
      'optional', n > p.pronargs - p.pronargdefaults) order by n), '[]')
    from unnest(p.proargtypes::oid[]) with ordinality a(ty, n)),
  'columns', coalesce(o.columns, (select json_agg(json_build_object('name', a.attname, 'type', format_type(a.atttypid, -1)) order by a.attnum)
    from pg_attribute a where a.attrelid = c.oid and a.attnum > 0 and not a.attisdropped), '[]'))), '[]')::text as found
from pg_proc p join pg_type t on t.oid = p.prorettype left join pg_class c on c.oid = t.typrelid
left join lateral (select json_agg(json_build_object('name', p.proargnames[n], 'type', format_type(ty, -1)) order by n) as columns
  from unnest(p.proallargtypes) with ordinality a(ty, n) where p.proargmodes[n] in ('o', 'b', 't')) o
  -- With one output column, PostgreSQL gives that column's type as the function's.
  on p.prorettype = 'record'::regtype or (t.typtype <> 'c' and p.proargmodes && '{o,t}')
where p.pronamespace = 'public'::regnamespace and p.prokind = 'f'
  and p.prorettype not in ('trigger'::regtype, 'event_trigger'::regtype)`

interface RelationRow {
  schema: string
  name: string
  columns: Column[]
  unique: { primary: boolean; columns: string[]; condition: string | null }[]
}
interface KeyRow {
  key: string
  from: string
  to: string
  columns: string[]
  toColumns: string[]
}

/**
 * Ignores order, so a unique index on (b, a) matches a key on (a, b).
 */
const haveSameNames = (a: string[], b: string[]) => a.length === b.length && a.every((one) => b.includes(one))

/**
 * Files every key in both directions. If orders.customer_id refers to customers, an order leads to
 * a single customer, and a customer leads back to many orders unless a unique index covers exactly
 * customer_id.
 */
function linksOf(keys: KeyRow[], relations: Map<string, Relation>): Map<string, Link[]> {
  const links = new Map([...relations.keys()].map((name): [string, Link[]] => [name, []]))
  const byTable = new Map<string, KeyRow[]>()
  for (const { key, from, to, columns, toColumns } of keys) {
    byTable.set(from, [...(byTable.get(from) ?? []), { key, from, to, columns, toColumns }])
    // An index with a condition leaves some rows unchecked, so it can't prove that there is one
    // row at most.
    const single = relations
      .get(from)
      ?.unique.some((index) => !index.condition && haveSameNames(index.columns, columns))
    // A column can serve as a hint only if it makes up the whole key.
    const hints = [key, ...(columns.length === 1 ? columns : [])]
    links.get(from)?.push({ key, to, single: true, columns, toColumns, hints, between: null })
    links.get(to)?.push({
      key,
      to: from,
      single: single ?? false,
      columns: toColumns,
      toColumns: columns,
      hints,
      between: null,
    })
  }
  for (const [name, tableKeys] of byTable) {
    const primary = relations.get(name)?.primary ?? []
    for (const near of tableKeys) {
      for (const far of tableKeys) {
        // A table is a junction if its primary key consists of exactly the columns of two of its
        // foreign keys. With members(user_id, team_id), the pair (user, team) links users to
        // teams, and the loops also reach the reverse pair, which links teams to users.
        if (near === far || !haveSameNames(primary, [...near.columns, ...far.columns])) continue
        links.get(near.to)?.push({
          key: near.key,
          to: far.to,
          single: false,
          columns: near.toColumns,
          toColumns: far.toColumns,
          hints: [name, near.key, far.key],
          between: { name, columns: near.columns, toColumns: far.columns },
        })
      }
    }
  }
  return links
}

async function readCatalogue(database: Database): Promise<Catalogue> {
  const readJson = async (sql: string): Promise<unknown> =>
    JSON.parse((await database.query<{ found: string }>(sql))[0]?.found ?? '[]')
  // The JSON is cast and not checked, so a change to one of the queries must be matched in the
  // types here.
  const foundRelations = (await readJson(RELATIONS)) as RelationRow[]
  const keys = (await readJson(KEYS)) as KeyRow[]
  const procedures = (await readJson(PROCEDURES)) as Procedure[]
  const relations = new Map<string, Relation>()
  const clientViews = new Map<string, Relation>()
  for (const { schema, name, columns, unique } of foundRelations) {
    const relation: Relation = {
      schema,
      name,
      columns: new Map(columns.map((column) => [column.name, column])),
      primary: unique.find((index) => index.primary)?.columns ?? [],
      unique,
    }
    // A view in `seen` bears the name of the table that it stands in for; in one map the two would
    // overwrite each other.
    if (schema === 'seen') clientViews.set(name, relation)
    else relations.set(name, relation)
  }
  const byName = new Map<string, Procedure[]>()
  for (const procedure of procedures) {
    // Overloads share a name, so each name keeps a list.
    byName.set(procedure.name, [...(byName.get(procedure.name) ?? []), procedure])
  }
  return { relations, clientViews, links: linksOf(keys, relations), procedures: byName }
}

/** The minimum interval between catalogue reloads caused by an unknown name. */
const AGAIN_AFTER = 60_000

/** The database's tables, relations and procedures, read once until its schema changes. */
export class Catalogues {
  /**
   * Holds the promise and not its result, so requests that come in during a read share it.
   */
  private reading: Promise<Catalogue> | null = null
  private version = -1
  private readAt = 0

  constructor(private readonly database: Database) {}

  current(): Promise<Catalogue> {
    if (!this.reading || this.version !== this.database.schemaVersion) {
      // Noted before the read starts: if the schema changes meanwhile, the versions differ and the
      // next call reads again.
      this.version = this.database.schemaVersion
      this.readAt = Date.now()
      this.reading = readCatalogue(this.database)
      // A failed read is not kept, so a later call tries again; those who wait for this promise
      // still get the error.
      this.reading.catch(() => {
        this.reading = null
      })
    }
    return this.reading
  }

  /** Invalidates the cache: another process may have changed the schema. */
  doubt(): void {
    // Unknown names can't force a read on every request: 30 seconds after the last one this does
    // nothing, after 61 seconds the next `current` reads anew.
    if (Date.now() - this.readAt > AGAIN_AFTER) this.reading = null
  }
}

export function relationOf(catalogue: Catalogue, name: string): Relation {
  const relation = catalogue.relations.get(name)
  if (!relation) {
    throw new Failure(404, 'PGRST205', `Could not find the table 'public.${name}' in the schema cache`)
  }
  return relation
}

/** The relation that a role reads for a table name. */
export function readable(catalogue: Catalogue, relation: Relation, role: Caller['role']): Relation {
  // The service role reads the table itself; other roles get the view of the same name if there is
  // one.
  return (role !== 'service_role' && catalogue.clientViews.get(relation.name)) || relation
}

/** Resolves an embedded name (a table, a foreign key or its column) to exactly one relationship. */
export function linkTo(catalogue: Catalogue, from: string, name: string, hint: string | null): Link {
  // A column's name fits only links to a single row, so `customer_id` leads from an order to its
  // customer. A hint narrows the choice further but doesn't replace the name.
  const links = (catalogue.links.get(from) ?? []).filter(
    (link) =>
      (link.to === name ||
        link.key === name ||
        (link.single && link.columns.length === 1 && link.columns[0] === name)) &&
      (hint === null || link.hints.includes(hint) || link.to === hint),
  )
  // Links through a junction count only if no direct one fits, so they never make a direct one
  // ambiguous.
  const direct = links.filter((link) => !link.between)
  const candidates = direct.length ? direct : links
  const [first, second] = candidates
  if (!first) {
    throw new Failure(
      400,
      'PGRST200',
      `Could not find a relationship between '${from}' and '${name}' in the schema cache`,
      `Searched for a foreign key relationship between '${from}' and '${name}'${hint ? ` using the hint '${hint}'` : ''} in the schema 'public', but no matches were found.`,
    )
  }
  // A key from a table to itself leads both ways: by the table's name to the rows below, by the column's to the one above.
  if (candidates.length === 2 && first.to === from && first.key === second?.key) {
    // `linksOf` files a key's own direction before the reverse, so `first` goes up and `second`
    // goes down. The key's name fits both and gives the row above.
    return name === from ? second : first
  }
  if (second) {
    throw new Failure(
      300,
      'PGRST201',
      `Could not embed because more than one relationship was found for '${from}' and '${name}'`,
      candidates.map((link) => `${link.key}: ${from} with ${link.to}`).join('; '),
      `Try changing '${name}' to one of the following: ${candidates.map((link) => `'${name}!${link.key}'`).join(', ')}.`,
    )
  }
  return first
}
