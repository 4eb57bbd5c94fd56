/*
 * Reads and writes a store's row of integration settings, and keeps its credentials apart from
 * that row as named secrets. A caller first stores a credential, then saves the returned reference
 * in the matching vault column. Forgetting a credential deletes the secret only; the reference in
 * the row is the caller's to clear.
 */
import type { Database } from '../../../src/foundation/backend/database.ts'
import type { Backend } from '../backend.ts'
import type { Queries } from '../database/database.ts'
import { readSecret, storeSecret } from '../vault.ts'

type Settings = Database['public']['Tables']['integration_settings']['Row']

/** The row as clients see it; undefined for a store that has none yet. */
export async function readConnectorSettings(inside: Queries, storeId: string): Promise<Settings | undefined> {
  const [row] = await inside.query<{ settings: Settings }>(
    'select to_jsonb(s) as settings from integration_settings s where store_id = $1',
    [storeId],
  )
  return row?.settings
}

/** Writes the given columns, whose names come from our code and never from a request. */
export async function saveConnectorSettings(
  inside: Queries,
  storeId: string,
  changes: Partial<Settings> & { [column: `${string}_vault_id`]: string | null },
): Promise<void> {
  // An undefined value leaves its column as it is, while null is written: { a: null, b: undefined
  // } names only "a".
  const columns = Object.entries(changes).flatMap(([column, value]) =>
    value === undefined ? [] : `"${column}"`,
  )
  // jsonb_populate_record gives each value its column's type. A store without a row gets one;
  // otherwise only the named columns and updated_at change. With no changes at all, the row is
  // still created or its time renewed.
  await inside.query(
    `insert into integration_settings (${['store_id', ...columns].join()})
     select ${['$1::uuid', ...columns].join()} from jsonb_populate_record(null::integration_settings, $2::text::jsonb)
     on conflict (store_id) do update
     set ${['updated_at = now()', ...columns.map((column) => `${column} = excluded.${column}`)].join()}`,
    [storeId, JSON.stringify(changes)],
  )
}

/**
 * The store's id is part of the name, so stores never share a secret: "shippo_token" of store 7 is
 * "shippo_token_7".
 */
const secretName = (name: string, storeId: string) => `${name}_${storeId}`

/** Keeps a store's credential, such as "shippo_token", and returns the reference for `shippo_token_vault_id`. */
export function keepCredential(
  backend: Backend,
  storeId: string,
  name: string,
  secret: string,
): Promise<string> {
  return storeSecret(backend, secretName(name, storeId), secret)
}

export async function readCredential(
  backend: Backend,
  storeId: string,
  name: string,
): Promise<string | null> {
  const [row] = await backend.database.query<{ id: string }>('select id from app.secrets where name = $1', [
    secretName(name, storeId),
  ])
  return readSecret(backend, row?.id ?? null)
}

/**
 * This runs on the queries it is given, so within a transaction it is undone together with the
 * rest. A name without a secret is no error.
 */
export async function forgetCredential(inside: Queries, storeId: string, name: string): Promise<void> {
  await inside.query('delete from app.secrets where name = $1', [secretName(name, storeId)])
}
