import { readUser } from '@/foundation/auth/auth-service'
import { forgetLinkSession, type LinkSession, readLinkSession } from '@/foundation/auth/link-session'
import { backendClient, storeContextFetch } from '@/foundation/backend/backend-client'
import { isNetworkError } from '@/foundation/backend/backend-errors'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { removeLocal, writeLocal } from '@/foundation/runtime/local-storage'
import { settings } from '@/foundation/runtime/settings'
import { forgetOpenStore } from '@/foundation/store/open-store'
import { validatePassword } from '@/foundation/users/password-rules'

export interface PasswordResult {
  success: boolean
  error?: string
}

/** Who took a lost answer for a failure would try to sign in with the old password. */
const failure = (reason: unknown, error: string): PasswordResult => ({
  success: false,
  error: isNetworkError(reason)
    ? 'There was no answer from the server. Your new password may count already: try it if the old one is refused.'
    : error,
})

/** Changes the user's password after verifying the current one. Never throws. */
export async function changePassword(
  _userId: string,
  currentPassword: string,
  newPassword: string,
): Promise<PasswordResult> {
  const check = validatePassword(newPassword)
  if (!check.valid) return { success: false, error: check.errors.join(', ') }
  if (newPassword === currentPassword) {
    return { success: false, error: 'New password must be different from current password' }
  }
  const refusal = { success: false, error: 'Failed to change password' }
  try {
    const { data } = await backendClient.auth.getUser()
    if (!data.user?.email) return refusal
    // Signing in through the client would replace its session, and with it a confirmed second factor.
    const proof = await storeContextFetch(`${settings.backendUrl}/auth/v1/token?grant_type=password`, {
      method: 'POST',
      headers: { apikey: settings.anonKey, 'Content-Type': 'application/json' },
      body: JSON.stringify({ email: data.user.email, password: currentPassword }),
    })
    if (!proof.ok) return refusal
    const { error } = await backendClient.auth.updateUser({ password: newPassword })
    return error ? failure(error, refusal.error) : { success: true }
  } catch {
    return refusal
  }
}

/** Mails a password reset link; the response doesn't reveal whether the address has an account. */
export async function sendPasswordResetEmail(
  email: string,
  redirect_to = `${window.location.origin}/reset-password`,
): Promise<PasswordResult> {
  try {
    await invokeEdgeFunction('auth-email', { type: 'recovery', email, redirect_to })
    return { success: true }
  } catch {
    return { success: false, error: 'Failed to process request' }
  }
}

async function confirmedEmailOf(auth: typeof backendClient.auth): Promise<string | null> {
  const { user } = (await auth.getUser()).data
  return (user?.email_confirmed_at && user.email) || null
}

/** The address of the signed-in person if they have proved that it is theirs, else null. */
export const readConfirmedEmail = () => confirmedEmailOf(backendClient.auth)

/** The session that a reset link opened: the only kind that can set a password without the old one. */
async function openRecovery() {
  const link = readLinkSession()
  if (!link?.isRecovery) return null
  const recovery = await backendClient.openAside(link)
  // The backend checks the token's age; this device's clock may be wrong.
  const { data } = await recovery.getClaims(undefined, { allowExpired: true })
  const methods: unknown[] = data?.claims.amr ?? []
  const isRecovery = methods.some(
    (one) => typeof one === 'object' && one && 'method' in one && one.method === 'recovery',
  )
  return isRecovery ? recovery : null
}

/** The address of the account whose password the opened reset link sets; null without a valid link. */
export async function readRecoveryEmail(): Promise<string | null> {
  const recovery = await openRecovery().catch(() => null)
  return (await recovery?.getSession())?.data.session?.user.email ?? null
}

/** Sets the password of the account that a reset link opened. Never throws. */
export async function resetPassword(newPassword: string): Promise<PasswordResult> {
  const check = validatePassword(newPassword)
  if (!check.valid) return { success: false, error: check.errors.join(', ') }
  const refusal = { success: false, error: 'Failed to reset password' }
  try {
    const recovery = await openRecovery()
    const updateResponse = await recovery?.updateUser({ password: newPassword })
    if (!updateResponse) return refusal
    if (updateResponse.error) return failure(updateResponse.error, refusal.error)
    // The account's other sessions have ended too. With no user stored, that isn't taken for an expiry. Nor does somebody else
    // stay signed in here: whoever has reset a password signs in next.
    removeLocal('user', 'session')
    await backendClient.forgetSession()
    forgetLinkSession()
    return { success: true }
  } catch {
    return refusal
  }
}

/**
 * The address of the account that a mailed link opens. Null if nobody has proved it, as following a mailed link does: then
 * the link is somebody else's, who may have signed up under the reader's address.
 */
export const readLinkEmail = async (link: LinkSession): Promise<string | null> =>
  confirmedEmailOf(await backendClient.openAside(link))

/** Signs this browser in with the session of a mailed link, in place of whoever was. */
export async function signInByLink(link: LinkSession): Promise<void> {
  const { data, error } = await backendClient.auth.setSession(link)
  if (error || !data.user) throw error ?? new Error('Login failed')
  const user = await readUser(data.user.id)
  forgetOpenStore()
  removeLocal('all_stores_data')
  writeLocal('user', JSON.stringify(user))
  writeLocal('session', 'established')
}
