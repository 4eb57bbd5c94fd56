import { backendClient } from '@/foundation/backend/backend-client'
import { getEdgeErrorMessage, invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import type { AuthUser } from '@/foundation/users/auth-user'

export const isSuperAdminUser = (user: AuthUser | null): boolean => user?.is_super_admin === true

/** Asks the backend, for someone made an operator since signing in. A failed read counts as no. */
export async function checkIsSuperAdmin(userId: string): Promise<boolean> {
  const { data } = await backendClient
    .from('users')
    .select('is_super_admin')
    .eq('id', userId)
    .maybeSingle()
    .throwOnError()
  return data?.is_super_admin === true
}

/** A wrong code is no system error: nothing is reported, and the function's own text is thrown. */
export async function callOperatorOtp(action: 'send' | 'verify', params: { email: string; code?: string }) {
  try {
    return await invokeEdgeFunction<{ user_id?: string }>(
      'super-admin-otp',
      { action, ...params },
      { skipLog: true },
    )
  } catch (error) {
    throw new Error(getEdgeErrorMessage(error, 'Request failed'), { cause: error })
  }
}
