/*
 * Frames the shared form for requesting a reset link with a title, an explanation and a way back
 * to /login. The page itself holds no state.
 */
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthLink } from '@/shared/sign-in/auth-link'
import { ForgotPasswordForm } from '@/shared/sign-in/forgot-password-form'

export default function ForgotPasswordPage() {
  return (
    <AuthLayout
      title="Reset your password"
      subtitle="Enter the email associated with your account and we'll send you a reset link."
      documentTitle="Reset password · Merovant"
      footer={<AuthLink to="/login">Back to sign in</AuthLink>}
    >
      <ForgotPasswordForm placeholder="you@yourshop.com" />
    </AuthLayout>
  )
}
