/*
 * Keeps the user's stores and the open one in a keeper outside React, and hands them to the page
 * through a context. The keeper starts from what the browser remembers, so a known store shows at
 * once, and a load then brings the list up to date. Every new state passes through `change`, which
 * points the backend client at the open store before it renders. The operations also write the
 * store and the list to local storage, from which the next page starts.
 */
import { type ReactNode, useEffect, useMemo, useState } from 'react'
import { isSuperAdminWildcardActive, setGlobalStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage, isNetworkError } from '@/foundation/backend/backend-errors'
import type { Store } from '@/foundation/backend/records'
import { readLocal, removeLocal, writeLocal } from '@/foundation/runtime/local-storage'
import {
  forgetOpenStore,
  readOpenStore,
  readOpenStoreId,
  refreshOpenStore,
  rememberOpenStore,
  shareOpenStore,
} from '@/foundation/store/open-store'
import { forgetUserStores, getCurrentUserStores } from '@/foundation/store/store-service'
import { StoreContext, type StoreState } from '@/foundation/store/use-store'
import type { AuthUser } from '@/foundation/users/auth-user'
import { readStoredUser } from '@/foundation/users/stored-user'
import { toast } from '@/ui/toast'

const FIRST_LOAD_DELAY_MS = 500

const EMPTY: StoreState = {
  currentStore: null,
  stores: [],
  isLoading: false,
  error: null,
  isInitialized: false,
  hasTriedToLoad: false,
  lostStore: null,
}

/** The store that was open last, so that the page need not wait for the backend. */
function restoredState(): StoreState {
  // Damaged JSON in either entry ends in the loading state below, as if nothing were remembered.
  try {
    const open = readOpenStore()
    if (open) {
      // Without a remembered list, the open store alone serves as one.
      const stores: Store[] = JSON.parse(readLocal('all_stores_data') ?? 'null') ?? [open]
      return { ...EMPTY, currentStore: open, stores, isInitialized: true }
    }
  } catch (error) {
    console.error('❌ Error reading cached store data:', error)
  }
  return { ...EMPTY, isLoading: true }
}

const rememberList = (stores: Store[]) => writeLocal('all_stores_data', JSON.stringify(stores))

const withId = (stores: Store[], id: string | null | undefined) => stores.find((store) => store.id === id)

const replaced = (stores: Store[], store: Store) => stores.map((one) => (one.id === store.id ? store : one))

