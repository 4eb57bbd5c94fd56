/*
 * Renders a notice with a one-field form that sends an agency owner's invitation. The address
 * passes the schema, then goes through the mutation to `inviteAgencyOwner`; on success the
 * agencies overview is invalidated, so what is built on it reloads.
 */
import { Send } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { emailAddress } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { Button } from '@/ui/button'
import { Notice } from '@/ui/notice'
import { agenciesOverviewQuery, inviteAgencyOwner } from './agencies-service'

const schema = z.object({ email: emailAddress('Enter an email address.') })

/** Sends the owner's invitation once more, or to another address. */
export function OwnerInvitationForm({ agencyId, email }: { agencyId: string; email: string }) {
  const invite = useAppMutation({
    // The agency comes from the props and the address from the form, so the operator can change
    // who is invited but not to which agency.
    mutationFn: (values: z.output<typeof schema>) => inviteAgencyOwner({ agency_id: agencyId, ...values }),
    invalidates: [agenciesOverviewQuery.queryKey],
    // The call can succeed without a mail going out, which `emailed` tells. The address is taken
    // from the submitted values, since the prop may still hold the earlier one.
    successToast: ({ emailed }, { email: address }) =>
      emailed
        ? invitationToast({ title: `Invitation sent to ${address}`, variant: 'success' })
        : 'The mail did not go out. We keep trying.',
    errorToast: 'Could not send the invitation',
  })
  const form = useZodForm({ schema, defaultValues: { email }, onSubmit: invite.mutateAsync })
  return (
    <Notice title="No owner has joined yet" className="mb-5">
      <p>
        {email ? `The invitation is for ${email}. ` : ''}
        Send it again, or to another address. Earlier links stop working.
      </p>
      <Form form={form} className="mt-3 flex-row flex-wrap items-end gap-2">
        <TextField form={form} name="email" label="Owner's email" type="email" className="w-full sm:w-72" />
        <Button type="submit" icon={<Send />} busy={form.isSubmitting}>
          Send invitation
        </Button>
      </Form>
    </Notice>
  )
}
