import * as z from 'zod'
import type { Queries, Row } from '../database/database.ts'
import {
  type EdgeCall,
  type EdgeFunction,
  HttpError,
  parseBody,
  requireUserId,
  withActions,
} from '../edge-function.ts'
import { requireOperator } from '../operator/require-operator.ts'

export type Actions = Record<string, EdgeFunction>

export const id = z.guid()
export const name = z.string().trim().min(1).max(200)
export const description = z.string().trim().max(2000).nullish()
export const amount = z.number().min(0).max(99_999_999)
export const byId = z.object({ id })

/** Runs the action that the body names, where the deployment has the flag on. */
export const dispatch = (flag: string, actions: Actions): EdgeFunction =>
  withActions(Object.keys(actions), async (call) => {
    requireUserId(call)
    const action = String(call.body.action)
    const handler = Object.hasOwn(actions, action) && actions[action]
    if (!handler) throw new HttpError('unknown_action', 'There is no such action.')
    await requireFlag(call, flag)
    return handler(call)
  })

async function requireFlag({ backend }: EdgeCall, flag: string): Promise<void> {
  const [on] = await backend.database.query('select where app.marketplace_flag($1)', [flag])
  if (!on) throw new HttpError('not_available', 'This is not offered on this deployment.', 403)
}

export const forOperators = (actions: Actions): Actions =>
  Object.fromEntries(
    Object.entries(actions).map(([action, handler]) => [
      action,
      async (call: EdgeCall) => {
        await requireOperator(call, 'catalog_admin')
        return handler(call)
      },
    ]),
  )

/** Makes an operator's change with the backend's own rights, but in their name, for the audit log. */
export const asOperator = <T>(call: EdgeCall, work: (inside: Queries) => Promise<T>): Promise<T> =>
  call.asCaller(async (inside) => {
    await inside.query('set local role none')
    return work(inside)
  })

/** For what is on offer to every merchant: the caller holds one of the permissions in some store. */
export async function requireMerchant(call: EdgeCall, permissions: string[]): Promise<void> {
  const [may] = await call.asCaller((inside) =>
    inside.query(`select where app.own_stores($1::text[]) <> '{}'`, [permissions]),
  )
  if (!may) throw new HttpError('forbidden', 'Your role does not allow this action.', 403)
}

export function requireRow<T>([row]: T[], rowName: string): T {
  if (!row) throw new HttpError('not_found', `${rowName} not found.`, 404)
  return row
}

/**
 * Inserts a record, or updates the one with that id. Sent again after a lost response, under the id that its form made, it
 * is stored once. Its keys become SQL: pass only what a schema has parsed.
 */
export async function saveRecord(database: Queries, table: string, record: Row, recordId?: string) {
  const columns = Object.keys(record)
    .filter((key) => record[key] !== undefined)
    .join(', ')
  const values = `select ${columns} from jsonb_populate_record(null::${table}, $1::text::jsonb)`
  const json = JSON.stringify(record)
  const rows = await database.query<{ saved: Row }>(
    recordId
      ? `update ${table} t set (${columns}) = (${values}) where id = $2 returning to_jsonb(t) as saved`
      : `insert into ${table} as t (${columns}) ${values} on conflict (id) do update set (${columns}) = (${values})
         ${'store_id' in record ? 'where t.store_id = excluded.store_id' : ''} returning to_jsonb(t) as saved`,
    recordId ? [json, recordId] : [json],
  )
  return requireRow(rows, 'Record').saved
}

export const saveAsOperator = (call: EdgeCall, table: string, record: Row, recordId?: string) =>
  asOperator(call, (inside) => saveRecord(inside, table, record, recordId))

/** The action that deletes the record with the `id` of the body. */
export const deleteFrom =
  (table: string): EdgeFunction =>
  async (call) => {
    const { id } = parseBody(call, byId)
    await asOperator(call, (inside) => inside.query(`delete from ${table} where id = $1`, [id]))
    return { deleted: true }
  }

/** For `.catch`: words a unique violation for people. */
export const onDuplicate = (message: string) => (error: unknown) => {
  const isDuplicate = error instanceof Error && 'code' in error && error.code === '23505'
  throw isDuplicate ? new HttpError('duplicate', message, 409) : error
}
