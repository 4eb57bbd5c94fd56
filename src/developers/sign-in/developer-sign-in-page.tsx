/*
 * Signs a developer in and sends them to the path they first asked for, or else to their
 * applications. The submit handler only starts the login; the redirect comes from a later render
 * that finds the session authenticated, so it also serves visitors who are signed in already.
 * Failures go through the session too: the handler swallows the rejection, and the notice reads
 * the message from useSessionError.
 */
import { Lock, Mail } from 'lucide-react'
import { Navigate, useSearchParams } from 'react-router'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { developerPortalPath } from '@/foundation/deployment/developer-portal'
import { PasswordField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { requestedPath } from '@/shared/navigation/landing'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { useSessionError } from '@/shared/sign-in/use-session-error'
import { emailField, passwordField } from './account-fields'
import { PasswordResetLink } from './password-reset-link'

/**
 * Asks only for some password: the minimum of 8 characters applies at registration, and a shorter
 * one still goes to login.
 */
const schema = z.object({ email: emailField, password: passwordField })

export default function DeveloperSignInPage() {
  const { login, isLoading, isInitialized, isAuthenticated, clearError } = useAuth()
  const error = useSessionError()
  const [parameters] = useSearchParams()
  const form = useZodForm({
    schema,
    defaultValues: { email: '', password: '' },
    onSubmit: (credentials) => {
      // Clears the last attempt's message before the new one starts, so an old failure does not
      // stand beside a login in progress.
      clearError()
      // The session keeps the reason of a failure, and the notice shows it.
      return login(credentials).catch(() => undefined)
    },
  })
  // The guard writes this parameter when it turns a visitor away, and get() has already decoded
  // it: %2Fa%3Fb%3D1 arrives as /a?b=1. When requestedPath yields nothing, the applications page
  // is the fallback.
  if (isInitialized && isAuthenticated)
    return <Navigate replace to={requestedPath(parameters.get('redirect')) ?? developerPortalPath('apps')} />

  return (
    <AuthLayout
      eyebrow="Developer portal"
      title="Sign in"
      subtitle="Access your developer account and build apps with Login with MV."
      documentTitle="Developer sign in · Merovant"
      footer={
        <>
          Don't have an account?{' '}
          <AuthLink to={developerPortalPath('register')}>Register as a developer</AuthLink>
        </>
      }
    >
      <Form form={form} className="gap-5">
        {error && <AuthNotice>{error}</AuthNotice>}
        <TextField
          form={form}
          name="email"
          label="Email Address"
          controlId="developer-email"
          type="email"
          size="lg"
          autoComplete="email"
          placeholder="you@example.com"
          leading={<Mail aria-hidden="true" />}
        />
        <PasswordField
          form={form}
          name="password"
          label="Password"
          controlId="developer-password"
          autoComplete="current-password"
          placeholder="••••••••"
          leading={<Lock aria-hidden="true" />}
        />
        <PasswordResetLink className="-mt-2 self-end text-sm">Forgot password?</PasswordResetLink>
        <AuthButton loading={isLoading}>{isLoading ? 'Signing in…' : 'Sign in'}</AuthButton>
      </Form>
    </AuthLayout>
  )
}
