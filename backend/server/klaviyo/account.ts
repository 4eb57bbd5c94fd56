/*
 * Tells which scopes a Klaviyo connection lacks, reads the account's lists and stores the one
 * chosen as default. Saving goes through the same listing, so an id is accepted only if the
 * account has it at that moment.
 */
import type { GetListListResponseCollectionCompoundDocument as Lists } from 'klaviyo-api'
import { HttpError } from '../edge-function.ts'
import { saveConnectorSettings } from '../integrations/connector-settings.ts'
import type { Connection } from '../oauth/connection.ts'
import { hasProviderStatus } from '../providers/provider-error.ts'
import { callKlaviyo, fetchKlaviyo } from './client.ts'

/** A request that needs each scope. Writes have an empty body: with the scope it earns a 400, without it a 403. */
const PROBES = {
  'profiles:write': 'profile-import',
  'profiles:read': 'profiles',
  'events:write': 'events',
  'lists:read': 'lists',
  'lists:write': 'lists',
  'subscriptions:write': 'profile-subscription-bulk-create-jobs',
}

export async function checkScopes(connection: Connection) {
  const missingScopes: string[] = []
  for (const [scope, path] of Object.entries(PROBES)) {
    // A 403 marks the scope as missing and the loop goes on; a 400 counts as granted. Any other
    // failure ends the check, so that an outage isn't reported as missing scopes.
    await fetchKlaviyo(connection, path, scope.endsWith(':write') ? { json: {} } : {}).catch(
      (error: unknown) => {
        if (hasProviderStatus(error, 403)) missingScopes.push(scope)
        else if (!hasProviderStatus(error, 400)) throw error
      },
    )
  }
  return { ok: missingScopes.length === 0, missing_scopes: missingScopes }
}

export async function listLists(connection: Connection) {
  const lists: { id: string; name: string }[] = []
  let cursor: string | null | undefined
  do {
    const page = await callKlaviyo<Lists>(connection, 'lists', {
      query: cursor ? { 'page[cursor]': cursor } : {},
    })
    lists.push(...page.data.map(({ id, attributes }) => ({ id, name: attributes.name ?? id })))
    // The next link is a whole URL, of which only the cursor is passed on. A page without that
    // link ends the loop.
    cursor = page.links?.next && new URL(page.links.next).searchParams.get('page[cursor]')
  } while (cursor)
  return lists
}

export async function saveList(connection: Connection, listId: string | null): Promise<void> {
  // Null skips the lookup and is saved as it is, which leaves the store without a default list.
  if (listId && !(await listLists(connection)).some(({ id }) => id === listId)) {
    throw new HttpError('not_found', 'Your Klaviyo account has no such list.', 404)
  }
  await saveConnectorSettings(connection.backend.database, connection.storeId, {
    klaviyo_default_list_id: listId,
  })
}
