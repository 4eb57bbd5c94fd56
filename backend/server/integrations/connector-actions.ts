/*
 * Makes one edge function out of two tables of actions. For each call it finds the store the
 * caller may act for, with permissions that depend on the action, and then runs the action with
 * that store's id.
 */
import { type EdgeCall, type EdgeFunction, HttpError, storeOfCaller, withActions } from '../edge-function.ts'

type Actions = Record<string, (call: EdgeCall, storeId: string) => Promise<unknown>>

export const MANAGES_CONNECTORS = ['manage_integrations', 'manage_settings']

/** An edge function that dispatches on `action`. Whoever sees the page may run `reads`; `writes` need more. */
export function connectorActions({ reads, writes }: { reads: Actions; writes: Actions }): EdgeFunction {
  const actions = new Map(Object.entries({ ...reads, ...writes }))
  return withActions(actions.keys(), async (call) => {
    const name = String(call.body.action)
    // Object.hasOwn keeps inherited names such as "toString" from counting as reads.
    const viewers = Object.hasOwn(reads, name) ? ['view_integrations'] : []
    const storeId = await storeOfCaller(call, call.body.store_id, ...MANAGES_CONNECTORS, ...viewers)
    const action = actions.get(name)
    if (!action) throw new HttpError('invalid_request', 'action is missing or invalid.')
    return (await action(call, storeId)) ?? { ok: true }
  })
}
