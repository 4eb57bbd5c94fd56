/*
 * Mails a sign-in code when the page opens and checks the one that the user types. Sending and
 * verifying are separate mutations whose errors share one notice, with the backend's error codes
 * turned into readable texts. A correct code calls `onVerified`, which leaves it to the parent to
 * open the console.
 */
import { useEffect, useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthLayout } from '@/shared/sign-in/auth-layout'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { CodeField } from '@/shared/sign-in/code-field'
import { Button } from '@/ui/button'
import { callAgencyOtp } from './agency-session-service'

/**
 * Shared by the form's own check and the backend's `code_required`, so both read the same.
 */
const CODE_REQUIRED = 'Enter the code from your email.'

const AGENCY_SIGN_IN_ERROR_TEXTS: Record<string, string> = {
  invalid_code: 'That code is not right. Check the email and try again.',
  code_expired: 'That code has expired. Send a new one.',
  code_already_used: 'That code has already been used. Send a new one.',
  code_required: CODE_REQUIRED,
  could_not_send_code: 'We could not send the email. Try again in a moment.',
  could_not_establish_session: 'We could not finish signing you in. Try again.',
}

/**
 * Stays null without an error, which lets the caller go on to the next one with `??`. A code that
 * is not in the table gets the fallback.
 */
const explain = (error: Error | null, fallback: string) =>
  error && (AGENCY_SIGN_IN_ERROR_TEXTS[error.message] ?? fallback)

const schema = z.object({ code: requiredText(CODE_REQUIRED) })

interface Props {
  agencyId: string
  agencyName: string
  onVerified: () => void
}

export function AgencySignInCodePage({ agencyId, agencyName, onVerified }: Props) {
  const [hasResent, setHasResent] = useState(false)
  const send = useAppMutation({
    mutationFn: () => callAgencyOtp('send_agency_login', agencyId),
    errorToast: false,
  })
  const verify = useAppMutation({
    mutationFn: (code: string) => callAgencyOtp('verify', agencyId, code),
    errorToast: false,
    onSuccess: onVerified,
  })
  const form = useZodForm({
    schema,
    defaultValues: { code: '' },
    // Returns the promise of the check, so the form can follow it to its end.
    onSubmit: ({ code }) => verify.mutateAsync(code),
  })

  // Deferred, so that an effect which runs twice mails one code: a second would void the first.
  const sendCode = send.mutate
  // The timer has no delay but fires after the current run, so the cleanup of a first, discarded
  // run can still cancel it. The effect depends on `sendCode` alone: if that function changed
  // between renders, another code would be mailed.
  useEffect(() => {
    const timer = setTimeout(() => sendCode())
    return () => clearTimeout(timer)
  }, [sendCode])

  // A failed check takes precedence over a failed sending. With `invalid_code` from the check, its
  // text shows whatever state the sending is in.
  const failure =
    explain(verify.error, 'We could not verify that code.') ??
    explain(send.error, 'We could not send the code.')
  return (
    <AuthLayout
      eyebrow="Verification"
      title="Enter your sign-in code"
      subtitle={`Operating ${agencyName} needs a code each time you sign in.`}
      documentTitle={`Verify · ${agencyName}`}
    >
      <Form form={form} className="gap-5">
        {failure && <AuthNotice>{failure}</AuthNotice>}
        {!failure && send.isSuccess && (
          <AuthNotice tone="info">
            {hasResent ? 'We sent another code.' : 'We emailed you a sign-in code.'}
          </AuthNotice>
        )}
        <CodeField form={form} label="Code" inputClassName="text-center" />
        <AuthButton loading={verify.isPending} disabled={send.isPending}>
          {verify.isPending ? 'Verifying…' : 'Verify'}
        </AuthButton>
        <Button
          variant="ghost"
          disabled={verify.isPending || send.isPending}
          onClick={() => {
            // Clears the last failed check. Otherwise "That code is not right" would stay and keep
            // the notice about the new code hidden, since that one shows only without a failure.
            verify.reset()
            // Changes the wording of the success notice only; it appears once the sending has
            // succeeded.
            setHasResent(true)
            send.mutate()
          }}
        >
          Send another code
        </Button>
      </Form>
    </AuthLayout>
  )
}
