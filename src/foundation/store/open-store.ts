import type { Store } from '@/foundation/backend/records'
import {
  namespacedKey,
  readLocal,
  removeLocal,
  storageNamespace,
  writeLocal,
} from '@/foundation/runtime/local-storage'
import { readStoredUser } from '@/foundation/users/stored-user'

/** Two tabs can have two stores open; a new tab begins with the one that was opened, or followed a link, last. */
const TAB_KEY = namespacedKey(storageNamespace(), 'open_store')

interface OpenInTab {
  /** A tab that slept through a sign-out keeps its store, which isn't the next person's. */
  userId: string | undefined
  store: Store
}

function readTab(): OpenInTab | null {
  try {
    const open: OpenInTab | null = JSON.parse(sessionStorage.getItem(TAB_KEY) ?? 'null')
    return open?.store.id ? open : null
  } catch {
    return null
  }
}

function readOwnTab(): Store | null {
  const open = readTab()
  return open && open.userId === readStoredUser()?.id ? open.store : null
}

/** While the browser has a tab unloaded, it hears of no sign-in beside it, and then opens for whoever signed in last. */
export function wasSomebodyElsesTab(): boolean {
  const open = readTab()
  return open !== null && open.userId !== readStoredUser()?.id
}

/** The open store as it was last read; throws where its record is damaged. */
export function readOpenStore(): Store | null {
  const inTab = readOwnTab()
  if (inTab) return inTab
  const open: Store | null = JSON.parse(readLocal('current_store_data') ?? 'null')
  return readLocal('current_store') && open?.id ? open : null
}

export const readOpenStoreId = (): string | null => readOwnTab()?.id ?? readLocal('current_store')

function rememberForNewTabs(store: Store): void {
  writeLocal('current_store', store.id)
  // Stays after a sign-out: a shop's till is that shop's, also for those who work in another one, too.
  writeLocal('last_store', store.id)
  writeLocal('current_store_data', JSON.stringify(store))
}

/** The tab that a link is about to open begins with this one's store, also where another tab has switched since. */
export function shareOpenStore({ target }: Event): void {
  const store = target instanceof Element && target.closest('a') ? readOwnTab() : null
  if (store && store.id !== readLocal('current_store')) rememberForNewTabs(store)
}

/** Somebody has opened the store in this tab. */
export function rememberOpenStore(store: Store): void {
  rememberForNewTabs(store)
  rememberInTab(store)
}

/** The open store's record has been read again, which may end after another tab has opened another store. */
export function refreshOpenStore(store: Store): void {
  const last = readLocal('current_store')
  if (!last || last === store.id) rememberForNewTabs(store)
  rememberInTab(store)
}

function rememberInTab(store: Store): void {
  const open: OpenInTab = { userId: readStoredUser()?.id, store }
  try {
    sessionStorage.setItem(TAB_KEY, JSON.stringify(open))
  } catch {}
}

export function forgetOpenStore(): void {
  removeLocal('current_store', 'current_store_data')
  try {
    sessionStorage.removeItem(TAB_KEY)
  } catch {}
}
