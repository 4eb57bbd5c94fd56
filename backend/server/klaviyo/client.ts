import type { Backend } from '../backend.ts'
import { readConnectorSettings, readCredential } from '../integrations/connector-settings.ts'
import { type Connection, expire, NotConnected } from '../oauth/connection.ts'
import { withAccessToken } from '../oauth/tokens.ts'
import { jsonOf } from '../providers/answers.ts'
import { fetchProvider, type ProviderRequest } from '../providers/call-provider.ts'
import { hasProviderStatus, type ProviderError } from '../providers/provider-error.ts'

type SnakeCase<Name> = Name extends `${infer Head}${infer Rest}`
  ? `${Head extends Lowercase<Head> ? Head : `_${Lowercase<Head>}`}${SnakeCase<Rest>}`
  : Name

interface Hyphenated {
  campaignMessages: 'campaign-messages'
  eventsBulkCreate: 'events-bulk-create'
}

/** A type of Klaviyo's SDK as it travels: the SDK renames the fields and writes dates as text. */
export type Wire<T> = T extends Date
  ? string
  : T extends (infer Item)[]
    ? Wire<Item>[]
    : T extends object
      ? { [Key in keyof T as Key extends keyof Hyphenated ? Hyphenated[Key] : SnakeCase<Key>]: Wire<T[Key]> }
      : T

/** The revision that the SDK's types describe. */
const REVISION = '2026-07-15'

/** The only type of body that its description lists. */
const JSON_API = 'application/vnd.api+json'

export const API_KEY = 'klaviyo_api_key'

export const connectionOf = (backend: Backend, storeId: string): Connection => ({
  backend,
  storeId,
  provider: 'klaviyo',
})

/** With credentials that aren't stored yet. */
export function fetchWith(
  backend: Backend,
  authorization: string,
  path: string,
  request: ProviderRequest = {},
) {
  return fetchProvider(backend, 'klaviyo', `/api/${path}`, {
    ...request,
    headers: {
      authorization,
      revision: REVISION,
      accept: JSON_API,
      ...(request.json && { 'content-type': JSON_API }),
    },
  })
}

export async function fetchKlaviyo(
  connection: Connection,
  path: string,
  request?: ProviderRequest,
): Promise<Response> {
  const { backend, storeId } = connection
  const settings = await readConnectorSettings(backend.database, storeId)
  if (!settings?.klaviyo_enabled) throw new NotConnected('klaviyo')
  if (settings.klaviyo_auth_mode === 'oauth') {
    return withAccessToken(connection, (token) => fetchWith(backend, `Bearer ${token}`, path, request))
  }
  const key = await readCredential(backend, storeId, API_KEY)
  if (!key) throw await expire(connection)
  return fetchWith(backend, `Klaviyo-API-Key ${key}`, path, request).catch(async (error: unknown) => {
    throw hasProviderStatus(error, 401) ? await expire(connection) : error
  })
}

export async function callKlaviyo<Answer>(connection: Connection, path: string, request?: ProviderRequest) {
  return jsonOf<Wire<Answer>>('Klaviyo', await fetchKlaviyo(connection, path, request))
}

/** Returns the HTTP status. Name the SDK's type of the body. */
export async function postKlaviyo<Body>(connection: Connection, path: string, body: Wire<Body> & object) {
  return (await fetchKlaviyo(connection, path, { json: body })).status
}

/** Klaviyo rejects a whole batch for one bad address, so a rejected batch is halved until that one is isolated. */
export async function sendSplitting<Item>(
  items: Item[],
  send: (items: Item[]) => Promise<unknown>,
  onRefused: (item: Item, error: ProviderError) => Promise<unknown>,
): Promise<void> {
  const [first] = items
  if (first === undefined) return
  try {
    await send(items)
  } catch (error) {
    if (!hasProviderStatus(error, 400)) throw error
    if (items.length === 1) return void (await onRefused(first, error))
    const middle = Math.ceil(items.length / 2)
    await sendSplitting(items.slice(0, middle), send, onRefused)
    await sendSplitting(items.slice(middle), send, onRefused)
  }
}
