/*
 * Puts a frame around the shared `ResetPassword` and tells it which sign-in page comes next.
 */
import type { ReactNode } from 'react'
import { useSearchParams } from 'react-router'
import { safeRedirect } from '@/shared/navigation/landing'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { ResetPassword } from '@/shared/sign-in/reset-password'

/**
 * Declared at module level so that it stays the same component between renders. Created inside
 * `ResetPasswordPage`, it would be a new type each time, and React would remount its children and
 * lose their state.
 */
function Page({ subtitle, children }: { subtitle: string; children: ReactNode }) {
  return (
    <AuthLayout
      title="Set a new password"
      subtitle={subtitle}
      documentTitle="Set a new password · Merovant"
      footer={<AuthLink to="/login">Back to sign in</AuthLink>}
    >
      {children}
    </AuthLayout>
  )
}

/** The page that a password recovery link opens. `redirect` names another sign-in page to go on to. */
export default function ResetPasswordPage() {
  const signInPath = safeRedirect(useSearchParams()[0].get('redirect')) ?? '/login'
  return <ResetPassword Page={Page} signInPath={signInPath} />
}
