import { setTimeout as wait } from 'node:timers/promises'
import type { FetchResponseBody } from '@shopify/admin-api-client'
import type { Backend } from '../backend.ts'
import { inTurn } from '../database/lease.ts'
import { HttpError } from '../edge-function.ts'
import { keepCredential, readCredential } from '../integrations/connector-settings.ts'
import { appOf, NotConnected } from '../oauth/connection.ts'
import { OAUTH_PROVIDERS } from '../oauth/directory.ts'
import { callProvider } from '../providers/call-provider.ts'
import { ProviderError } from '../providers/provider-error.ts'

const API_VERSION = '2026-04'
const THROTTLED_RETRIES = 8

/** A store's sign-in to one shop. Shopify keeps one token for an app and a shop, so all that use it share it. */
export interface ShopifyAccount {
  backend: Backend
  storeId: string
  /** As `shopDomainOf` returns it. */
  shop: string
}

interface Grant {
  access_token: string
  refresh_token?: string
  expires_in?: number
}

type KeptGrant = Grant & { grantedAt: number }

/** "Tea-Shop", or any address in it, as "tea-shop.myshopify.com". No other host may be sent the app's secret. */
export function shopDomainOf(shopName: string): string {
  const name = /^(?:https?:\/\/)?([a-z0-9][a-z0-9-]*)(?:\.myshopify\.com(?:\/.*)?)?$/.exec(
    shopName.trim().toLowerCase(),
  )?.[1]
  if (!name)
    throw new HttpError('invalid_shop', 'Enter the shop’s own domain, such as your-store.myshopify.com.')
  return `${name}.myshopify.com`
}

/** Trades a code or a refresh token, and keeps what Shopify grants. */
export async function requestGrant(
  { backend, storeId, shop }: ShopifyAccount,
  fields: Record<string, string>,
): Promise<string> {
  const { clientId, clientSecret } = await appOf({ backend, storeId, provider: 'shopify' })
  const grant = await callProvider<Grant | null>(backend, 'shopify', OAUTH_PROVIDERS.shopify.token[1], {
    accountUrl: `https://${shop}`,
    headers: { accept: 'application/json' },
    form: { client_id: clientId, client_secret: clientSecret, ...fields },
  })
  if (!grant?.access_token) throw new ProviderError('provider_refused', 'Shopify sent no token.')
  await keepCredential(
    backend,
    storeId,
    `shopify_${shop}`,
    JSON.stringify({ ...grant, grantedAt: Date.now() }),
  )
  return grant.access_token
}

async function readGrant({ backend, storeId, shop }: ShopifyAccount): Promise<KeptGrant> {
  const credential = await readCredential(backend, storeId, `shopify_${shop}`)
  if (!credential) throw new NotConnected('shopify')
  return JSON.parse(credential)
}

const isValid = ({ refresh_token, expires_in, grantedAt }: KeptGrant) =>
  !refresh_token || !expires_in || grantedAt + (expires_in - 60) * 1000 > Date.now()

async function accessTokenOf(account: ShopifyAccount): Promise<string> {
  const grant = await readGrant(account)
  if (isValid(grant)) return grant.access_token
  // Refresh tokens rotate, so all who need a new one share one refresh.
  return inTurn(account.backend.database, `shopify ${account.storeId} ${account.shop}`, async () => {
    const present = await readGrant(account)
    const { refresh_token } = present
    if (!refresh_token || isValid(present)) return present.access_token
    return requestGrant(account, { grant_type: 'refresh_token', refresh_token }).catch((error: unknown) => {
      throw error instanceof ProviderError && error.providerStatus === 400
        ? new NotConnected('shopify')
        : error
    })
  })
}

/** Runs a query or mutation of the Admin API. It throws `NotConnected` when Shopify no longer takes the sign-in. */
export async function callShopify<Data>(
  account: ShopifyAccount,
  query: string,
  variables: object = {},
): Promise<Data> {
  for (let retries = 0; ; retries++) {
    const { data, errors } = await accessTokenOf(account)
      .then((token) =>
        callProvider<
          Pick<FetchResponseBody<Data>, 'data'> & {
            errors?: { message: string; extensions?: { code?: string } }[]
          }
        >(account.backend, 'shopify', `/admin/api/${API_VERSION}/graphql.json`, {
          accountUrl: `https://${account.shop}`,
          headers: { 'x-shopify-access-token': token },
          json: { query, variables },
        }),
      )
      .catch((error: unknown) => {
        throw error instanceof ProviderError && error.providerStatus === 401
          ? new NotConnected('shopify')
          : error
      })
    const [error] = errors ?? []
    if (data && !error) return data
    const code = error?.extensions?.code
    // It may have done what it was asked.
    if (!error || code === 'INTERNAL_SERVER_ERROR')
      throw new ProviderError(
        'provider_unreachable',
        'Shopify does not work at the moment. Please try again.',
      )
    if (code !== 'THROTTLED') throw new ProviderError('provider_refused', `Shopify refused: ${error.message}`)
    if (retries === THROTTLED_RETRIES)
      throw new ProviderError('provider_unreachable', 'Shopify is busy. Please try again.')
    await wait(2000)
  }
}
