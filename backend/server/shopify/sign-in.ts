import * as z from 'zod'
import { type EdgeCall, HttpError, parseBody } from '../edge-function.ts'
import { appOf, type Connection } from '../oauth/connection.ts'
import { redeemState, startAuthorization } from '../oauth/state.ts'
import { isSame, signatureOf } from '../payments/signature.ts'
import { requestGrant, type ShopifyAccount, shopDomainOf } from './client.ts'

/** Returns the shop's consent page. `target` comes back in the state, for the page that completes the sign-in. */
export async function startShopifySignIn(call: EdgeCall, storeId: string, target?: string) {
  const body = parseBody(call, z.object({ shop: z.string(), redirect_uri: z.string() }))
  const shop = shopDomainOf(body.shop)
  const connection: Connection = { backend: call.backend, storeId, provider: 'shopify' }
  const options = { accountUrl: `https://${shop}`, stateFields: { target, shop } }
  return { consent_url: await startAuthorization(call, connection, body.redirect_uri, {}, options) }
}

/** Checks Shopify's signature over the return and its state, and keeps the token. Only the signed `params` are trusted. */
export async function finishShopifySignIn(call: EdgeCall, storeId: string): Promise<ShopifyAccount> {
  const { hmac, ...signedParams } = parseBody(
    call,
    z.object({ params: z.record(z.string(), z.string()) }),
  ).params
  const connection: Connection = { backend: call.backend, storeId, provider: 'shopify' }
  const { clientSecret } = await appOf(connection)
  const pairs = Object.entries(signedParams).sort(([one], [other]) => (one < other ? -1 : 1))
  // Shopify's own libraries differ on whether the values are escaped.
  const texts = [pairs.map((pair) => pair.join('=')).join('&'), String(new URLSearchParams(pairs))]
  if (!texts.some((text) => isSame(hmac, signatureOf(text, clientSecret))))
    throw new HttpError(
      'invalid_signature',
      'This return did not come from Shopify. Please connect again.',
      403,
    )
  await redeemState(call, connection, { state: signedParams.state ?? '' })
  const account = { backend: call.backend, storeId, shop: shopDomainOf(signedParams.shop ?? '') }
  await requestGrant(account, { code: signedParams.code ?? '', expiring: '1' })
  return account
}
