/*
 * Shows an agency's team: a card for inviting someone, and tabs for members and invitations. The
 * invite card sits inside `ManagersOnly`, whereas the tabs are rendered outside it. Sending an
 * invitation invalidates the query for invitations of kind `member`.
 */
import { UserPlus } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import { explainedAs } from '@/foundation/backend/error-toast'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { agencyInvitationsQuery, sendAgencyInvitation } from '@/services/agencies/agency-service'
import { SelectField, TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { keepEnter } from '@/shared/forms/keep-enter'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { PageHeader } from '@/ui/page-header'
import { TabPanel, Tabs } from '@/ui/tabs'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import { InvitationsTab } from './invitations-tab'
import { MembersTab } from './members-tab'
import { AGENCY_ROLE_DESCRIPTIONS, AGENCY_ROLE_LABELS, AGENCY_ROLES } from './team-roles'

const TABS = [
  { value: 'members', label: 'Members' },
  { value: 'invites', label: 'Invitations' },
]

/**
 * The order is written out here because it is the order of the select, starting with the default
 * `admin`. `as const` keeps the values as literal types, so they can index the labels.
 */
const ROLE_OPTIONS = (['admin', 'member', 'owner'] as const).map((value) => ({
  value,
  label: AGENCY_ROLE_LABELS[value],
}))

/**
 * The email is taken as any string; the role has to be one of `AGENCY_ROLES`.
 */
const schema = z.object({ email: z.string(), role: z.enum(AGENCY_ROLES) })

/**
 * Stays in place after an invitation, so several people can be invited in a row.
 */
function InviteMemberCard({ agencyId }: { agencyId: string }) {
  const invite = useAppMutation({
    mutationFn: (values: z.output<typeof schema>) =>
      sendAgencyInvitation({ agency_id: agencyId, kind: 'member', ...values }),
    invalidates: [agencyInvitationsQuery(agencyId, 'member').queryKey],
    // The request can succeed without the email going out. The invitation exists in both cases, so
    // the second toast names the address and points to Resend instead of asking for the form to be
    // filled in again.
    successToast: ({ emailed }, { email }) =>
      emailed
        ? invitationToast({ title: 'Invitation sent', description: email, variant: 'success' })
        : {
            title: 'Invitation created',
            description: `${email} — the email could not be sent. If the address is right, use Resend from the Invitations tab.`,
            variant: 'destructive',
          },
    errorToast: explainedAs('Invite failed'),
    // `form` is declared below, which works because this runs only after a successful send. The
    // explicit `void` keeps the two declarations from needing each other's inferred type.
    onSuccess: (): void => form.discard(),
  })
  const form = useZodForm({
    schema,
    defaultValues: { email: '', role: 'admin' },
    onSubmit: invite.mutateAsync,
  })
  // `email` enables the button as soon as it is not empty, and `role` picks the description under
  // the form, so that text changes along with the select.
  const { email, role } = form.watch()
  return (
    <Card title="Invite a team member">
      <Form form={form} className="sm:flex-row sm:items-end">
        <TextField
          form={form}
          name="email"
          label="Email"
          type="email"
          placeholder="colleague@example.com"
          className="flex-1"
          // It would invite them before their role is chosen.
          onKeyDown={keepEnter}
        />
        <SelectField form={form} name="role" label="Role" options={ROLE_OPTIONS} className="sm:w-40" />
        <Button type="submit" variant="primary" icon={<UserPlus />} busy={invite.isPending} disabled={!email}>
          Invite
        </Button>
      </Form>
      <p className="mt-3 text-ink-faint text-xs">
        {`${AGENCY_ROLE_DESCRIPTIONS[role]} The invitation can only be accepted by the address it is sent to.`}
      </p>
    </Card>
  )
}

export default function AgencyTeamPage() {
  const { agency } = useAgency()
  // Only the chosen tab's component is mounted, so state held inside the other one is lost on a
  // switch.
  const [tab, setTab] = useState('members')
  return (
    <div className="flex flex-col gap-4">
      <PageHeader
        title="Team"
        description="The people who operate this agency. Owners manage its people, and admins manage merchants."
      />
      <ManagersOnly>
        <InviteMemberCard agencyId={agency.id} />
      </ManagersOnly>
      <Tabs label="Members and invitations" items={TABS} value={tab} onValueChange={setTab}>
        <TabPanel value={tab}>
          {tab === 'members' ? <MembersTab agencyId={agency.id} /> : <InvitationsTab agencyId={agency.id} />}
        </TabPanel>
      </Tabs>
    </div>
  )
}
