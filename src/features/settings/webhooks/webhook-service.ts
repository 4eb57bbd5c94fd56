/*
 * Reads and writes one store's webhook endpoints, events and deliveries. Plain reads, edits and
 * deletions go straight to the tables, while creating an endpoint, retrying an event and sending a
 * test go through the webhooks-admin edge function by way of callAdmin. Both routes await
 * setStoreContext before the request and also pass the store id along in the filter or body. The
 * query builders at the end wrap the reads for React Query under keys that begin with the store id
 * and 'webhooks', so that shared prefix matches endpoints, stats, events and deliveries alike.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient, DEFAULT_QUERY_CAP, setStoreContext } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { filterProduction } from '@/foundation/backend/production'
import type { Row } from '@/foundation/backend/records'
import { unwrap, unwrapPage } from '@/foundation/backend/unwrap'

/**
 * The two omitted columns are also absent from WEBHOOK_ENDPOINT_COLUMNS. Change the type and that
 * list together, or the type will promise fields that the queries do not select.
 */
export type WebhookEndpoint = Omit<Row<'webhook_endpoints'>, 'deleted_at' | 'secret_vault_id'>
export type WebhookEvent = Row<'webhook_events'>
export type WebhookDelivery = Row<'webhook_deliveries'>
export type EndpointValues = Pick<WebhookEndpoint, 'url' | 'events' | 'enabled'>

/**
 * The optional fields let a caller build a failed result from an error message alone, as the test
 * dialog does.
 */
export interface WebhookTestResult {
  success: boolean
  status_code?: number | null
  response_body?: string | null
  event_id?: string
}

const WEBHOOK_ENDPOINT_COLUMNS = `id, store_id, url, events, enabled, metadata, last_success_at, last_failure_at,
  consecutive_failures, disabled_reason, disabled_at, created_at, updated_at`

/**
 * Shared path for the edge function actions. The body names the action, and the store id is added
 * last, so it overrides any store_id inside the body.
 */
async function callAdmin<Reply>(storeId: string, body: Record<string, unknown>): Promise<Reply> {
  await setStoreContext(storeId)
  try {
    // The await matters: returning the bare promise would let a rejection escape this try block,
    // and the readable message below would never be built.
    return await invokeEdgeFunction<Reply>('webhooks-admin', { ...body, store_id: storeId })
  } catch (error) {
    // Callers can show this message directly, and the original error stays reachable as the cause.
    throw new Error(getEdgeErrorMessage(error, 'Request failed'), { cause: error })
  }
}

