import { queryOptions } from '@tanstack/react-query'
import { sendPasswordResetEmail } from '@/foundation/auth/password-service'
import { backendClient } from '@/foundation/backend/backend-client'
import { getPortalHomeUrl } from '@/foundation/deployment/developer-portal'

async function checkIsDeveloper(userId: string): Promise<boolean> {
  const { data, error } = await backendClient
    .from('users')
    .select('is_developer')
    .eq('id', userId)
    .maybeSingle()
  if (error) console.warn('checkIsDeveloper failed:', error.message)
  return data?.is_developer === true
}

async function readAccess(userId: string): Promise<'allowed' | 'denied' | 'unconfirmed'> {
  if (await checkIsDeveloper(userId)) return 'allowed'
  const { user } = (await backendClient.auth.getUser()).data
  return user && !user.email_confirmed_at ? 'unconfirmed' : 'denied'
}

/** Asked each time the guard mounts and not in between, so that a lost connection doesn't close an open form. */
export const developerAccessQuery = (userId: string) =>
  queryOptions({
    queryKey: ['developer', userId, 'access'],
    queryFn: () => readAccess(userId),
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })

/** An address is confirmed by setting a password through a mailed link, which then leads back to the portal. */
export async function sendConfirmationLink(email: string): Promise<void> {
  const site = getPortalHomeUrl() ?? window.location.origin
  const answer = await sendPasswordResetEmail(email, `${site}/reset-password?redirect=/developers/login`)
  if (!answer.success) throw new Error(answer.error)
}

export const REGISTRATION_FAILED = 'Registration failed. Please try again.'

export async function signUpDeveloper(name: string, email: string, password: string): Promise<void> {
  const { data, error } = await backendClient.auth.signUp({ email, password, options: { data: { name } } })
  if (error || !data.user) throw new Error(error?.message || REGISTRATION_FAILED)
}
