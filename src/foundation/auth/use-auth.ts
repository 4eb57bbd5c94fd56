import { createContext, use } from 'react'
import type { Credentials, LoginResult, RegistrationData } from '@/foundation/auth/auth-service'
import type { AuthUser, StoreMembership } from '@/foundation/users/auth-user'

export interface AuthState {
  user: AuthUser | null
  isAuthenticated: boolean
  /** A sign-in or registration is running. */
  isLoading: boolean
  /** Why the last sign-in or registration failed. */
  error: string | null
  isInitialized: boolean
}

export interface AuthContextValue extends AuthState {
  login(credentials: Credentials): Promise<void>
  register(data: RegistrationData): Promise<LoginResult>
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
