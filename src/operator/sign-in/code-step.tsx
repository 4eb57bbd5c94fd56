import { KeyRound } from 'lucide-react'
import * as z from 'zod'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import type { AuthUser } from '@/foundation/users/auth-user'
import { ControlField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { Button } from '@/ui/button'
import { Input } from '@/ui/input'
import { markOperatorOtpVerified } from './operator-otp-mark'
import { callOperatorOtp } from './operator-sign-in-service'

const schema = z.object({ code: z.string() })

export function CodeStep({ operator, from }: { operator: AuthUser; from: string }) {
  const email = operator.email.toLowerCase()
  const resend = useAppMutation({ mutationFn: () => callOperatorOtp('send', { email }), errorToast: false })
  const verify = useAppMutation({
    mutationFn: (code: string) => callOperatorOtp('verify', { email, code }),
    errorToast: false,
    onSuccess: ({ user_id }) => {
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
  const isVerifying = verify.isPending || verify.isSuccess
  return (
    <Form form={form} className="gap-5">
      {verify.error && <AuthNotice>{getErrorMessage(verify.error, 'Failed to verify code')}</AuthNotice>}
      {resend.error && !verify.error && (
        <AuthNotice>{getErrorMessage(resend.error, 'Failed to resend code')}</AuthNotice>
      )}
      {resend.isIdle && <AuthNotice tone="info">{`We sent a 6-digit code to ${operator.email}.`}</AuthNotice>}
      {resend.isSuccess && <AuthNotice tone="info">A fresh code is on its way.</AuthNotice>}
      <ControlField
        form={form}
        name="code"
        label="6-digit verification code"
        hint={`Code sent to ${operator.email}. Expires in 10 minutes.`}
      >
        {({ value, onValueChange }) => (
          <Input
            size="lg"
            inputMode="numeric"
            pattern="\d{6}"
            autoComplete="one-time-code"
            placeholder="000000"
            autoFocus
            required
            leading={<KeyRound aria-hidden="true" />}
            className="font-mono tracking-[0.4em]"
            value={value}
            // Not maxLength, which would cut a pasted "123 456" before its space is dropped.
            onValueChange={(text) => onValueChange(text.replace(/\D/g, '').slice(0, 6))}
          />
        )}
      </ControlField>
      <AuthButton loading={isVerifying} disabled={resend.isPending || form.watch('code').length !== 6}>
        {isVerifying ? 'Verifying…' : 'Verify and continue'}
      </AuthButton>
      <Button
        variant="ghost"
        disabled={isVerifying || resend.isPending}
        onClick={() => {
          verify.reset()
          resend.mutate()
        }}
      >
        Resend code
      </Button>
    </Form>
  )
}
