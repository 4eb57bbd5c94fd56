import * as z from 'zod'
import { type EdgeCall, HttpError, requireUserId } from '../edge-function.ts'
import { providerUrl } from '../providers/call-provider.ts'
import { returnAddress } from '../sites.ts'
import { appOf, type Connection } from './connection.ts'
import { OAUTH_PROVIDERS } from './directory.ts'

/** The fields of every callback's body. */
export const callbackSchema = z.object({
  code: z.string().min(1).max(2048),
  state: z.string().max(2048),
  redirect_uri: z.string(),
})

const encodeState = (storeId: string, provider: string, nonce: string, fields?: object) =>
  Buffer.from(JSON.stringify({ store_id: storeId, provider, nonce, ...fields })).toString('base64')

/** Issues a state for this person, store and provider, and returns the consent page's URL. */
export async function startAuthorization(
  call: EdgeCall,
  connection: Connection,
  redirectUri: string,
  parameters: Record<string, string> = {},
  /** The host of a provider whose accounts each have one, and more for the client to read from the state. */
  { accountUrl, stateFields }: { accountUrl?: string; stateFields?: object } = {},
): Promise<string> {
  const { backend, storeId, provider } = connection
  const { clientId } = await appOf(connection)
  if ((await returnAddress(backend, redirectUri)).url.href !== redirectUri) {
    throw new HttpError('invalid_request', 'The redirect address does not belong to this platform.')
  }
  const [issuedState] = await backend.database.query<{ nonce: string }>(
    `with lapsed as (delete from app.oauth_states where expires_at < app.now())
     insert into app.oauth_states (store_id, provider, user_id, redirect_uri, expires_at)
     values ($1, $2, $3, $4, app.now() + interval '30 minutes') returning nonce`,
    [storeId, provider, requireUserId(call), redirectUri],
  )
  if (!issuedState) throw new Error('the state was not stored')
  const { consent, scope } = OAUTH_PROVIDERS[provider]
  const query = new URLSearchParams({
    response_type: 'code',
    client_id: clientId,
    redirect_uri: redirectUri,
    scope,
    state: encodeState(storeId, provider, issuedState.nonce, stateFields),
    ...parameters,
  })
  return `${providerUrl(backend, consent[0], { accountUrl })}${consent[1]}?${query}`
}

function nonceOf(state: string): string {
  try {
    return String(JSON.parse(Buffer.from(state, 'base64').toString()).nonce)
  } catch {
    return ''
  }
}

/** Uses a state up. It refuses one that was issued to another person, store or provider, or has been used. */
export async function redeemState(
  call: EdgeCall,
  { backend, storeId, provider }: Connection,
  { state, redirect_uri }: { state: string; redirect_uri?: string },
): Promise<void> {
  const redeemed = await backend.database.query(
    `delete from app.oauth_states where nonce::text = $1 and store_id = $2 and provider = $3 and user_id = $4
       and redirect_uri = coalesce($5, redirect_uri) and expires_at > app.now() returning nonce`,
    [nonceOf(state), storeId, provider, requireUserId(call), redirect_uri ?? null],
  )
  if (redeemed.length) return
  throw new HttpError(
    'invalid_state',
    'This sign-in has expired or was not started here. Please connect again.',
    403,
  )
}
