import type { Store } from '@/foundation/backend/records'
import { readLocal } from '@/foundation/runtime/local-storage'

/** The store that was open last in this browser; throws where its record is damaged. */
export function readOpenStore(): Store | null {
  const open: Store | null = JSON.parse(readLocal('current_store_data') ?? 'null')
  return readLocal('current_store') && open?.id ? open : null
}
