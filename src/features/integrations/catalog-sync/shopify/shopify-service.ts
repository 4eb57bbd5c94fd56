/*
 * Holds the connector calls for a Shopify import: start the consent, complete it, test the
 * connection and choose the synced location. They share ask, which adds the action, provider,
 * target and store to the request. Connecting spans two page loads, with startShopifyConnect
 * before Shopify's page and completeShopifyConnect after it.
 */
import { callConnector } from '../../call-connector'
import { PENDING_KEY } from './shopify-return'

export interface ShopifyLocation {
  id: string
  name: string
}

export interface ShopifyTestAnswer {
  ok: boolean
  shop?: string
  shop_domain?: string
  error?: string
  capabilities?: Record<string, boolean>
  locations?: ShopifyLocation[]
}

const ask = <Answer>(storeId: string, action: string, fields: object, fallback: string) =>
  callConnector<Answer>(
    storeId,
    'channel-oauth',
    { action, provider: 'shopify', target: 'ingestion', store_id: storeId, ...fields },
    { fallback, skipLog: true },
  )

/** Sends the window to the shop's consent page. */
export async function startShopifyConnect(
  storeId: string,
  { shop, ...pending }: { shop: string; default_category: string; sync_frequency_hours: number },
): Promise<void> {
  // Written before the window leaves, because the return is handled by a fresh page load with no
  // memory of the form. The shop is left out; the return brings it.
  sessionStorage.setItem(PENDING_KEY, JSON.stringify(pending))
  const redirect_uri = `${location.origin}/settings/catalog-sync`
  const { consent_url } = await ask<{ consent_url?: string }>(
    storeId,
    'start',
    { shop, redirect_uri },
    'Failed to start Shopify connect.',
  )
  if (!consent_url) throw new Error('No consent URL returned.')
  location.assign(consent_url)
  // Pending while the page unloads, and over when Back restores it from the browser's cache.
  await new Promise((restored) => addEventListener('pageshow', restored, { once: true }))
}

export const completeShopifyConnect = (storeId: string, returned: object) =>
  ask<{ locations: ShopifyLocation[] }>(storeId, 'callback', returned, 'Could not complete the connection.')

/**
 * A failed request becomes an answer with ok false instead of a rejection. The dialog can thus
 * show the message and offer to reconnect in the same way as for a test that the server answered
 * negatively.
 */
export const testShopifyConnection = (storeId: string, sourceId: string) =>
  ask<ShopifyTestAnswer>(storeId, 'test_connection', { source_id: sourceId }, 'Test failed').catch(
    (error: Error): ShopifyTestAnswer => ({ ok: false, error: error.message }),
  )

export const setSyncedLocation = (
  storeId: string,
  { sourceId, id, name }: ShopifyLocation & { sourceId: string },
) =>
  ask(
    storeId,
    'set_synced_location',
    { source_id: sourceId, location_id: id, location_name: name },
    'Try again.',
  )
