// @vitest-environment happy-dom
import { expect, test } from 'vitest'
import type { Store } from '@/foundation/backend/records'
import { readLocal, writeLocal } from '@/foundation/runtime/local-storage'
import { readOpenStoreId, refreshOpenStore, rememberOpenStore } from './open-store'

const store = (id: string) => ({ id, store_name: id }) as Store

test('a late answer leaves new tabs the store that was opened since in another tab', () => {
  rememberOpenStore(store('harbour'))
  // Plays the other tab: local storage is common to all tabs, while this tab's session storage
  // still holds harbour.
  writeLocal('current_store', 'hillside')
  // The last opened store is now hillside, so only this tab's own entry is rewritten.
  refreshOpenStore(store('harbour'))
  expect(readLocal('current_store')).toBe('hillside')
  expect(readOpenStoreId()).toBe('harbour')
})
