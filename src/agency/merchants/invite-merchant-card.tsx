/*
 * Invites a merchant to open a new store under the agency. The form passes its values to
 * `inviteMerchant`, and a success refreshes both the clients and the agency's client invitations,
 * then clears the fields. The mutation and the form refer to each other, so their order and the
 * typed callback matter.
 */
import { Send } from 'lucide-react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { agencyInvitationsQuery } from '@/services/agencies/agency-service'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { clientsKey, inviteMerchant } from './merchants-service'

/**
 * An empty `name` is allowed, because `inviteMerchant` then uses the email as the name. The email
 * is required only through the disabled submit button.
 */
const schema = z.object({ name: z.string(), email: z.string() })

export function InviteMerchantCard({ agencyId }: { agencyId: string }) {
  const invite = useAppMutation({
    mutationFn: (values: z.output<typeof schema>) => inviteMerchant(agencyId, values),
    invalidates: [clientsKey(agencyId), agencyInvitationsQuery(agencyId, 'client').queryKey],
    // An invitation whose email didn't go out still counts as a success, since the invitation
    // exists. It gets a warning toast in place of the success one.
    successToast: ({ emailed }, { email }) =>
      emailed
        ? invitationToast({ title: 'Invitation sent', description: email, variant: 'success' })
        : {
            title: 'Invitation created (email not sent — check sender config)',
            description: email,
            variant: 'warning',
          },
    errorToast: 'Invite failed',
    // `form` is declared further down, which works because this runs only after a submit. The
    // written `void` lets TypeScript type `invite` without first having to type `form`, which is
    // built from it.
    onSuccess: (): void => form.discard(),
  })
  const form = useZodForm({ schema, defaultValues: { name: '', email: '' }, onSubmit: invite.mutateAsync })
  return (
    <Card
      title="Invite a merchant"
      description="They open a new store. To bring one that they already have, ask for it under Support, My requests."
    >
      <Form form={form} className="sm:flex-row sm:items-end">
        <TextField
          form={form}
          name="name"
          label="Merchant name"
          placeholder="Merchant name"
          className="flex-1"
        />
        <TextField
          form={form}
          name="email"
          label="Email"
          type="email"
          placeholder="owner@example.com"
          className="flex-1"
        />
        <Button
          type="submit"
          variant="primary"
          icon={<Send />}
          busy={invite.isPending}
          disabled={!form.watch('email')}
        >
          Send invitation
        </Button>
      </Form>
    </Card>
  )
}
