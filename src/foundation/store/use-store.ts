import { createContext, use } from 'react'
import type { Store } from '@/foundation/backend/records'
import type { AuthUser } from '@/foundation/users/auth-user'

export interface StoreState {
  currentStore: Store | null
  stores: Store[]
  isLoading: boolean
  error: string | null
  isInitialized: boolean
  /** A load from the backend has begun since the last reset. */
  hasTriedToLoad: boolean
  /** The store that was open until the person could no longer work there. */
  lostStore: Store | null
}

export interface StoreContextValue extends Omit<StoreState, 'hasTriedToLoad'> {
  state: StoreState
  switchStore(store: Store): Promise<void>
  addStore(store: Store): void
  updateStore(store: Store): void
  /** Applies a saved row without a toast, and caches it for the next start. */
  replaceStore(store: Store): void
  removeStore(storeId: string): void
  refreshStores(user?: AuthUser): Promise<void>
  /** Reads the stores anew while the person works, and closes the open one if it is no longer theirs. */
  reloadStores(user: AuthUser): Promise<void>
  resetStores(): void
  clearError(): void
}

export const StoreContext = createContext<StoreContextValue | null>(null)

export function useStore(): StoreContextValue {
  const context = use(StoreContext)
  if (!context) throw new Error('useStore must be used within a StoreProvider')
  return context
}

/** The open store, or nulls while there is none. */
export function useCurrentStore() {
  const { currentStore: store, isLoading, error, isInitialized } = useStore()
  return {
    store,
    storeId: store?.id ?? null,
    storeName: store?.store_name ?? null,
    storeCode: store?.store_code ?? null,
    isLoading,
    error,
    isInitialized,
    hasStore: store !== null,
  }
}

/** The open store's id, for pages whose route asks for a permission: those never render without a store. */
export function useStoreId(): string {
  const { currentStore } = useStore()
  if (!currentStore)
    throw new Error('useStoreId needs an open store; use useCurrentStore where there may be none')
  return currentStore.id
}

export function useStoreSwitcher() {
  const { currentStore, stores: allStores, switchStore, isLoading, error } = useStore()
  const stores = allStores.filter((store) => store.is_active)
  const open = async (store: Store | undefined, soughtName: string) => {
    if (!store) throw new Error(`Store with ${soughtName} not found`)
    await switchStore(store)
  }
  return {
    currentStore,
    stores,
    allStores,
    switchToStore: (storeId: string) =>
      open(
        allStores.find(({ id }) => id === storeId),
        `ID ${storeId}`,
      ),
    switchToStoreByCode: (code: string) =>
      open(
        allStores.find(({ store_code }) => store_code === code),
        `code ${code}`,
      ),
    switchStore,
    isLoading,
    error,
    hasMultipleStores: stores.length > 1,
  }
}

/** Whether a code or a name is free among the person's own stores. */
export function useStoreValidation() {
  const { stores } = useStore()
  const isFree = (column: 'store_code' | 'store_name') => (value: string, exceptId?: string) =>
    !stores.some((store) => store.id !== exceptId && store[column].toLowerCase() === value.toLowerCase())
  return { validateStoreCode: isFree('store_code'), validateStoreName: isFree('store_name') }
}
