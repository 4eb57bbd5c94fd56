import { oauthAppsOf } from '../server/oauth/directory.ts'
import type { ProviderName } from '../server/providers/directory.ts'
import type { TestBackend } from './backend.ts'
import { OAUTH_APPS } from './oauth.ts'
import type { Shop } from './shops.ts'

export function routeToStandIn(
  { settings }: TestBackend,
  hosts: readonly ProviderName[],
  { url }: { url: string },
) {
  settings.oauthApps = oauthAppsOf(OAUTH_APPS)
  for (const host of hosts) settings.providerUrls[host] = url
}

/** Calls a connector's edge function for a store. A refusal is returned as its body, `{error: {code, message}}`. */
export function connectorOf(backend: TestBackend, shop: Shop, edgeFunction: string) {
  // Shared by `start` and `finish`, so that both steps name the same address.
  const redirect_uri = `${backend.settings.publicUrl}/integrations`
  async function call(action: string, fields: object = {}, token = shop.token) {
    // `fields` comes last, so a test can replace even the store's id.
    const body = { action, store_id: shop.id, ...fields }
    const { data, error } = await backend.client(token).functions.invoke(edgeFunction, { body })
    return error ? error.context.json() : data
  }
  async function start() {
    // PKCE asks for at least 43 characters.
    const { consent_url } = await call('start', { redirect_uri, code_challenge: 'c'.repeat(43) })
    return new URL(consent_url).searchParams.get('state') ?? ''
  }
  const finish = (state: string, fields: object = {}, token?: string) =>
    call(
      'callback',
      { state, code: 'SECRET-code', code_verifier: 'v'.repeat(43), redirect_uri, ...fields },
      token,
    )
  return { call, start, finish }
}
