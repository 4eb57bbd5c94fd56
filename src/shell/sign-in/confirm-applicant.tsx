/*
 * Has a signed-in applicant prove their email address before they apply. It first asks for a
 * password and has a code mailed, then swaps that form for ConfirmStep, which checks the code.
 * After that it logs in with the same email and password and has the confirmed address read again.
 */
import { useQueryClient } from '@tanstack/react-query'
import { Mail } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { useAuth } from '@/foundation/auth/use-auth'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { PasswordField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { ConfirmStep } from './confirm-step'
import { isAccountTaken, sendSignupVerificationCode } from './signup-code'

const schema = z.object({ password: z.string().min(8, 'Password must be at least 8 characters') })

/** For an account whose address isn't proven: operators can admit nobody else. The code gives it a new password. */
export function ConfirmApplicant({ email }: { email: string }) {
  const { login } = useAuth()
  const queries = useQueryClient()
  const [isSent, setSent] = useState(false)
  // Query keys match by their beginning, so this also marks longer keys that start with
  // confirmed-email as stale. The promise is returned so that callers can wait for the refetch.
  const readAgain = () => queries.invalidateQueries({ queryKey: ['confirmed-email'] })
  const send = useAppMutation({
    mutationFn: ({ password }: { password: string }) => sendSignupVerificationCode({ email, password }),
    errorToast: false,
    // The code step appears only after the mail request has succeeded; a failure leaves the form
    // in place with its message above.
    onSuccess: () => setSent(true),
    // It has been confirmed elsewhere meanwhile.
    onError: (error) => isAccountTaken(error) && readAgain(),
  })
  const form = useZodForm({ schema, defaultValues: { password: '' }, onSubmit: send.mutateAsync })
  // The form belongs to this component, not to the step, so the password is still at hand for
  // checking the code and for the login that follows.
  const account = { email, password: form.watch('password') }

  if (isSent) {
    return (
      <ConfirmStep
        account={account}
        submitLabel="Verify & Continue"
        backLabel="Back"
        onBack={() => setSent(false)}
        onTaken={readAgain}
        onVerified={async () => {
          // The code has ended the sessions from before.
          await login(account)
          // Must follow the login, so that the address is read with the new session.
          await readAgain()
        }}
      />
    )
  }
  return (
    <Form form={form} className="gap-5">
      {send.error && <AuthNotice>{send.error.message}</AuthNotice>}
      <p className="text-ink-soft leading-6">
        Before you apply, please confirm that <strong className="wrap-anywhere text-ink">{email}</strong> is
        yours. We mail you a code.
      </p>
      <PasswordField
        form={form}
        name="password"
        label="Password"
        hint="You sign in with it from now on. It may be the one that you have."
        autoComplete="new-password"
        required
      />
      <AuthButton loading={send.isPending} icon={<Mail />}>
        {send.isPending ? 'Sending…' : 'Send code'}
      </AuthButton>
    </Form>
  )
}
