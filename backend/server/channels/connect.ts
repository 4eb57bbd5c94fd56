/*
 * Connects a store to a sales channel and disconnects it again. A sign-in has two halves: start
 * checks that an app is configured and returns the consent address, and callback hands over to the
 * provider's entry in SIGN_INS, which redeems the return and stores the token. Only when that has
 * succeeded is the channel's row marked as connected. Disconnecting marks the row first and then
 * drops the token, unless something else still needs it.
 */
import * as z from 'zod'
import {
  CHANNEL_APPS,
  channelLabel,
  SALES_CHANNELS,
} from '../../../src/services/integrations/sales-channels.ts'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { connectorActions } from '../integrations/connector-actions.ts'
import { forgetCredential, keepCredential } from '../integrations/connector-settings.ts'
import { appOf, type Connection } from '../oauth/connection.ts'
import { OAUTH_PROVIDERS, type OAuthProvider } from '../oauth/directory.ts'
import { callbackSchema, redeemState, startAuthorization } from '../oauth/state.ts'
import { dropTokens, exchangeCode, keepTokens, type TokenResponse } from '../oauth/tokens.ts'
import { callProvider } from '../providers/call-provider.ts'
import { ProviderError } from '../providers/provider-error.ts'
import { finishShopifySignIn, startShopifySignIn } from '../shopify/sign-in.ts'
import { dataSourcesPath } from './google.ts'
import { GRAPH_API, META_TOKEN } from './meta.ts'

const accountSchema = callbackSchema.extend({
  account_id: z.string().regex(/^\d{1,32}$/, 'The account ID is a number, digits only.'),
})

/**
 * The channel and the app it signs in with are separate names, and CHANNEL_APPS leads from one to
 * the other. The body is parsed again by each action for the fields that it needs itself.
 */
function connectionOf(call: EdgeCall, storeId: string) {
  const { provider: channel } = parseBody(
    call,
    z.object({ provider: z.enum(SALES_CHANNELS.map(({ value }) => value)) }),
  )
  const connection: Connection = { backend: call.backend, storeId, provider: CHANNEL_APPS[channel] }
  return { channel, connection }
}

async function start(call: EdgeCall, storeId: string) {
  const { channel, connection } = connectionOf(call, storeId)
  const { redirect_uri } = parseBody(call, callbackSchema.pick({ redirect_uri: true }))
  // Checked before the user is sent away, so a missing app shows here and not after the consent.
  // Errors other than HttpError pass through unchanged.
  await appOf(connection).catch((error: unknown) => {
    if (!(error instanceof HttpError)) throw error
    // The client goes by the words "not configured".
    throw new HttpError(error.code, `${channelLabel(channel)} is not configured. ${error.message}`, 503)
  })
  if (channel === 'shopify') return startShopifySignIn(call, storeId)
  // Google gives a refresh token for offline access alone, and on a repeated sign-in only if
  // consent is asked for again. Without it the scheduled pushes would stop once the access token
  // expires.
  const parameters: Record<string, string> =
    channel === 'google' ? { access_type: 'offline', prompt: 'consent' } : {}
  const consent_url = await startAuthorization(call, connection, redirect_uri, parameters, {
    stateFields: { provider: channel },
  })
  return { consent_url }
}

/**
 * Serves both steps of Meta's sign-in, which differ in the grant alone. An answer without a token
 * is treated as a refusal.
 */
async function requestToken(connection: Connection, grant: Record<string, string>) {
  const { clientId, clientSecret } = await appOf(connection)
  const { label, token }: OAuthProvider = OAUTH_PROVIDERS[connection.provider]
  const form = { client_id: clientId, client_secret: clientSecret, ...grant }
  const answer = await callProvider<TokenResponse | null>(connection.backend, ...token, { form })
  if (!answer?.access_token) throw new ProviderError('provider_refused', `${label} sent no token.`)
  return answer.access_token
}

/** Each completes a sign-in and returns the account's id, once the token has opened that account. */
const SIGN_INS: Record<
  keyof typeof CHANNEL_APPS,
  (call: EdgeCall, connection: Connection) => Promise<string>
