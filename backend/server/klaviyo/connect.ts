/*
 * Connects a store to Klaviyo by OAuth or by a private API key, and disconnects it. Both ways try
 * the new credentials on Klaviyo's accounts endpoint before anything is stored, so rejected ones
 * leave an existing connection as it was. After that the order is the same: keep the credentials,
 * switch the settings to their mode, then drop those of the other mode. The client picks its
 * credentials by that mode.
 */
import type { GetAccountResponseCollection } from 'klaviyo-api'
import * as z from 'zod'
import { agencyCredentials } from '../agencies/credentials.ts'
import { type EdgeCall, parseBody } from '../edge-function.ts'
import {
  forgetCredential,
  keepCredential,
  readConnectorSettings,
  saveConnectorSettings,
} from '../integrations/connector-settings.ts'
import type { Connection } from '../oauth/connection.ts'
import { callbackSchema, redeemState, startAuthorization } from '../oauth/state.ts'
import { dropTokens, exchangeCode, keepTokens } from '../oauth/tokens.ts'
import { jsonOf } from '../providers/answers.ts'
import { hasProviderStatus } from '../providers/provider-error.ts'
import { API_KEY, connectionOf, fetchWith, type Wire } from './client.ts'

/**
 * PKCE allows 43 to 128 of these characters. The pattern serves the verifier and the challenge
 * alike, since an S256 challenge is 43 characters of base64url.
 */
const pkceValue = z.string().regex(/^[\w.~-]{43,128}$/)

/** Also proves the credentials. Null for valid ones that may not read the account. */
async function accountIdOf({ backend }: Connection, authorization: string): Promise<string | null> {
  try {
    const response = await fetchWith(backend, authorization, 'accounts')
    // An answer that lists no account gives null as well.
    return (await jsonOf<Wire<GetAccountResponseCollection>>('Klaviyo', response)).data[0]?.id ?? null
  } catch (error) {
    // Any other failure, such as a 401, reaches the caller before it has stored anything.
    if (hasProviderStatus(error, 403)) return null
    throw error
  }
}

/**
 * A list belongs to one account, so the chosen list survives when the same account is connected
 * again and is cleared when account A gives way to B. The old settings have to be read before the
 * save overwrites them.
 */
async function markConnected(
  { backend, storeId }: Connection,
  mode: 'oauth' | 'api_key',
  accountId: string | null,
) {
  const before = await readConnectorSettings(backend.database, storeId)
  await saveConnectorSettings(backend.database, storeId, {
    klaviyo_enabled: true,
    klaviyo_auth_mode: mode,
    klaviyo_account_id: accountId,
    klaviyo_default_list_id: before?.klaviyo_account_id === accountId ? before.klaviyo_default_list_id : null,
  })
}

export async function start(call: EdgeCall, storeId: string) {
  const { redirect_uri, code_challenge } = parseBody(
    call,
    z.object({ redirect_uri: z.string(), code_challenge: pkceValue }),
  )
  const pkce = { code_challenge, code_challenge_method: 'S256' }
  return {
    consent_url: await startAuthorization(call, connectionOf(call.backend, storeId), redirect_uri, pkce),
  }
}

export async function callback(call: EdgeCall, storeId: string) {
  const body = parseBody(call, callbackSchema.extend({ code_verifier: pkceValue }))
  const connection = connectionOf(call.backend, storeId)
  await redeemState(call, connection, body)
  // The state is used up by now. What goes to the exchange is the rest of the body, with the
  // verifier that matches the challenge given at the start.
  const { state: _, ...grant } = body
  const tokens = await exchangeCode(connection, grant)
  const accountId = await accountIdOf(connection, `Bearer ${tokens.access}`)
  await keepTokens(connection, tokens)
  await markConnected(connection, 'oauth', accountId)
  await forgetCredential(call.backend.database, storeId, API_KEY)
  return { connected: true }
}

export async function saveKey(call: EdgeCall, storeId: string) {
  const key = z
    .string()
    .trim()
    .regex(/^[\w-]{8,200}$/, 'This is not a Klaviyo private API key.')
  const { api_key } = parseBody(call, z.object({ api_key: key }))
  // Refuses where the store's agency doesn't offer Klaviyo.
  await agencyCredentials(call.backend, storeId, 'klaviyo')
  const connection = connectionOf(call.backend, storeId)
  const accountId = await accountIdOf(connection, `Klaviyo-API-Key ${api_key}`)
  await keepCredential(call.backend, storeId, API_KEY, api_key)
  await markConnected(connection, 'api_key', accountId)
  await dropTokens(connection)
  return { connected: true }
}

export async function disconnect({ backend }: EdgeCall, storeId: string) {
  // With the settings switched off first, calls to Klaviyo end in NotConnected before they look
  // for credentials that are about to go.
  await saveConnectorSettings(backend.database, storeId, {
    klaviyo_enabled: false,
    klaviyo_auth_mode: null,
    klaviyo_account_id: null,
    klaviyo_default_list_id: null,
  })
  await forgetCredential(backend.database, storeId, API_KEY)
  await dropTokens(connectionOf(backend, storeId))
}
