import { AuthLink } from './auth-link'

/** Below a form that opens an account, for those who have one. */
export function HaveAccount({ signInPath = '/login' }: { signInPath?: string }) {
  return (
    <>
      Already have an account? <AuthLink to={signInPath}>Sign in</AuthLink>
    </>
  )
}
