/*
 * Lets a person with an unconfirmed address mail themselves a confirmation link, and changes its
 * text once the sending has succeeded.
 */
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { Button } from '@/ui/button'
import { sendConfirmationLink } from '../account-service'

/** An operator can grant access only to an account whose address is confirmed. */
export function ConfirmAddress({ email }: { email: string }) {
  // Text and button label follow this mutation's state alone. A failure leaves the first text in
  // place next to the toast, and the button can be pressed again.
  const send = useAppMutation({ mutationFn: sendConfirmationLink, errorToast: 'Could not send the link' })
  return (
    <div className="flex w-full flex-col items-center gap-3 rounded-lg bg-canvas p-4 [overflow-wrap:anywhere]">
      <p role="status">
        {send.isSuccess
          ? `We sent a link to ${email}. Open it and set your password, then sign in again.`
          : 'First confirm your email address: access is granted only to confirmed ones. The link we send asks you to set your password once more.'}
      </p>
      <Button busy={send.isPending} onClick={() => send.mutate(email)}>
        {send.isSuccess ? 'Send it again' : 'Email me the link'}
      </Button>
    </div>
  )
}
