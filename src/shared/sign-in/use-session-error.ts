import { useEffect } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'

/** Why signing in or registering failed. The next page doesn't inherit it. */
export function useSessionError(): string | null {
  const { error, clearError } = useAuth()
  useEffect(() => clearError, [clearError])
  return error
}