> = {
  // The state is redeemed before the code is exchanged, so a forged return costs no request to
  // Google.
  async google(call, connection) {
    const { account_id, ...body } = parseBody(call, accountSchema)
    await redeemState(call, connection, body)
    const tokens = await exchangeCode(connection, { code: body.code, redirect_uri: body.redirect_uri })
    // The answer isn't used. The request throws if the token can't open the account, and then
    // nothing has been stored yet.
    await callProvider(call.backend, 'google_merchant', dataSourcesPath(account_id), {
      bearer: tokens.access,
    })
    await keepTokens(connection, tokens)
    return account_id
  },
  async meta(call, connection) {
    const { account_id, ...body } = parseBody(call, accountSchema)
    await redeemState(call, connection, body)
    const shortLived = await requestToken(connection, { code: body.code, redirect_uri: body.redirect_uri })
    // The first token is short-lived, so it is exchanged for a longer-lived one at once, and that
    // one is tested on the account and kept.
    const bearer = await requestToken(connection, {
      grant_type: 'fb_exchange_token',
      fb_exchange_token: shortLived,
    })
    await callProvider(call.backend, 'meta', `${GRAPH_API}/${account_id}`, {
      bearer,
      query: { fields: 'product_count' },
    })
    await keepCredential(call.backend, connection.storeId, META_TOKEN, bearer)
    return account_id
  },
  async shopify(call, connection) {
    const { params } = parseBody(call, z.object({ params: z.record(z.string(), z.string()) }))
    // `section` was added by our own redirect, after Shopify had signed the rest.
    const { section: _, ...signedParams } = params
    // The sign-in reads the parameters from the call's body, so it is given a copy of the call
    // with the cleaned ones. The shop's domain serves as the account's id.
    return (await finishShopifySignIn({ ...call, body: { params: signedParams } }, connection.storeId)).shop
  },
}

async function callback(call: EdgeCall, storeId: string) {
  const { channel, connection } = connectionOf(call, storeId)
  const accountId = await SIGN_INS[channel](call, connection)
  // Both parts of the statement see the row as it was before, so the deletion compares the former
  // account with the new one. Signing in to the same account keeps its item statuses; another
  // account's, or those without an account, are removed.
  await call.backend.database.query(
    `with of_another_account as (
       delete from channel_item_status where store_id = $1 and channel_id in (
         select id from sales_channels where store_id = $1 and provider = $2 and account_id is distinct from $3))
     insert into sales_channels (store_id, provider, account_id, status) values ($1, $2, $3, 'connected')
     on conflict (store_id, provider, environment) do update
     set account_id = $3, status = 'connected', is_enabled = true, last_sync_error = null, updated_at = now()`,
    [storeId, channel, accountId],
  )
  // What it listed before has old prices and stock by now. A first push leaves time for the settings.
  await call.backend.database.query(
    `select app.start_channel_sync(id, 'schedule') from sales_channels
     where store_id = $1 and provider = $2 and environment = 'production' and last_sync_at is not null`,
    [storeId, channel],
  )
  return { connected: true }
}

/** The settings, the account's id and what was listed there stay, for a reconnection to the same account. */
async function disconnect(call: EdgeCall, storeId: string) {
  const { channel, connection } = connectionOf(call, storeId)
  const { database } = call.backend
  // The row comes back empty if the store never had this channel. For Shopify the account's id is
  // needed to name the token, so there is nothing to forget in that case.
  const [row] = await database.query<{ account_id: string | null; is_importing: boolean }>(
    `update sales_channels set status = 'disconnected', last_sync_error = null, updated_at = now()
     where store_id = $1 and provider = $2 and environment = 'production'
     returning account_id,
       exists (select from merchant_ingestion_sources
         where store_id = $1 and source_type = 'shopify_pull' and feed_url = account_id) as is_importing`,
    [storeId, channel],
  )
  if (channel === 'google') await dropTokens(connection)
  else if (channel === 'meta') await forgetCredential(database, storeId, META_TOKEN)
  // The catalogue import shares the shop's token.
  else if (row && !row.is_importing) await forgetCredential(database, storeId, `shopify_${row.account_id}`)
}

/**
 * All three change something, start included, since it opens an authorization, so none is offered
 * as a read.
 */
export const connectSalesChannel = connectorActions({ reads: {}, writes: { start, callback, disconnect } })
