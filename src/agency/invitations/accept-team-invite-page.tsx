/*
 * Lets an invited person join an agency's team, in one of two forms. Somebody signed in to an own
 * account sees only the button and sends an empty name and password; anybody else types both. The
 * token from the link goes along to the accept action, and a failure is turned into a readable
 * sentence before the notice and InvitationCard get it.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { callAgencyFunction } from '@/services/agencies/agency-service'
import { Form } from '@/shared/forms/form'
import { formPart, useZodForm } from '@/shared/forms/use-zod-form'
import { YourNameField } from '@/shared/sign-in/account-fields'
import { AuthButton } from '@/shared/sign-in/auth-button'
import { AuthNotice } from '@/shared/sign-in/auth-notice'
import { InvitationCard, InvitedPasswordField, useInvitation, useOwnAccount } from './invitation-card'

/** The first marker that a failure holds decides. */
const REFUSALS = Object.entries({
  invitation_email_mismatch:
    'This invitation was issued to a different email address. Sign in as the invited account, then open the link again.',
  account_exists_sign_in:
    'An account already exists for this address. Sign in first, then open this link again.',
  already_accepted: 'This invitation has already been used.',
  expired: 'This invitation has expired. Ask your agency to send a new one.',
})

/**
 * A message containing "already_accepted" becomes "This invitation has already been used."; one
 * without a marker is shown as it is, and an empty one becomes the general sentence. The card gets
 * the sentence too, so its check for a used invitation reads this wording and not the marker.
 */
const explain = ({ message }: Error) =>
  REFUSALS.find(([marker]) => message.includes(marker))?.[1] ?? (message || 'Something went wrong.')

const schema = z.object({ name: z.string(), password: z.string().min(1, 'Please choose a password.') })
/**
 * With an own account no password field is rendered, so '' has to pass; the stricter schema would
 * stop the submit on a field that is not there.
 */
const ownAccountSchema = schema.extend({ password: z.string() })

export default function AcceptTeamInvitePage() {
  const { token, brandName } = useInvitation()
  const ownAccount = useOwnAccount()
  const accept = useAppMutation({
    mutationFn: (values: z.output<typeof schema>) =>
      callAgencyFunction('agency-manage', 'accept', { token, ...values }, { skipLog: true }),
    errorToast: false,
  })
  // The schema is chosen per render because ownAccount can change: it holds the user's email while
  // the confirmation is still loading and turns null if there is none.
  const form = useZodForm({
    schema: ownAccount ? ownAccountSchema : schema,
    defaultValues: { name: '', password: '' },
    onSubmit: accept.mutateAsync,
  })
  // After success an own account goes straight to /agency. Others go to /login?redirect=%2Fagency,
  // since joining does not sign them in here.
  return (
    <InvitationCard
      eyebrow="Team invitation"
      title={`Join the ${brandName} team`}
      subtitle={
        ownAccount
          ? `You join with the account that you are signed in to: ${ownAccount}`
          : 'Set a password to activate your account.'
      }
      // A member without a store has no page in the back office to land on.
      nextPath="/agency"
      failure={accept.error && new Error(explain(accept.error))}
      isOwnAccount={ownAccount !== null}
      done={
        accept.isSuccess &&
        `You have joined the ${brandName} team.${ownAccount ? '' : ' Sign in to get started.'}`
      }
    >
      <Form form={form} className="gap-5">
        {accept.error && <AuthNotice>{explain(accept.error)}</AuthNotice>}
        {!ownAccount && (
          <>
            <YourNameField form={formPart(form)} placeholder="Jane Doe" />
            <InvitedPasswordField form={formPart(form)} />
            <p className="text-ink-faint text-sm">
              This invitation is tied to the address it was sent to, so your account is created under that
              address.
            </p>
          </>
        )}
        <AuthButton loading={accept.isPending}>
          {accept.isPending ? 'Joining…' : 'Accept invitation'}
        </AuthButton>
      </Form>
    </InvitationCard>
  )
}
