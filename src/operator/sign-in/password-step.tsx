/*
 * Collects the email and password and hands them to the shared login. The parent mails the code
 * afterwards, so its progress and error come in as props and are shown next to the login's own.
 */
import { Lock, Mail } from 'lucide-react'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { PasswordField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'

/**
 * The email is trimmed and put in lower case when the form is parsed. The password is left exactly
 * as typed, since spaces and capitals can be part of it.
 */
const schema = z.object({ email: z.string().trim().toLowerCase(), password: z.string() })

interface PasswordStepProps {
  isSendingCode: boolean
  codeError: string | null
  /**
   * Runs before each login attempt, not after a successful one.
   */
  onSubmit: () => void
}

export function PasswordStep({ isSendingCode, codeError, onSubmit }: PasswordStepProps) {
  const { login, error } = useAuth()
  const form = useZodForm({
    schema,
    defaultValues: { email: '', password: '' },
    onSubmit: (credentials) => {
      // Lets the parent drop the error of an earlier code mailing, which would otherwise stay
      // beside the outcome of this attempt.
      onSubmit()
      // The session keeps the reason of a failure, and the notice shows it.
      return login(credentials).catch(() => undefined)
    },
  })
  const { email, password } = form.watch()
  // Covers the login and the mailing that follows it, because this step is still shown until the
  // code has been sent.
  const busy = form.isSubmitting || isSendingCode
  return (
    <Form form={form} className="gap-5">
      {error && <AuthNotice>{error}</AuthNotice>}
      {codeError && <AuthNotice>{codeError}</AuthNotice>}
      <TextField
        form={form}
        name="email"
        label="Email"
        type="email"
        size="lg"
        autoComplete="email"
        placeholder="you@company.com"
        leading={<Mail aria-hidden="true" />}
      />
      <PasswordField
        form={form}
        name="password"
        label="Password"
        inputName="password"
        autoComplete="current-password"
        placeholder="••••••••"
        leading={<Lock aria-hidden="true" />}
        required
      />
      <AuthButton loading={busy} disabled={!email.trim() || !password}>
        {busy ? 'Signing in…' : 'Sign in'}
      </AuthButton>
      <div className="flex justify-between text-sm">
        <AuthLink to="/forgot-password" state={{ email }}>
          Forgot password?
        </AuthLink>
        <AuthLink to="/login">Regular sign in →</AuthLink>
      </div>
    </Form>
  )
}
