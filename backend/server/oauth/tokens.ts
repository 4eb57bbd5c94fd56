import type OAuthClient from 'intuit-oauth'
import { inTurn } from '../database/lease.ts'
import { HttpError } from '../edge-function.ts'
import { forgetCredential, keepCredential, readCredential } from '../integrations/connector-settings.ts'
import { MissingSetting } from '../missing-setting.ts'
import { callProvider, fetchProvider } from '../providers/call-provider.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { appOf, type Connection, expire, tellRefused } from './connection.ts'
import { OAUTH_PROVIDERS, type OAuthProvider, type OAuthProviderName } from './directory.ts'

/** The token response of RFC 6749. */
export type TokenResponse = Pick<
  NonNullable<Parameters<OAuthClient['setToken']>[0]>,
  'access_token' | 'refresh_token' | 'expires_in' | 'token_type'
>

export interface Tokens {
  access: string
  refresh: string
  expiresAt: number
}

/** A token that is about to lapse would do so on its way. */
const MARGIN_MS = 60_000

const credentialName = ({ provider }: Connection) => `${provider}_oauth_tokens`

async function readTokens(connection: Connection): Promise<Tokens | null> {
  const storedTokens = await readCredential(
    connection.backend,
    connection.storeId,
    credentialName(connection),
  )
  return storedTokens ? JSON.parse(storedTokens) : null
}

export async function keepTokens(connection: Connection, tokens: Tokens): Promise<void> {
  await keepCredential(
    connection.backend,
    connection.storeId,
    credentialName(connection),
    JSON.stringify(tokens),
  )
}

async function requestTokens(connection: Connection, form: Record<string, string>): Promise<Tokens> {
  const { clientId, clientSecret } = await appOf(connection)
  const { label, token }: OAuthProvider = OAUTH_PROVIDERS[connection.provider]
  const answer = await callProvider<TokenResponse | null>(connection.backend, ...token, {
    basic: [clientId, clientSecret],
    headers: { accept: 'application/json' },
    form,
  })
  const refresh = answer?.refresh_token ?? form.refresh_token
  if (!answer?.access_token || !refresh)
    throw new ProviderError('provider_refused', `${label} sent no token.`)
  return { access: answer.access_token, refresh, expiresAt: Date.now() + (answer.expires_in ?? 3600) * 1000 }
}

/** Trades the code of a return whose state has been redeemed. Keep the tokens once the account has answered to them. */
export function exchangeCode(
  connection: Connection,
  grant: { code: string; redirect_uri: string; code_verifier?: string },
): Promise<Tokens> {
  return requestTokens(connection, { grant_type: 'authorization_code', ...grant })
}

const isInvalidGrant = (error: unknown) =>
  error instanceof ProviderError && Object(error.answer).error === 'invalid_grant'

/** An agency has withdrawn the app that its client signed in through, or the provider no longer accepts the app. */
const isAppRefused = (error: unknown) =>
  error instanceof ProviderError
    ? ['invalid_client', 'unauthorized_client'].includes(Object(error.answer).error)
    : error instanceof HttpError && !(error instanceof MissingSetting)

async function refresh(connection: Connection, stale: Tokens): Promise<Tokens> {
  const freshTokens = await requestTokens(connection, {
    grant_type: 'refresh_token',
    refresh_token: stale.refresh,
  }).catch(async (error: unknown) => {
    if (isInvalidGrant(error)) return null
    if (isAppRefused(error))
      await tellRefused(connection.backend, connection.storeId, OAUTH_PROVIDERS[connection.provider].section)
    // Not the provider's own error: callers would take it for a refusal of their request.
    throw error instanceof ProviderError ? new ProviderError('provider_unreachable', error.message) : error
  })
  // The merchant may have reconnected or disconnected meanwhile.
  const storedTokens = await readTokens(connection)
  if (storedTokens && storedTokens.access !== stale.access) return storedTokens
  if (!storedTokens || !freshTokens) throw await expire(connection)
  await keepTokens(connection, freshTokens)
  return freshTokens
}

/** Refresh tokens rotate, so all who need a new one share one refresh. */
function refreshOnce(connection: Connection, stale: Tokens): Promise<Tokens> {
  const { backend, provider, storeId } = connection
  return inTurn(backend.database, `oauth ${provider} ${storeId}`, async () => {
    const storedTokens = await readTokens(connection)
    return storedTokens && storedTokens.access !== stale.access ? storedTokens : refresh(connection, stale)
  })
}

/** Runs a request with a valid access token. After a 401 it refreshes the token and repeats the request once. */
export async function withAccessToken<Answer>(
  connection: Connection,
  request: (accessToken: string) => Promise<Answer>,
): Promise<Answer> {
  let tokens = await readTokens(connection)
  if (!tokens) throw await expire(connection)
  if (tokens.expiresAt - MARGIN_MS < Date.now()) tokens = await refreshOnce(connection, tokens)
  try {
    return await request(tokens.access)
  } catch (error) {
    if (!(error instanceof ProviderError && error.providerStatus === 401)) throw error
    return request((await refreshOnce(connection, tokens)).access)
  }
}

const GOOGLE_CONNECTIONS: OAuthProviderName[] = ['google_ads', 'google_channel', 'google_data_manager']

/** Whether other stores of the owner, or of the agency that looks after them, may be connected to the same account. */
async function hasOtherGrant({ backend, storeId }: Connection): Promise<boolean> {
  const [other] = await backend.database.query(
    `select from stores mine join stores s on s.owner_id = mine.owner_id or s.agency_id = mine.agency_id
     cross join unnest($2::text[]) provider
     join app.secrets t on t.name = format('%s_oauth_tokens_%s', provider, s.id) where mine.id = $1 limit 1`,
    [storeId, GOOGLE_CONNECTIONS],
  )
  return other !== undefined
}

/**
 * Deletes the tokens, and asks the provider to revoke them. A provider that is down doesn't prevent a disconnect. Google
 * revokes all that a person has granted, so what else the merchant has connected there keeps the grant.
 */
export async function dropTokens(connection: Connection): Promise<void> {
  const { backend, storeId, provider } = connection
  const tokens = await readTokens(connection)
  await forgetCredential(backend.database, storeId, credentialName(connection))
  if (!tokens) return
  const { label, revoke, revokesByJson }: OAuthProvider = OAUTH_PROVIDERS[provider]
  if (!revoke || (GOOGLE_CONNECTIONS.includes(provider) && (await hasOtherGrant(connection)))) return
  const token = tokens.refresh
  try {
    const { clientId, clientSecret } = await appOf(connection)
    await fetchProvider(backend, ...revoke, {
      basic: [clientId, clientSecret],
      ...(revokesByJson ? { json: { token } } : { form: { token, token_type_hint: 'refresh_token' } }),
    })
  } catch {
    console.error(`${label} did not revoke the token of store ${storeId}.`)
  }
}