export const webhookEndpointService = {
  async list(storeId: string): Promise<WebhookEndpoint[]> {
    // The context is set first and awaited, then the query filters by store as well. Endpoints
    // with a deleted_at are left out, which is how remove makes them disappear from this list.
    await setStoreContext(storeId)
    const response = await backendClient
      .from('webhook_endpoints')
      .select(WEBHOOK_ENDPOINT_COLUMNS)
      .eq('store_id', storeId)
      .is('deleted_at', null)
      .order('created_at', { ascending: false })
      .limit(DEFAULT_QUERY_CAP)
    return unwrap(response, 'list endpoints')
  },

  /** Only this reply ever holds the signing secret. Sent again with the same `id`, it is still one endpoint. */
  async create(storeId: string, values: EndpointValues & { id: string }) {
    type Reply = { endpoint: WebhookEndpoint & { signing_secret?: string } }
    return (await callAdmin<Reply>(storeId, { action: 'create', ...values })).endpoint
  },

  /** Enabling an endpoint also clears its failure state. */
  async update(
    storeId: string,
    { id, ...changes }: Partial<EndpointValues> & { id: string },
  ): Promise<WebhookEndpoint> {
    await setStoreContext(storeId)
    // When enabled is false or left out, this value is falsy and spreading it adds nothing, so the
    // failure state stays. With enabled true, consecutive_failures goes back to 0 and both
    // disabled fields to null in the same update.
    const rearmed = changes.enabled && { consecutive_failures: 0, disabled_reason: null, disabled_at: null }
    const response = await backendClient
      .from('webhook_endpoints')
      .update({ ...changes, ...rearmed, updated_at: new Date().toISOString() })
      .match({ id, store_id: storeId })
      .select(WEBHOOK_ENDPOINT_COLUMNS)
      .single()
    return unwrap(response, 'update endpoint')
  },

  // A soft delete: the row stays and gets a deleted_at time, which list filters on. Asking for a
  // single id back turns a match of no rows into an error response instead of a silent success.
  async remove(storeId: string, id: string): Promise<void> {
    await setStoreContext(storeId)
    const response = await backendClient
      .from('webhook_endpoints')
      .update({ deleted_at: new Date().toISOString() })
      .match({ id, store_id: storeId })
      .select('id')
      .single()
    unwrap(response, 'delete endpoint')
  },

  async deliveryStats(storeId: string, id: string) {
    await setStoreContext(storeId)
    // Asks for an exact count with head set, so no delivery rows are transferred. An empty filter
    // counts all of the endpoint's deliveries.
    const count = async (filter: { success?: boolean }) => {
      const deliveries = backendClient.from('webhook_deliveries').select('id', { count: 'exact', head: true })
      return unwrapPage(await deliveries.match({ ...filter, endpoint_id: id, store_id: storeId })).total
    }
    // The two counts run side by side and the failures are derived: 12 in total with 9 successful
    // gives 3 failed.
    const [total, successful] = await Promise.all([count({}), count({ success: true })])
    return { total, successful, failed: total - successful }
  },
}

const webhookEventService = {
  async list(
    storeId: string,
    { type, limit = 50 }: { type?: string; limit?: number },
  ): Promise<WebhookEvent[]> {
    // A missing or empty type adds no type filter, so events of all types come back, newest first,
    // up to 50 unless the caller sets another limit.
    await setStoreContext(storeId)
    const response = await filterProduction(backendClient.from('webhook_events').select('*'))
      .match({ store_id: storeId, ...(type && { type }) })
      .order('created_at', { ascending: false })
      .limit(limit)
    return unwrap(response, 'list events')
  },

  async deliveries(storeId: string, eventId: string): Promise<WebhookDelivery[]> {
    await setStoreContext(storeId)
    // Ascending attempt numbers, so the first attempt comes first.
    const response = await backendClient
      .from('webhook_deliveries')
      .select('*')
      .match({ event_id: eventId, store_id: storeId })
      .order('attempt_number')
      .limit(DEFAULT_QUERY_CAP)
    return unwrap(response, 'get event')
  },
}

export const webhookActionService = {
  retryEvent: (storeId: string, event: WebhookEvent) =>
    callAdmin(storeId, { action: 'retry', event_id: event.id }),

  sendTest: (storeId: string, { endpointId, type }: { endpointId: string; type: string }) =>
    callAdmin<WebhookTestResult>(storeId, { action: 'test', endpoint_id: endpointId, event_type: type }),
}

// Deliveries happen in the background, so nothing here stays fresh.
const liveQuery = <Data>(storeId: string, key: string[], queryFn: () => Promise<Data>) =>
  queryOptions({ queryKey: [storeId, 'webhooks', ...key], queryFn, staleTime: 0 })

export const endpointsQuery = (storeId: string) =>
  liveQuery(storeId, ['endpoints'], () => webhookEndpointService.list(storeId))

export const deliveryStatsQuery = (storeId: string, endpointId: string) =>
  liveQuery(storeId, ['stats', endpointId], () => webhookEndpointService.deliveryStats(storeId, endpointId))

/**
 * The type is part of the key, so each event filter has its own cache entry and switching filters
 * does not overwrite another one's rows.
 */
export const eventsQuery = (storeId: string, type: string) =>
  liveQuery(storeId, ['events', type], () => webhookEventService.list(storeId, { type }))

export const deliveriesQuery = (storeId: string, eventId: string) =>
  liveQuery(storeId, ['deliveries', eventId], () => webhookEventService.deliveries(storeId, eventId))