/** Holds the stores and which of them is open; `show` renders every new state. */
function createStoreKeeper(show: (state: StoreState) => void) {
  // A plain variable, so that an operation resuming after an `await` sees the latest state and not
  // that of an old render.
  let state = restoredState()
  /** The load in flight; a reset discards it. */
  let running: symbol | null = null
  // Before anything renders, so that the children's first requests are already scoped to the
  // restored store.
  if (state.currentStore) setGlobalStoreContext(state.currentStore.id)

  function change(next: Partial<StoreState>) {
    const before = state.currentStore?.id
    state = { ...state, ...next }
    const open = state.currentStore?.id
    // At once, so that the next request already goes to the new store.
    if (open !== before && !isSuperAdminWildcardActive()) setGlobalStoreContext(open ?? null)
    show(state)
  }

  /** Where no store is open, it opens the one last used in this browser, else the preferred one, else the first. */
  async function load(user: AuthUser | undefined, preferredId?: string | null) {
    // Marks this load as the current one. A later load or a reset changes `running`, and this one
    // then drops its answer, its failure and its closing state change.
    const mine = Symbol('load')
    running = mine
    change({ hasTriedToLoad: true })
    try {
      const stores = await getCurrentUserStores(user)
      if (running !== mine) return
      rememberList(stores)
      // A store that was open is only looked up again by its id. If the new list lacks it, no
      // other opens in its place: it is kept as `lostStore`, and opens again if a later load finds
      // it.
      const before = state.currentStore ?? state.lostStore
      const currentStore =
        (before
          ? withId(stores, before.id)
          : (withId(stores, readOpenStoreId()) ??
            withId(stores, readLocal('last_store')) ??
            withId(stores, preferredId) ??
            stores[0])) ?? null
      // Reading the same store again must not undo a choice made meanwhile in another tab, which
      // `refreshOpenStore` respects; a first choice counts as opening.
      if (currentStore) (before ? refreshOpenStore : rememberOpenStore)(currentStore)
      else forgetOpenStore()
      change({ stores, currentStore, lostStore: currentStore ? null : before, error: null })
    } catch (failure) {
      if (running === mine) throw failure
    } finally {
      // Runs before the caller's `catch`, so the error is set once loading has ended.
      if (running === mine) {
        running = null
        change({ isLoading: false, isInitialized: true })
      }
    }
  }

  async function firstLoad() {
    // A load that began during the start delay makes this one needless.
    if (running) return
    const user = readStoredUser()
    if (!user) return change({ hasTriedToLoad: true, isLoading: false, isInitialized: true })
    try {
      await load(user)
    } catch {
      change({ error: 'Failed to load stores' })
    }
  }

  async function loadFor(user?: AuthUser) {
    change({ isLoading: true, error: null })
    try {
      await load(user, user?.store_id)
    } catch (failure) {
      const error = getErrorMessage(failure, 'Failed to load stores')
      change({ error })
      // A server out of reach is reported for the whole page.
      if (!isNetworkError(failure) && !error.includes('Auth session missing')) {
        toast({ title: 'Error loading stores', description: error, variant: 'destructive' })
      }
    }
  }

  return {
    state: () => state,
    firstLoad,
    operations: {
      async refreshStores(user?: AuthUser) {
        if (running) return
        if (!user) {
          // Without a user it loads once at most, since `load` sets `hasTriedToLoad` before it
          // asks.
          if (!state.hasTriedToLoad) await loadFor()
          return
        }
        const storedUser = readStoredUser()
        const same = storedUser !== null && (storedUser.email === user.email || storedUser.id === user.id)
        // The stored user's stores are already here, so repeated calls cost no request.
        if (same && state.hasTriedToLoad && state.stores.length > 0 && state.currentStore) return
        await loadFor(user)
      },

      async reloadStores(user: AuthUser) {
        forgetUserStores()
        // What can't be read now is read by the next page.
        await load(user).catch(() => undefined)
      },

      async switchStore(store: Store) {
        // `replaced` swaps a store that is in the list and adds none. The list is written further
        // down, from the state that this line sets.
        change({ currentStore: store, lostStore: null, stores: replaced(state.stores, store) })
        // Also where the same store was open: choosing one ends the all-stores mode.
        setGlobalStoreContext(store.id)
        rememberOpenStore(store)
        rememberList(state.stores)
        toast({ title: 'Store switched', description: `Switched to ${store.store_name}` })
      },

      addStore(store: Store) {
        change({ stores: [...state.stores, store] })
        toast({ title: 'Store added', description: `${store.store_name} has been added successfully` })
      },

      updateStore(store: Store) {
        const open = state.currentStore?.id === store.id ? store : state.currentStore
        change({ stores: replaced(state.stores, store), currentStore: open })
        toast({ title: 'Store updated', description: `${store.store_name} has been updated successfully` })
      },

      // Unlike `updateStore`, this also renews the remembered record and list, and shows no toast.
      replaceStore(store: Store) {
        const isOpen = state.currentStore?.id === store.id
        change({ stores: replaced(state.stores, store), ...(isOpen && { currentStore: store }) })
        forgetUserStores()
        if (isOpen) refreshOpenStore(store)
        rememberList(state.stores)
      },

      removeStore(storeId: string) {
        const removed = withId(state.stores, storeId)
        // Read before `change`, which clears the open store. `lostStore` isn't set here, so the
        // next load may open another store.
        const wasOpen = state.currentStore?.id === storeId
        change({
          stores: state.stores.filter(({ id }) => id !== storeId),
          currentStore: wasOpen ? null : state.currentStore,
        })
        if (removed) toast({ title: 'Store removed', description: `${removed.store_name} has been removed` })
        if (wasOpen) forgetOpenStore()
        rememberList(state.stores)
      },

      resetStores() {
        // Makes a load in flight drop its answer, which would otherwise bring the stores back
        // after the reset.
        running = null
        forgetUserStores()
        // Needed besides `change`, which leaves the context alone in the all-stores mode or when
        // no store was open.
        setGlobalStoreContext(null)
        forgetOpenStore()
        removeLocal('all_stores_data')
        change(EMPTY)
      },

      clearError() {
        change({ error: null, isLoading: false })
      },
    },
  }
}

/** Provides the user's stores and the current one, and scopes every request to it. */
export function StoreProvider({ children }: { children: ReactNode }) {
  // `setState` is declared on the next line; that works because the keeper doesn't call back while
  // it is being created.
  const [keeper] = useState(() => createStoreKeeper((next) => setState(next)))
  const [state, setState] = useState(keeper.state)

  useEffect(() => {
    const timer = setTimeout(keeper.firstLoad, FIRST_LOAD_DELAY_MS)
    return () => clearTimeout(timer)
  }, [keeper])

  useEffect(() => {
    // Before the click: the right button's menu opens tabs, too.
    for (const press of ['pointerdown', 'keydown']) document.addEventListener(press, shareOpenStore, true)
    // The capture flag must match the one given when adding, or the listeners would stay.
    return () => {
      for (const press of ['pointerdown', 'keydown'])
        document.removeEventListener(press, shareOpenStore, true)
    }
  }, [])

  // The operations never change, so consumers get a new value only with a new state.
  const value = useMemo(() => {
    const { hasTriedToLoad: _, ...shown } = state
    return { state, ...shown, ...keeper.operations }
  }, [state, keeper])
  return <StoreContext value={value}>{children}</StoreContext>
}
