/*
 * Builds the request and response samples of the developer docs as plain strings, once, when the
 * module loads. The consent link, the token exchange and the revocation share one placeholder
 * client, so the samples read as one flow. The curl calls are derived from API_ADDRESSES, so an
 * address added there shows up here without an edit.
 */
import { DEFAULT_KEY_PREFIX } from '@/foundation/deployment/default-key-prefix'
import { getPortalHomeUrl } from '@/foundation/deployment/developer-portal'
import { settings } from '@/foundation/runtime/settings'
import { API_ADDRESSES, type ConnectTokenResponse } from '@/services/connect/protocol'
import { keyStart } from '@/services/settings/api-key-format'

const CLIENT = { client_id: 'your-client-id', client_secret: 'YOUR_CLIENT_SECRET' }
const CALLBACK = 'https://yourapp.example/callback'

/**
 * Typed as the protocol's own response, so that a field renamed there fails the type check here
 * instead of leaving a stale sample.
 */
const connection: ConnectTokenResponse = {
  sk: `${keyStart(DEFAULT_KEY_PREFIX, 'secret', 'production')}…`,
  pk: `${keyStart(DEFAULT_KEY_PREFIX, 'publishable', 'production')}…`,
  pair_id: '6f1c2b0e-8d4a-4c57-9a3e-2b7d5e9f1a40',
  store_id: 'c3a9e7d2-1b64-4f08-8e5c-7a0d4b2f6c19',
  environment: 'production',
  scopes: ['read', 'write'],
  client_id: CLIENT.client_id,
}

/**
 * The path takes no leading slash: 'token' gives POST …/v1/connect/token. The empty line parts the
 * headers from the body, as HTTP does.
 */
const post = (path: string, body: object) =>
  `POST ${settings.platformApiUrl}/v1/connect/${path}\nContent-Type: application/json\n\n${JSON.stringify(body, null, 2)}`

/** With this deployment's own addresses, so that they work as they stand. */
export const EXAMPLES = {
  consentLink: `${getPortalHomeUrl() ?? window.location.origin}/connect/authorize
  ?client_id=${CLIENT.client_id}
  &redirect_uri=${encodeURIComponent(CALLBACK)}
  &scope=read%20write
  &state=RANDOM_STATE
  &environment=production`,
  exchange: post('token', { code: 'CODE_FROM_CALLBACK', ...CLIENT, redirect_uri: CALLBACK }),
  connection: JSON.stringify(connection, null, 2),
  calls: API_ADDRESSES.map(
    ({ method, path, example }) =>
      `curl -X ${method} ${settings.platformApiUrl}${path} \\
  -H 'Authorization: Bearer YOUR_SECRET_KEY' \\
  -H 'Content-Type: application/json' \\
  -d '${JSON.stringify(example)}'`,
  ),
  revoke: post('revoke', {
    pair_id: 'PAIR_ID',
    ...CLIENT,
    store_id: 'STORE_ID',
    revoke_reason: 'user_disconnected',
  }),
}
