/*
 * Sends the start, callback and disconnect requests of a channel's connection to the
 * 'channel-oauth' connector.
 */
import { callConnector } from '../../call-connector'

/**
 * useChannelReturn sends this again with the code, so both ends have to use the same address.
 */
export const redirectUri = () => `${location.origin}/settings/sales-channels`

/**
 * `fields` are spread last, so a key named `action` or `store_id` in them would win.
 */
const ask = <Answer>(storeId: string, action: string, fields: object) =>
  callConnector<Answer>(storeId, 'channel-oauth', { action, store_id: storeId, ...fields })

/** Leaves the app for the provider's consent page. */
export async function startConnection(storeId: string, fields: { provider: string; shop?: string }) {
  const { consent_url } = await ask<{ consent_url?: string }>(storeId, 'start', {
    ...fields,
    redirect_uri: redirectUri(),
  })
  if (!consent_url) throw new Error('No consent URL returned.')
  location.assign(consent_url)
}

export const finishConnection = (storeId: string, fields: { provider: string; [name: string]: unknown }) =>
  ask(storeId, 'callback', fields)

export const disconnectChannel = (storeId: string, provider: string) =>
  ask(storeId, 'disconnect', { provider })
