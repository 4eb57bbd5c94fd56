/*
 * Reads and saves a store's settings in the table named after the provider. A store without a row
 * reads as an empty object, so callers can test single fields; saving creates the row or changes
 * just the columns it is given.
 */
import type { Database } from '../../../src/foundation/backend/database.ts'
import type { AdProvider, AdStore } from './ad-account.ts'

type Settings<Provider extends AdProvider> = Partial<
  Database['public']['Tables'][`${Provider}_ads_settings`]['Row']
>

export async function readAdSettings<Provider extends AdProvider>(
  { backend, storeId }: AdStore,
  provider: Provider,
): Promise<Settings<Provider>> {
  const [row] = await backend.database.query<{ settings: Settings<Provider> }>(
    `select to_jsonb(s) as settings from ${provider}_ads_settings s where store_id = $1`,
    [storeId],
  )
  return row?.settings ?? {}
}

/** The names of the columns come from our code, never from a request. */
export async function saveAdSettings<Provider extends AdProvider>(
  { backend, storeId }: AdStore,
  provider: Provider,
  changes: Settings<Provider>,
): Promise<void> {
  const table = `${provider}_ads_settings`
  // A key whose value is undefined still names its column, but JSON drops it, so the column is set
  // to null. Leave a key out to keep what is stored.
  const columns = Object.keys(changes)
  await backend.database.query(
    `insert into ${table} (store_id, ${columns.join()})
     select $1::uuid, ${columns.join()} from jsonb_populate_record(null::${table}, $2::text::jsonb)
     on conflict (store_id) do update set ${columns.map((column) => `${column} = excluded.${column}`).join()}`,
    [storeId, JSON.stringify(changes)],
  )
}
