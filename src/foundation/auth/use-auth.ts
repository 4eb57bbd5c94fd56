import { createContext, use } from 'react'
import type { Credentials, LoginResult } from '@/foundation/auth/auth-service'
import type { AuthUser, StoreMembership } from '@/foundation/users/auth-user'

export interface AuthState {
  user: AuthUser | null
  isAuthenticated: boolean
  /** A sign-in or registration is running. */
  isLoading: boolean
  /** Why the last sign-in or registration failed. */
  error: string | null
  isInitialized: boolean
  /** The session ended elsewhere. The page stays as it is until the person has signed in again. */
  isExpired: boolean
}

export interface AuthContextValue extends AuthState {
  login(credentials: Credentials): Promise<void>
  /** Goes on where the session had ended. */
  signInAgain(password: string): Promise<void>
  /** Gives up what was open when the session ended. */
  leaveExpired(): void
  /** Signs in the owner of the business that `open` registers. Only the registration page loads what that takes. */
  register(open: () => Promise<LoginResult>): Promise<LoginResult>
  logout(): Promise<void>
  /** Reads what the person may do anew, because it has just changed. */
  refreshUser(): Promise<void>
  clearError(): void
  hasPermission(permission: string, storeId?: string): boolean
  isStoreOwner(storeId: string): boolean
  getUserRoleInStore(storeId: string): string | null
  getCurrentUserStore(): StoreMembership | null
  userStores: StoreMembership[]
  /** The role in the person's own record, not that in the open store. */
  currentUserRole: string | null
  refreshStores?: (user?: AuthUser) => Promise<void>
}

export const AuthContext = createContext<AuthContextValue | null>(null)

export function useAuth(): AuthContextValue {
  const context = use(AuthContext)
  if (!context) throw new Error('useAuth must be used within an AuthProvider')
  return context
}
