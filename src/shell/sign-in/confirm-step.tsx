/*
 * Takes the code that was mailed to an address, has it verified along with the account, and passes
 * the resulting agency id to the caller. It doesn't send the first code, so that must have
 * happened before this step is shown; it can only send another. Resending and verifying share one
 * error handler, which either reports the address as taken or puts the message on the code field.
 */
import { ArrowLeft, Check, MailCheck } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { CODE_LENGTH, CodeField } from '@/shared/sign-in/code-field'
import { Button } from '@/ui/button'
import { isAccountTaken, type NewAccount, sendSignupVerificationCode, verifySignupCode } from './signup-code'

/**
 * The length comes from CODE_LENGTH, but this message and the text in the step spell out 6. A
 * change of the constant has to reach both.
 */
const schema = z.object({
  code: z.string().length(CODE_LENGTH, 'Enter the 6-digit code from your email.'),
})

export interface ConfirmStepProps {
  /**
   * Used for the resend as well as for the check, so both speak of the same account.
   */
  account: NewAccount
  /**
   * Changes only the label during submission: "Creating Store..." if true, otherwise
   * "Verifying..."
   */
  isCreating?: boolean
  /** Goes on with the proven account, which belongs to the agency if there is one. */
  onVerified: (agencyId: string) => Promise<unknown>
  /** Somebody has opened an account with the address meanwhile. */
  onTaken: () => void
  onBack: () => void
  submitLabel?: string
  backLabel?: string
}

/** The code that was mailed to a new merchant. */
export function ConfirmStep({
  account,
  isCreating,
  onVerified,
  onTaken,
  onBack,
  submitLabel = 'Verify & Create Store',
  backLabel = 'Wrong email? Go back',
}: ConfirmStepProps) {
  const { email } = account
  // A taken address goes to the caller, since another code wouldn't help; other errors can be
  // mended by typing again or resending.
  const refuse = (error: Error) =>
    isAccountTaken(error) ? onTaken() : form.setError('code', { message: error.message })
  const resend = useAppMutation({
    mutationFn: () => sendSignupVerificationCode(account, 'Could not resend the code. Please try again.'),
    errorToast: false,
    onError: refuse,
  })
  const verify = useAppMutation({
    mutationFn: (code: string) => verifySignupCode(account, code),
    errorToast: false,
    onError: refuse,
  })
  const form = useZodForm({
    schema,
    defaultValues: { code: '' },
    onSubmit: async ({ code }) => {
      // Takes away the notice about a new code, which depends on the resend still counting as a
      // success.
      resend.reset()
      // If the check fails, onVerified isn't reached and refuse has shown the reason. An error
      // from onVerified itself lies outside the mutation, so refuse doesn't see it.
      await onVerified(await verify.mutateAsync(code))
    },
  })
  // Locks going back and resending while either request runs, so that the account can't be left or
  // the code replaced midway.
  const isBusy = form.isSubmitting || resend.isPending
  return (
    <Form form={form} className="gap-5">
      <div className="flex flex-col items-center text-center">
        <span className="mb-4 grid size-12 place-items-center rounded-full bg-brand-600/10 text-brand-600">
          <MailCheck aria-hidden="true" />
        </span>
        <h2 className="font-semibold text-ink text-lg">Verify your email</h2>
        <p className="mt-1 text-ink-soft">
          We sent a 6-digit code to <span className="wrap-anywhere font-medium text-ink">{email}</span>
        </p>
        <div aria-live="polite" className="w-full">
          {resend.isSuccess && (
            <div className="mt-5">
              <AuthNotice tone="success">{`A new code was sent to ${email}.`}</AuthNotice>
            </div>
          )}
        </div>
      </div>
      <CodeField
        form={form}
        label="Verification Code"
        required
        placeholder="••••••"
        inputClassName="h-14 text-center text-2xl"
      />
      <AuthButton
        loading={form.isSubmitting}
        disabled={form.watch('code').length !== CODE_LENGTH}
        icon={<Check />}
      >
        {form.isSubmitting && (isCreating ? 'Creating Store...' : 'Verifying...')}
        {!form.isSubmitting && submitLabel}
      </AuthButton>
      <div className="flex flex-col items-center sm:flex-row sm:justify-between">
        <Button variant="ghost" icon={<ArrowLeft />} className="sm:-ml-3" disabled={isBusy} onClick={onBack}>
          {backLabel}
        </Button>
        <Button
          variant="ghost"
          className="sm:-mr-3"
          disabled={isBusy}
          onClick={() => {
            // Cleared first, so that a complaint about the old code doesn't stand beside the
            // notice of the new one.
            form.clearErrors()
            resend.mutate()
          }}
        >
          {resend.isPending ? 'Resending…' : 'Resend code'}
        </Button>
      </div>
    </Form>
  )
}
