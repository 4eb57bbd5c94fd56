/*
 * Tells realtime channels about changed rows, showing each listener no more than its caller may
 * read. deliver first drops the changes that no subscription of a channel can want, then groups
 * the channels by person, reads the rows with that person's rights and tests the full filters on
 * what came back. A change whose row can't be read is left out without an error. Messages carry
 * the row as it is at the time of reading, not as it was when the change happened.
 */
import { asCaller, type Caller, type Database, type Queries } from '../database/database.ts'
import { type ChangeSubscription, type Channel, expired, send } from './channel.ts'

export interface Change {
  table: string
  type: 'INSERT' | 'UPDATE' | 'DELETE'
  id: string
  /**
   * A deletion without a store reaches just those callers who may see all stores.
   */
  store: string | null
  at: string
}

type Row = Record<string, unknown>

/** What can be told without the row: most listeners need no reading at all. */
function mayConcern(subscription: ChangeSubscription, change: Change): boolean {
  if (subscription.event !== '*' && subscription.event.toUpperCase() !== change.type) return false
  if (subscription.table !== null && subscription.table !== change.table) return false
  const ids = { id: change.id, store_id: change.store }
  const { column, test } = subscription.filter ?? {}
  // A filter on a column other than these two can't be judged yet, so the change passes here and
  // deliver tests it on the row.
  return !test || !(column === 'id' || column === 'store_id') || test(ids)
}

async function readRows(
  inside: Queries,
  caller: Caller,
  table: string,
  ids: string[],
): Promise<Map<string, Row>> {
  // Lists the columns that the caller's role may select, because naming one without that right
  // would make the whole query fail. The table name goes through %I, which quotes it as an
  // identifier.
  const [readable] = await inside.query<{ source: string; columns: string | null }>(
    `select format('public.%I', $1::text) as source, string_agg(quote_ident(attname), ', ' order by attnum) as columns
     from pg_attribute where attrelid = format('public.%I', $1::text)::regclass and attnum > 0 and not attisdropped
       and has_column_privilege($2::text, attrelid, attnum, 'select')`,
    [table, caller.role],
  )
  // string_agg over no rows gives null: the role may read no column of this table.
  if (!readable?.columns) return new Map()
  const rows = await inside.query<{ row: Row }>(
    `select row_to_json(r) as row from (select ${readable.columns} from ${readable.source} where id = any($1::uuid[])) r`,
    [ids],
  )
  return new Map(rows.map(({ row }) => [String(row.id), row]))
}

/** The changed rows that this caller may see. Of a deleted one only its ids are left, for the store's people. */
async function visibleTo(database: Database, caller: Caller, changes: Change[]): Promise<Map<Change, Row>> {
  // Keyed by the change object itself, so callers must look it up with the same object they passed
  // in.
  const visible = new Map<Change, Row>()
  await asCaller(database, caller, null, async (inside) => {
    const remainingChanges = changes.filter((change) => change.type !== 'DELETE')
    // One query for each table. Three updates of one row need a single id and all three get the
    // same row.
    for (const table of new Set(remainingChanges.map((change) => change.table))) {
      const tableChanges = remainingChanges.filter((change) => change.table === table)
      const rows = await readRows(inside, caller, table, [
        ...new Set(tableChanges.map((change) => change.id)),
      ])
      for (const change of tableChanges) {
        // Missing when the caller may not see the row or it has been deleted since.
        const row = rows.get(change.id)
        if (row) visible.set(change, row)
      }
    }
    const deletions = changes.filter((change) => change.type === 'DELETE')
    if (!deletions.length) return
    const [access] = await inside.query<{ stores: string[]; all: boolean }>(
      `select app.stores() as stores, app.is_service() or app.is_operator('merchant_admin') as all`,
    )
    for (const change of deletions) {
      if (access?.all || (change.store && access?.stores.includes(change.store)))
        visible.set(change, { id: change.id, store_id: change.store })
    }
  })
  return visible
}

/** Hands changes to the channels that asked for them, reading the rows once for each person. */
export async function deliver(database: Database, changes: Change[], channels: Channel[]): Promise<void> {
  // Two tabs of one session share a reading; another session of the same user gets its own.
  const people = new Map<string, { caller: Caller; channels: Channel[]; changes: Set<Change> }>()
  for (const channel of channels) {
    if (!channel.changes.length || expired(channel.caller)) continue
    const concerning = changes.filter((change) =>
      channel.changes.some((subscription) => mayConcern(subscription, change)),
    )
    if (!concerning.length) continue
    const { role, userId, sessionId } = channel.caller
    const key = [role, userId, sessionId].join()
    const person = people.get(key) ?? { caller: channel.caller, channels: [], changes: new Set() }
    people.set(key, person)
    person.channels.push(channel)
    // A set, since several channels of one person often want the same change.
    for (const change of concerning) person.changes.add(change)
  }

  for (const person of people.values()) {
    const visible = await visibleTo(database, person.caller, [...person.changes])
    // Goes through the original list because person.changes is ordered by channel, and listeners
    // should get changes in the order they came.
    for (const change of changes) {
      const row = visible.get(change)
      if (!row) continue
      for (const channel of person.channels) {
        // Each channel is tested again, as the row may have been read for another channel of the
        // same person. On a deletion the row holds nothing but id and store_id for the filter to
        // look at.
        const ids = channel.changes
          .filter(
            (subscription) => mayConcern(subscription, change) && (subscription.filter?.test(row) ?? true),
          )
          .map((subscription) => subscription.id)
        // A change that matches two subscriptions of a channel is sent once, with both ids.
        if (ids.length) send(channel, 'postgres_changes', { ids, data: dataOf(change, row) })
      }
    }
  }
}

/**
 * An insert has no old record, an update gives just the id as its old one, and a deletion has its
 * ids there and null as the new record.
 */
const dataOf = (change: Change, row: Row) => ({
  schema: 'public',
  table: change.table,
  type: change.type,
  commit_timestamp: change.at,
  // The values are JSON already; naming the columns' types would make the client convert them once more.
  columns: [],
  record: change.type === 'DELETE' ? null : row,
  old_record: change.type === 'INSERT' ? null : change.type === 'DELETE' ? row : { id: change.id },
  errors: null,
})
