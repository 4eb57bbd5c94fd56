/*
 * Takes an email address and asks the password service to send a reset link to it. A submit runs
 * through the form to `request`, whose mutation function checks the address and calls the service.
 * Each refusal becomes a thrown error, so the state of that one mutation decides which notice
 * shows and what the button says.
 */
import { Mail } from 'lucide-react'
import { useLocation } from 'react-router'
import * as z from 'zod'
import { sendPasswordResetEmail } from '@/foundation/auth/password-service'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { settings } from '@/foundation/runtime/settings'
import { looksLikeEmail } from '@/foundation/text/email'
import { ControlField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { NO_MAIL_SERVER } from '@/shared/invitations/invitation-toast'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { Input } from '@/ui/input'

const schema = z.object({ email: z.string() })

// Validated here, not in the schema: every failure is shown in the one notice above the field.
async function requestLink({ email }: z.output<typeof schema>) {
  // Thrown before the service is called, so a malformed address sends no request.
  if (!looksLikeEmail(email)) throw new Error('Please enter a valid email address')
  // The service can report failure in its result instead of rejecting; without the throw below,
  // the mutation would count as a success.
  const { success, error } = await sendPasswordResetEmail(email)
  if (!success) throw new Error(error || 'Failed to process request')
}

/** Mails a link that leads back to `/reset-password` on this host. Who links here hands over the address as `state.email`. */
export function ForgotPasswordForm({ placeholder }: { placeholder: string }) {
  // The toast is off because the form shows the same error in its own notice.
  const request = useAppMutation({ mutationFn: requestLink, errorToast: false })
  // The state is null when the page is opened directly, and the field then starts empty.
  const { state }: { state: { email?: string } | null } = useLocation()
  const form = useZodForm({
    schema,
    defaultValues: { email: state?.email ?? '' },
    onSubmit: request.mutateAsync,
  })

  // The live region is there before the success notice goes into it, since screen readers often
  // miss a region that arrives together with its text. The wording leaves open whether an account
  // exists.
  return (
    <Form form={form} className="gap-5">
      {request.isError && <AuthNotice>{request.error.message}</AuthNotice>}
      <div aria-live="polite" className="contents">
        {request.isSuccess && (
          <AuthNotice tone={settings.mailSender ? 'success' : 'info'}>
            {settings.mailSender
              ? 'If an account exists for this email, a password reset link has been sent. Please check your inbox.'
              : `If an account exists for this email, a password reset link was made. ${NO_MAIL_SERVER}`}
          </AuthNotice>
        )}
      </div>
      <ControlField form={form} name="email" label="Email">
        {(control) => (
          <Input
            {...control}
            type="email"
            name="email"
            size="lg"
            autoComplete="email"
            placeholder={placeholder}
            leading={<Mail aria-hidden="true" />}
            required
          />
        )}
      </ControlField>
      <AuthButton loading={request.isPending}>
        {request.isPending ? 'Sending reset link…' : 'Send reset link'}
      </AuthButton>
    </Form>
  )
}
