import { type ReactNode, startTransition, useEffect, useMemo, useState } from 'react'
import { useNavigate } from 'react-router'
import {
  type Credentials,
  DEACTIVATED,
  type LoginResult,
  loginWithPassword,
  readUser,
  signOutSession,
} from '@/foundation/auth/auth-service'
import { readLinkSession } from '@/foundation/auth/link-session'
import { clearPermissionCache } from '@/foundation/auth/permission-cache'
import { AuthContext, type AuthContextValue, type AuthState } from '@/foundation/auth/use-auth'
import { backendClient, SESSION_KEY } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { appQueryClient } from '@/foundation/backend/query-client'
import {
  clearLocal,
  readLocal,
  removeLocal,
  shareOwnEntries,
  writeLocal,
} from '@/foundation/runtime/local-storage'
import { wasSomebodyElsesTab } from '@/foundation/store/open-store'
import { useStore } from '@/foundation/store/use-store'
import { type AuthUser, getUserRoleInStore, hasPermission, isStoreOwner } from '@/foundation/users/auth-user'
import { readStoredUser } from '@/foundation/users/stored-user'
import { toast } from '@/ui/toast'
import { isReloadGuarded } from '@/ui/use-unsaved-changes-guard'

const USER_TTL_MS = 60_000

type RefreshStores = (user?: AuthUser) => Promise<void>

interface Surroundings {
  show: (state: AuthState) => void
  /** Given a path, signing in leads back to it. */
  openSignIn: (from?: string) => void
  resetStores: () => void
  reloadStores: (user: AuthUser) => Promise<void>
  refreshStores?: RefreshStores
  isPublicPage?: (pathname: string) => boolean
}

const stateOf = (user: AuthUser | null): AuthState => ({
  user,
  isAuthenticated: user !== null,
  isLoading: false,
  error: null,
  isInitialized: true,
  isExpired: false,
})

/** The same for rows that differ only in when the person was last seen. */
const fingerprint = (user: AuthUser) =>
  JSON.stringify(user, (name, value) => (/_at$|^last_active$/.test(name) ? undefined : value))

/** What is typed there signs somebody in: it needs no session, and leads on by itself. */
const isSignInPage = () => /\/login$/.test(location.pathname)

/** Its links are mailed to people who have no account yet, and may open where a colleague's session has ended. */
const isOpenToAnybody = () =>
  /^\/(join|register\/owner|supplier-register|accept-invite|agency\/accept|forgot-password|unsubscribe|credit-offer|transaction-lookup)\b/.test(
    location.pathname,
  )

const markSession = () => writeLocal('session', 'established')

