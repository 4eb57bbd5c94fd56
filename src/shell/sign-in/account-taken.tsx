/*
 * Tells the visitor that an address has an account and links to the sign-in page, which is /login
 * unless the caller names another path.
 */
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'

export function AccountTaken({ email, signInPath = '/login' }: { email: string; signInPath?: string }) {
  return (
    <AuthNotice tone="info">
      An account already exists for <strong className="font-semibold">{email}</strong>.{' '}
      <AuthLink to={signInPath} className="underline">
        Sign in instead
      </AuthLink>
      .
    </AuthNotice>
  )
}
