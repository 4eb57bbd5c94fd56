import { queryOptions } from '@tanstack/react-query'
import { setStoreContext } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { QUICKBOOKS_STORE_KEY } from '../oauth-return'
import { goToConsent } from '../oauth-service'
import { orReadSettings } from '../use-integration-settings'
import type { AccountMapping, AccountMappingItem } from './account-mapping'

export const QUEUE_KEY = ['quickbooks', 'queue']
export const MAPPING_KEY = ['quickbooks', 'mapping']

async function ask<Answer>(storeId: string, action: string, { skipLog = false, fields = {} } = {}) {
  await setStoreContext(storeId)
  return invokeEdgeFunction<Partial<Answer>>(
    'quickbooks',
    { action, store_id: storeId, ...fields },
    { skipLog },
  )
}

export async function startQuickBooksConnect(storeId: string): Promise<void> {
  await setStoreContext(storeId)
  sessionStorage.setItem(QUICKBOOKS_STORE_KEY, storeId)
  await goToConsent('quickbooks', storeId)
}

export const disconnectQuickBooks = (storeId: string) => ask(storeId, 'disconnect')

export const queueQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...QUEUE_KEY],
    queryFn: async () => {
      const { queue = {}, problem = null } = await ask<{
        queue: Record<string, number>
        problem: string | null
      }>(storeId, 'status', { skipLog: true })
      return { queue, problem }
    },
    gcTime: 0,
  })

export const mappingQuery = (storeId: string) =>
  queryOptions({
    queryKey: [storeId, ...MAPPING_KEY],
    queryFn: async ({ client }): Promise<AccountMapping> => {
      const answer = ask<AccountMapping>(storeId, 'suggest_map', { skipLog: true })
      const { accounts = [], qbo_accounts = [] } = await orReadSettings(client, storeId, answer)
      return { accounts, qbo_accounts }
    },
    // The next connection may be to another company.
    gcTime: 0,
    retry: false,
  })

export async function saveMapping(storeId: string, mappings: AccountMappingItem[]): Promise<string> {
  const { saved = 0 } = await ask<{ saved: number }>(storeId, 'save_map', { fields: { mappings } })
  return `Saved ${saved} account mappings.`
}

export async function testQuickBooks(storeId: string): Promise<string> {
  const { ok, account_count } = await ask<{ ok: boolean; account_count: number }>(storeId, 'test', {
    skipLog: true,
  })
  if (ok !== true) throw new Error('Test failed')
  return `Connection healthy — reads ${account_count} accounts from your QuickBooks company.`
}

export async function syncQuickBooksNow(storeId: string): Promise<string> {
  const { sent = 0, skipped = 0, failed = 0 } = await ask<Record<string, number>>(storeId, 'sync_now')
  return `Synced now — ${sent} sent, ${skipped} skipped, ${failed} failed.`
}
