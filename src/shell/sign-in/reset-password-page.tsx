import { useQuery } from '@tanstack/react-query'
import { Lock } from 'lucide-react'
import { type FormEvent, type ReactNode, useEffect, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { isRecoverySession, resetPassword } from '@/foundation/auth/auth-service'
import { safeRedirect } from '@/shared/navigation/landing'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { PasswordInput } from '@/shared/sign-in/password-input'
import { Field } from '@/ui/field'

const TIME_TO_READ_MS = 2000

const USELESS_LINK = (
  <>
    Your reset link is invalid or has expired. Please{' '}
    <AuthLink to="/forgot-password" className="text-inherit underline">
      request a new one
    </AuthLink>
    .
  </>
)

function Card({ subtitle, children }: { subtitle: string; children: ReactNode }) {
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

/** Where a mailed recovery link ends. `redirect` names another sign-in page to go on to. */
export default function ResetPasswordPage() {
  const navigate = useNavigate()
  const signInPath = safeRedirect(useSearchParams()[0].get('redirect')) ?? '/login'
  const { data: valid, isPending } = useQuery({
    queryKey: ['recovery-session'],
    queryFn: isRecoverySession,
    staleTime: Number.POSITIVE_INFINITY,
    gcTime: 0,
  })
  const [password, setPassword] = useState('')
  const [confirmation, setConfirmation] = useState('')
  const [submitting, setSubmitting] = useState(false)
  const [changed, setChanged] = useState(false)
  const [error, setError] = useState<ReactNode>(null)
  const [tried, setTried] = useState(false)

  useEffect(() => {
    if (!changed) return
    const timer = setTimeout(() => navigate(signInPath), TIME_TO_READ_MS)
    return () => clearTimeout(timer)
  }, [changed, navigate, signInPath])

  async function submit(event: FormEvent) {
    event.preventDefault()
    setTried(true)
    setChanged(false)
    setError(null)
    if (!password || !confirmation) return setError('Please enter and confirm your new password.')
    if (password !== confirmation) return setError('Passwords do not match.')
    setSubmitting(true)
    const answer = await resetPassword(password)
    setChanged(answer.success)
    if (!answer.success) setError(answer.error || 'Failed to reset password.')
    setSubmitting(false)
  }

  if (isPending) {
    return (
      <Card subtitle="Preparing your reset session…">
        <p role="status" className="text-ink-soft">
          Preparing reset session…
        </p>
      </Card>
    )
  }
  const shownError = valid || tried ? error : USELESS_LINK
  return (
    <Card subtitle="Enter your new password below.">
      <form noValidate onSubmit={submit} className="flex flex-col gap-5">
        {shownError && <AuthNotice>{shownError}</AuthNotice>}
        <div aria-live="polite" className="contents">
          {changed && (
            <AuthNotice tone="success">
              Your password has been reset successfully. You can now log in with your new password.
            </AuthNotice>
          )}
        </div>
        <Field label="New password">
          <PasswordInput
            name="new-password"
            autoComplete="new-password"
            placeholder="At least 8 characters"
            leading={<Lock aria-hidden="true" />}
            required
            value={password}
            onValueChange={setPassword}
          />
        </Field>
        <Field label="Confirm password">
          <PasswordInput
            name="confirm-password"
            autoComplete="new-password"
            placeholder="Re-enter your new password"
            leading={<Lock aria-hidden="true" />}
            required
            value={confirmation}
            onValueChange={setConfirmation}
          />
        </Field>
        <AuthButton loading={submitting}>{submitting ? 'Updating password…' : 'Update password'}</AuthButton>
      </form>
    </Card>
  )
}
