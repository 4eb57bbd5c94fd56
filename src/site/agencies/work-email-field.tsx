/*
 * Draws the email input together with its proof: a send button, then a code row, then a Verified
 * tag. The address lives in the form and the proof lives in the verification object passed in, so
 * this component joins the two and holds no state of its own. Editing the address discards the
 * proof, and a verified address can no longer be edited here.
 */
import { ControlField, FieldError } from '@/shared/forms/fields'
import type { ZodForm } from '@/shared/forms/use-zod-form'
import { Input } from '@/ui/input'
import { Spinner } from '@/ui/spinner'
import { CheckIcon } from '../kit/check-icon'
import { type ApplicationValues, workEmail } from './application-schema'
import type { useEmailVerification } from './use-email-verification'

/**
 * Output is left open because the field reads and writes only the form's input values, so it works
 * whatever the form produces on submit.
 */
interface Props<Output> {
  form: ZodForm<ApplicationValues, Output>
  verification: ReturnType<typeof useEmailVerification>
}

const BUTTON = 'lp-btn lp-btn--secondary h-12 px-3 text-sm disabled:cursor-not-allowed'

export function WorkEmailField<Output>({ form, verification }: Props<Output>) {
  const { codeSent, verified, code, info, error, sending, verifying } = verification
  function handleSendCode() {
    // Sending a code is not a form submission, so the form's own validation has not run yet. The
    // first issue is enough: a blank address shows the required message, not the pattern one as
    // well.
    const message = workEmail.safeParse(form.getValues('email')).error?.issues[0]?.message
    if (message) return form.setError('email', { message })
    form.clearErrors('email')
    // Takes no address: the hook asks its currentAddress callback, so the caller must have that
    // read the same email value checked above.
    verification.send()
  }
  const sendCaption = codeSent ? 'Resend code' : 'Send code'
  return (
    <div className="flex min-w-0 flex-col gap-2">
      <ControlField form={form} name="email" controlId="ag-email" label="Work email" required>
        {({ value, onValueChange }) => (
          <div className="flex gap-2">
            <Input
              size="lg"
              type="email"
              autoComplete="email"
              placeholder="you@agency.com"
              disabled={verified}
              value={value}
              onValueChange={(text) => {
                onValueChange(text)
                // Without this, a code row and a note naming the old address would remain under
                // the new one. It also clears any typed code and error.
                verification.reset()
              }}
            />
            {verified ? (
              <span role="status" className="lp-tag lp-tag--green self-center rounded-full px-3 py-2 text-xs">
                <CheckIcon size={15} color="#0E9E6E" />
                Verified
              </span>
            ) : (
              <button type="button" className={BUTTON} disabled={sending} onClick={handleSendCode}>
                {sending ? (
                  <>
                    <Spinner />
                    Sending…
                  </>
                ) : (
                  sendCaption
                )}
              </button>
            )}
          </div>
        )}
      </ControlField>
      {info && !verified && (
        <p role="status" className="text-(--lp-ink-3) text-xs">
          {info}
        </p>
      )}
      {codeSent && !verified && (
        <div className="flex gap-2">
          <Input
            id="ag-code"
            size="lg"
            aria-label="Verification code"
            inputMode="numeric"
            maxLength={6}
            autoComplete="one-time-code"
            placeholder="6-digit code"
            value={code}
            onValueChange={verification.typeCode}
          />
          <button
            type="button"
            className={BUTTON}
            disabled={verifying || code.length < 6}
            onClick={verification.verify}
          >
            {verifying ? (
              <>
                <Spinner />
                Verifying…
              </>
            ) : (
              'Verify'
            )}
          </button>
        </div>
      )}
      <FieldError>{error}</FieldError>
    </div>
  )
}
