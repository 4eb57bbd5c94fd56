import { useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { AuthLink } from './auth-link'

/**
 * Below a form that opens an account: the way in for those who have one, and the way out of somebody else's, which comes back
 * to the form.
 */
export function HaveAccount({ signInPath = '/login' }: { signInPath?: string }) {
  const { user, logout } = useAuth()
  const { pathname, search } = useLocation()
  const here = pathname + search
  if (user)
    return (
      <>
        Signed in as {user.email}.{' '}
        <AuthLink
          to={here}
          onClick={async (event) => {
            event.preventDefault()
            await logout()
            window.location.assign(here)
          }}
        >
          Sign out
        </AuthLink>
      </>
    )
  return (
    <>
      Already have an account? <AuthLink to={signInPath}>Sign in</AuthLink>
    </>
  )
}
