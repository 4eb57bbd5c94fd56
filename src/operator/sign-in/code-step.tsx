/*
 * Takes the mailed code from an operator who has already given the password. Verifying and
 * resending are separate mutations that share the operator's address, and their states decide
 * which notice is shown and which buttons are disabled. A correct code is marked in this tab
 * before the browser loads the page the operator came for.
 */
import { KeyRound } from 'lucide-react'
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import type { AuthUser } from '@/foundation/users/auth-user'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { CODE_LENGTH, CodeField } from '@/shared/sign-in/code-field'
import { Button } from '@/ui/button'
import { markOperatorOtpVerified } from './operator-otp-mark'
import { callOperatorOtp } from './operator-sign-in-service'

const schema = z.object({ code: z.string() })

export function CodeStep({ operator, from }: { operator: AuthUser; from: string }) {
  const email = operator.email.toLowerCase()
  // Stays idle until the button is pressed. The first code was mailed before this step appeared,
  // so the idle state is what shows the “We sent” notice.
  const resend = useAppMutation({ mutationFn: () => callOperatorOtp('send', { email }), errorToast: false })
  const verify = useAppMutation({
    mutationFn: (code: string) => callOperatorOtp('verify', { email, code }),
    errorToast: false,
    onSuccess: ({ user_id }) => {
      // The mark has to be stored before the navigation, which throws away everything this page
      // holds in memory. The signed-in operator's id stands in when the reply names no user.
      markOperatorOtpVerified(user_id ?? operator.id)
      // A full page load, so that nothing read before the second factor stays cached.
      window.location.assign(from)
    },
  })
  const form = useZodForm({
    schema,
    defaultValues: { code: '' },
    onSubmit: ({ code }) => verify.mutateAsync(code),
  })
  // Success counts as still verifying, because the page stays visible until the new one has
  // loaded. Without it the button could send the same code a second time.
  const isVerifying = verify.isPending || verify.isSuccess
  return (
    <Form form={form} className="gap-5">
      {verify.error && <AuthNotice>{getErrorMessage(verify.error, 'Failed to verify code')}</AuthNotice>}
      {resend.error && !verify.error && (
        <AuthNotice>{getErrorMessage(resend.error, 'Failed to resend code')}</AuthNotice>
      )}
      {resend.isIdle && <AuthNotice tone="info">{`We sent a 6-digit code to ${operator.email}.`}</AuthNotice>}
      {resend.isSuccess && <AuthNotice tone="info">A fresh code is on its way.</AuthNotice>}
      <CodeField
        form={form}
        label="6-digit verification code"
        hint={`Code sent to ${operator.email}. Expires in 10 minutes.`}
        leading={<KeyRound aria-hidden="true" />}
      />
      <AuthButton
        loading={isVerifying}
        disabled={resend.isPending || form.watch('code').length !== CODE_LENGTH}
      >
        {isVerifying ? 'Verifying…' : 'Verify and continue'}
      </AuthButton>
      <Button
        variant="ghost"
        disabled={isVerifying || resend.isPending}
        onClick={() => {
          // A verification error hides a resend error, so the old one is cleared first; otherwise
          // a failed resend would go unseen.
          verify.reset()
          resend.mutate()
        }}
      >
        Resend code
      </Button>
    </Form>
  )
}
