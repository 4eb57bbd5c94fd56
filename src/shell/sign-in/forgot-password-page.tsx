import { Mail } from 'lucide-react'
import { type FormEvent, useState } from 'react'
import { sendPasswordResetEmail } from '@/foundation/auth/auth-service'
import { looksLikeEmail } from '@/foundation/text/email'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { Field } from '@/ui/field'
import { Input } from '@/ui/input'

export default function ForgotPasswordPage() {
  const [email, setEmail] = useState('')
  const [sending, setSending] = useState(false)
  const [sent, setSent] = useState(false)
  const [error, setError] = useState('')

  async function submit(event: FormEvent) {
    event.preventDefault()
    setSent(false)
    setError('')
    if (!looksLikeEmail(email)) {
      setError('Please enter a valid email address')
      return
    }
    setSending(true)
    const answer = await sendPasswordResetEmail(email)
    setSent(answer.success)
    if (!answer.success) setError(answer.error || 'Failed to process request')
    setSending(false)
  }

  return (
    <AuthLayout
      title="Reset your password"
      subtitle="Enter the email associated with your account and we'll send you a reset link."
      documentTitle="Reset password · Merovant"
      footer={<AuthLink to="/login">Back to sign in</AuthLink>}
    >
      <form noValidate onSubmit={submit} className="flex flex-col gap-5">
        {error && <AuthNotice>{error}</AuthNotice>}
        <div aria-live="polite" className="contents">
          {sent && (
            <AuthNotice tone="success">
              If an account exists for this email, a password reset link has been sent. Please check your
              inbox.
            </AuthNotice>
          )}
        </div>
        <Field label="Email">
          <Input
            type="email"
            name="email"
            size="lg"
            autoComplete="email"
            placeholder="you@yourshop.com"
            leading={<Mail aria-hidden="true" />}
            required
            value={email}
            onValueChange={setEmail}
          />
        </Field>
        <AuthButton loading={sending}>{sending ? 'Sending reset link…' : 'Send reset link'}</AuthButton>
      </form>
    </AuthLayout>
  )
}
