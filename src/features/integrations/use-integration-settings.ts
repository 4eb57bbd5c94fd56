import type { QueryClient } from '@tanstack/react-query'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { getIntegrationSettings } from '@/services/settings/store-settings-service'
import { connectorStatuses } from './connector-statuses'

/** What a connector's writes invalidate. The till reads under the same key. */
export const INTEGRATION_SETTINGS_KEY = ['integration-settings']

/** For what a card reads from its provider: a failure may mean that the sign-in has expired and the store is disconnected. */
export async function orReadSettings<Answer>(
  client: QueryClient,
  storeId: string,
  answer: Promise<Answer>,
): Promise<Answer> {
  try {
    return await answer
  } catch (error) {
    void client.invalidateQueries({ queryKey: [storeId, ...INTEGRATION_SETTINGS_KEY] })
    throw error
  }
}

/** The open store's connectors. Until `isLoaded` the statuses are empty and say nothing about the store. */
export function useIntegrationSettings() {
  const { storeId, storeName, hasStore, isLoading } = useCurrentStore()
  const { data, error, refetch } = useStoreQuery(INTEGRATION_SETTINGS_KEY, getIntegrationSettings)
  return {
    storeId,
    storeName: storeName || 'Your Store',
    hasStore,
    storeLoading: isLoading,
    isLoaded: data !== undefined,
    row: data?.[0],
    ...connectorStatuses(data?.[0]),
    error: error && getErrorMessage(error, 'Failed to load integration settings'),
    reload: async () => void (await refetch()),
  }
}
