/*
 * Leads an operator through two steps and then on to the page they wanted. Signing in changes the
 * user, which makes the effect mail a code; once that succeeds, the code step replaces the
 * password step. An operator whose mark in this tab is still valid skips both and is redirected at
 * once.
 */
import { useEffect, useRef } from 'react'
import { Navigate, useLocation } from 'react-router'
import { useAuth } from '@/foundation/auth/use-auth'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { safeRedirect } from '@/shared/navigation/landing'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { CodeStep } from './code-step'
import { isOperatorOtpVerified } from './operator-otp-mark'
import { callOperatorOtp, isSuperAdminUser } from './operator-sign-in-service'
import { PasswordStep } from './password-step'

/** The password, then a code that is mailed as soon as an operator is signed in. */
export function OperatorSignInPage() {
  const { user } = useAuth()
  const from = safeRedirect(useLocation().state?.from ?? null) ?? '/super'
  const operator = isSuperAdminUser(user) ? user : null
  const isVerified = operator !== null && isOperatorOtpVerified(operator.id)
  const { mutate: sendCode, ...firstCode } = useAppMutation({
    mutationFn: (email: string) => callOperatorOtp('send', { email }),
    errorToast: false,
  })

  // One code for each sign-in: a second would void the first.
  const mailedOperator = useRef<typeof operator>(null)
  // The ref is set before the call and compared by identity, so a repeated run for the same user
  // object sends nothing, while a new user object gets its own code.
  useEffect(() => {
    if (!operator || isVerified || mailedOperator.current === operator) return
    mailedOperator.current = operator
    sendCode(operator.email)
  }, [operator, isVerified, sendCode])

  if (isVerified) return <Navigate replace to={from} />
  // While the first code is being sent, or if sending failed, the password step stays on screen
  // and shows the progress or the error.
  const awaitsCode = operator !== null && firstCode.isSuccess
  return (
    <AuthLayout
      eyebrow="Super admin"
      title={awaitsCode ? 'Verify it’s you' : 'Restricted sign in'}
      subtitle={
        awaitsCode
          ? 'Enter the one-time code we sent to confirm this session.'
          : 'This area is limited to Merovant operators.'
      }
      documentTitle="Super admin · Merovant"
      footer="Merovant · Zeradar Azav"
    >
      {awaitsCode ? (
        <CodeStep operator={operator} from={from} />
      ) : (
        <PasswordStep
          isSendingCode={firstCode.isPending}
          codeError={firstCode.error && getErrorMessage(firstCode.error, 'Failed to send code')}
          onSubmit={firstCode.reset}
        />
      )}
    </AuthLayout>
  )
}