/** Holds the auth state; `show` renders every change. */
function createSessionKeeper({
  show,
  openSignIn,
  resetStores,
  reloadStores,
  refreshStores,
  isPublicPage,
}: Surroundings) {
  let state = stateOf(readLocal('session') ? readStoredUser() : null)
  // Left by a window that was closed while signing out; the auth client may still find the session, and mark it again.
  if (!state.user) removeLocal('user', 'session')
  let signingOut = false
  let signingInAgain = false
  let userReadAt = 0

  function change(next: Partial<AuthState>) {
    state = { ...state, ...next }
    show(state)
  }

  /** The next user must not see the previous one's cached data. */
  function changeUser(user: AuthUser | null) {
    if (user?.id !== state.user?.id) {
      appQueryClient.clear()
      resetStores()
    }
    change(stateOf(user))
  }

  function leave(hasExpired = false) {
    // A tab that slept learns only now of a sign-out, and somebody else may have signed in since.
    if (readStoredUser()?.id === state.user?.id) removeLocal('user')
    // By this mark the person's other tabs, which hear of it later, tell an expiry from a sign-out.
    if (!hasExpired && !readStoredUser()) removeLocal('session')
    // Rendered again while the sign-in page is on its way, the old page's guard would save it as the return URL.
    if (!state.user) return
    changeUser(null)
    backendClient.resume()
  }

  /** Batched with the redirect to sign-in, or the old page's guard would save it as the return URL. */
  function leaveForSignIn(from?: string) {
    startTransition(() => {
      leave(from !== undefined)
      resetStores()
      openSignIn(from)
    })
  }

  /** Signing in leads back. Where something may have been typed, the page stays behind the sign-in. */
  function expire() {
    // A reset link has confirmed the address, which ended this session: its page needs none.
    if (readLinkSession()?.isRecovery || isOpenToAnybody() || isPublicPage?.(location.pathname))
      return leave(true)
    // Without the mark, the person has signed out in another tab: only what would be lost stays, and the next may be another.
    const hasSignedOut = !readLocal('session')
    const isKept = hasSignedOut ? isReloadGuarded() : navigator.userActivation?.hasBeenActive
    if (state.user && isKept && !isSignInPage()) {
      backendClient.pause()
      return change({ isExpired: true })
    }
    leaveForSignIn(hasSignedOut ? undefined : location.pathname + location.search)
    toast({ title: 'Session expired', description: 'Please sign in again to continue.' })
  }

  function goOn() {
    // Signing out in another tab has cleared it.
    writeLocal('user', JSON.stringify(state.user))
    markSession()
    backendClient.resume()
    change({ isExpired: false })
    void appQueryClient.invalidateQueries()
  }

  async function endDeactivated() {
    signingOut = true
    await backendClient.forgetSession().catch(() => undefined)
    startTransition(() => {
      leave()
      openSignIn()
      change({ error: DEACTIVATED })
    })
    signingOut = false
  }

  /** Stores and roles are given and taken while people stay signed in. */
  async function refreshUser(id: string) {
    userReadAt = Date.now()
    const user = await readUser(id)
    if (state.user?.id !== id || fingerprint(user) === fingerprint(state.user)) return
    if (user.status !== 'active') return endDeactivated()
    writeLocal('user', JSON.stringify(user))
    clearPermissionCache()
    change({ user })
    await reloadStores(user)
  }

  async function enter(
    what: 'Login' | 'Registration',
    greeting: string,
    attempt: () => Promise<LoginResult>,
    refresh: (user: AuthUser, result: LoginResult) => Promise<void> | undefined,
  ): Promise<LoginResult> {
    change({ isLoading: true, error: null })
    try {
      const result = await attempt()
      if (result.error) throw new Error(result.error)
      if (!result.user) throw new Error(`${what} failed - no user returned`)
      removeLocal('current_store_data', 'all_stores_data')
      changeUser(result.user)
      userReadAt = Date.now()
      writeLocal('user', JSON.stringify(result.user))
      markSession()
      backendClient.storeOwnSession()
      await refresh(result.user, result)
      const { name } = result.user
      toast({ title: `${what} successful`, description: name ? `${greeting}, ${name}!` : `${greeting}!` })
      return result
    } catch (failure) {
      const error = getErrorMessage(failure, `${what} failed`)
      change({ isLoading: false, error })
      toast({ title: `${what} failed`, description: error, variant: 'destructive' })
      throw failure
    }
  }

  return {
    state: () => state,

    /** Else a sale could be recorded under the wrong name. */
    tellNextPerson() {
      if (!state.user || isSignInPage() || !wasSomebodyElsesTab()) return
      toast({
        title: `Signed in as ${state.user.name || state.user.email}`,
        description: 'Somebody else had this tab open. If that was you, sign in again before you go on.',
        variant: 'warning',
      })
    },

    followStorage({ key, oldValue }: StorageEvent) {
      if (state.user && key === SESSION_KEY) backendClient.keepOwnSession(state.user, oldValue)
    },

    /** Expires a session that ended elsewhere when the page becomes visible again. */
    async check() {
      if (document.visibilityState !== 'visible') return
      // A page that the browser had put aside hears of no sign-in. Any other does so first, with the session that it keeps.
      await new Promise((resolve) => setTimeout(resolve))
      if (state.user) backendClient.keepOwnSession(state.user)
      if (!readStoredUser()) return
      try {
        const { data, error } = await backendClient.auth.getSession()
        const storedUser = readStoredUser()
        if (error || !storedUser || state.isLoading) return
        if (state.isExpired) return
        if (!data.session) expire()
        // An emailed link has signed another user in to this browser.
        else if (data.session.user.id !== storedUser.id) leave()
        else if (Date.now() - userReadAt >= USER_TTL_MS) await refreshUser(storedUser.id)
      } catch {}
    },

    follow(event: string, userId: string | undefined) {
      if (signingInAgain) return
      const hasSession = userId !== undefined
      if (event === 'SIGNED_OUT') {
        if (signingOut || state.isExpired) return
        if (state.user) expire()
        else leave()
      }
      if (event === 'TOKEN_REFRESHED') {
        if (hasSession) markSession()
        else expire()
      }
      if (event === 'SIGNED_IN' && hasSession && !state.user) markSession()
      // In another tab.
      if (event === 'SIGNED_IN' && state.isExpired && userId === state.user?.id) goOn()
    },

    operations: {
      async login(credentials: Credentials) {
        await enter(
          'Login',
          'Welcome back',
          () => loginWithPassword(credentials),
          (user) => refreshStores?.(user),
        )
      },

      register: (open: () => Promise<LoginResult>) =>
        enter('Registration', 'Welcome', open, (_, { defaultStore }) => {
          // A user who already has another store also switches to the new one.
          resetStores()
          if (defaultStore) writeLocal('current_store', defaultStore.id)
          return refreshStores?.()
        }),

      async signInAgain(password: string) {
        signingInAgain = true
        try {
          const { error } = await loginWithPassword({ email: state.user?.email ?? '', password })
          if (error) throw new Error(error)
          backendClient.storeOwnSession()
          goOn()
        } finally {
          signingInAgain = false
        }
      },

      leaveExpired: () => leaveForSignIn(),

      async logout() {
        const userId = state.user?.id
        signingOut = true
        // The backend may be slow to answer: nothing stays on the screen, and a window closed now stays signed out.
        removeLocal('session')
        change({ isLoading: true })
        await signOutSession().catch(() => undefined)
        clearLocal(
          (key) => key.endsWith(':last_store') || key.startsWith(`store-registration-qr-settings-${userId}-`),
        )
        leaveForSignIn()
        toast({ title: 'Logged out', description: 'You have been successfully logged out.' })
        signingOut = false
      },

      async refreshUser() {
        if (state.user) await refreshUser(state.user.id).catch(() => undefined)
      },

      clearError() {
        change({ isLoading: false, error: null })
      },
    },
  }
}

