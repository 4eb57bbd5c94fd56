/*
 * Looks up connect clients and decides what they may do: prove themselves by secret, be used while
 * switched on, and receive scopes. The lookup returns undefined for an unknown id, and its callers
 * turn that into an error.
 */
import * as z from 'zod'
import type { Backend } from '../backend.ts'
import { HttpError, parseBody } from '../edge-function.ts'
import type { Fields } from '../json.ts'
import { sha256 } from '../sha256.ts'

export interface Client {
  client_id: string
  agency_id: string | null
  name: string
  logo_url: string | null
  redirect_uris: string[]
  allowed_scopes: string[]
  webhook_url: string | null
  webhook_events: string[] | null
  is_active: boolean
  client_secret_hash: string | null
}

const credentialsSchema = z.object({ client_id: z.string(), client_secret: z.string() })

export async function findClient({ database }: Backend, clientId: string): Promise<Client | undefined> {
  const [row] = await database.query<{ client: Client }>(
    'select to_jsonb(c) as client from mv_connect_clients c where client_id = $1',
    [clientId],
  )
  return row?.client
}

/** The client whose id and secret the body carries, switched on or not. */
export async function authenticateClient(backend: Backend, body: Fields): Promise<Client> {
  const { client_id, client_secret } = parseBody({ body }, credentialsSchema)
  const client = await findClient(backend, client_id)
  // An unknown client and one without a stored hash both fail this comparison, so they get the
  // same 401 as a wrong secret.
  if (client?.client_secret_hash === sha256(client_secret)) return client
  throw new HttpError('invalid_client', 'The client id or the client secret is wrong.', 401)
}

export function requireActive(client: Client | undefined): Client {
  if (client?.is_active) return client
  throw new HttpError('invalid_client', 'This application is unknown or has been disabled.')
}

/** Those of the scopes that the client is allowed, each once and in their order. */
export function allowedOf(client: Client, scopes: string[]): string[] {
  // A Set keeps first occurrences in order. With read and write allowed, "write customers:read
  // read write" gives write, read. Scopes outside the allowance are dropped silently, and an error
  // follows only when none remain.
  const allowedScopes = [...new Set(scopes)].filter((scope) => client.allowed_scopes.includes(scope))
  if (allowedScopes.length > 0) return allowedScopes
  throw new HttpError('invalid_scope', 'The request names no permission that this application may ask for.')
}