export interface AuthProviderProps {
  children: ReactNode
  refreshStores?: RefreshStores
  /** Whether the page at this path goes on when a session ends: it is the same for everybody. */
  isPublicPage?: (pathname: string) => boolean
}

/** Provides the signed-in user and detects an expired session. */
export function AuthProvider({ children, refreshStores, isPublicPage }: AuthProviderProps) {
  const { resetStores, reloadStores } = useStore()
  const navigate = useNavigate()
  const [keeper] = useState(() =>
    createSessionKeeper({
      show: (next) => setState(next),
      openSignIn(from) {
        if (isSignInPage()) return
        navigate(from ? `/login?redirect=${encodeURIComponent(from)}` : '/login', { replace: true })
      },
      resetStores,
      reloadStores,
      refreshStores,
      isPublicPage,
    }),
  )
  const [state, setState] = useState(keeper.state)

  useEffect(() => {
    keeper.tellNextPerson()
    keeper.check()
    document.addEventListener('visibilitychange', keeper.check)
    window.addEventListener('focus', keeper.check)
    window.addEventListener('storage', keeper.followStorage)
    for (const click of ['click', 'auxclick'] as const) document.addEventListener(click, shareOwnEntries)
    const { data } = backendClient.auth.onAuthStateChange((event, session) =>
      keeper.follow(event, session?.user.id),
    )
    return () => {
      document.removeEventListener('visibilitychange', keeper.check)
      window.removeEventListener('focus', keeper.check)
      window.removeEventListener('storage', keeper.followStorage)
      for (const click of ['click', 'auxclick'] as const) document.removeEventListener(click, shareOwnEntries)
      data.subscription.unsubscribe()
    }
  }, [keeper])

  const value = useMemo((): AuthContextValue => {
    const { user } = state
    return {
      ...state,
      ...keeper.operations,
      hasPermission: (permission, storeId) => user !== null && hasPermission(user, permission, storeId),
      isStoreOwner: (storeId) => user !== null && isStoreOwner(user, storeId),
      getUserRoleInStore: (storeId) => (user ? getUserRoleInStore(user, storeId) : null),
      getCurrentUserStore: () => user?.stores[0] ?? null,
      userStores: user?.stores ?? [],
      currentUserRole: user?.role ?? null,
      refreshStores,
    }
  }, [state, keeper, refreshStores])

  return <AuthContext value={value}>{children}</AuthContext>
}
