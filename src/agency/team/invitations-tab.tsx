/*
 * Shows an agency's invitations as a list in which managers can resend or revoke them. One query
 * supplies the rows, and both mutations invalidate its key, so the list is read again after either
 * of them. useInvitationActions takes the two mutations and gives back the actions for a row and
 * one dialog, which is rendered once beside the list rather than per row. Dates are formatted in
 * the store's time zone, which the component hands to the column builder.
 */
import { useQuery } from '@tanstack/react-query'
import { Mail } from 'lucide-react'
import { explainedAs } from '@/foundation/backend/error-toast'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type AgencyInvitation, agencyInvitationsQuery } from '@/services/agencies/agency-service'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { INVITATION_STATUS_TONES, useInvitationActions } from '@/shared/invitations/use-invitation-actions'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { ManagersOnly } from '../managers-only'
import { AGENCY_ROLE_LABELS } from './team-roles'
import { resendAgencyInvitation, revokeAgencyInvitation } from './team-service'

/**
 * The role may be absent, and the label map has entries only for real roles, so such a row shows a
 * dash.
 */
const roleLabel = ({ role }: AgencyInvitation) => (role ? AGENCY_ROLE_LABELS[role] : '—')

const statusBadge = ({ status }: AgencyInvitation) => (
  <StatusBadge tone={INVITATION_STATUS_TONES[status]}>{status}</StatusBadge>
)

/**
 * This is a function and not a constant because the time zone comes from a hook and is known only
 * while rendering. The columns hidden on mobile are the ones that the list below also receives as
 * primary, secondary and trailing.
 */
const columnsIn = (timeZone: string): DataListColumn<AgencyInvitation>[] => [
  {
    key: 'email',
    header: 'Email',
    mobile: 'hidden',
    className: 'font-medium text-ink',
    cell: ({ email }) => email,
  },
  { key: 'role', header: 'Role', mobile: 'hidden', cell: roleLabel },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
  {
    key: 'sent',
    header: 'Sent',
    // Falls back to the creation time when there is no last sending. The count is added only above
    // one: a sent_count of 3 puts " ×3" after the date, while 1 leaves the date alone.
    cell: ({ last_sent_at, created_at, sent_count }) =>
      formatStoreDateTime(last_sent_at ?? created_at, timeZone) + (sent_count > 1 ? ` ×${sent_count}` : ''),
  },
  { key: 'expires', header: 'Expires', cell: ({ expires_at }) => formatStoreDateTime(expires_at, timeZone) },
]

export function InvitationsTab({ agencyId }: { agencyId: string }) {
  // Kept as an object so that the key being read and the key being invalidated can't drift apart.
  const invitations = agencyInvitationsQuery(agencyId, 'member')
  const query = useQuery(invitations)
  const timeZone = useStoreTimezone()
  // The mutation takes the whole row although the backend needs only its id, because the toast
  // reads the email from that same input.
  const resend = useAppMutation({
    mutationFn: ({ id }: AgencyInvitation) => resendAgencyInvitation(id),
    invalidates: [invitations.queryKey],
    successToast: (_, { email }) =>
      invitationToast({ title: 'Invitation resent', description: email, variant: 'success' }),
    errorToast: explainedAs('Could not resend'),
  })
  const revoke = useAppMutation({
    mutationFn: ({ id }: AgencyInvitation) => revokeAgencyInvitation(id),
    invalidates: [invitations.queryKey],
    successToast: (_, { email }) => ({ title: 'Invitation revoked', description: email, variant: 'success' }),
    errorToast: explainedAs('Could not revoke'),
  })
  // Both mutations have the same input type, the invitation row, which is what lets one hook drive
  // them from the row passed to actions.
  const { actions, dialog } = useInvitationActions<AgencyInvitation>({
    resend,
    resendLabel: 'Send this invitation again',
    revoke,
    revokeMessage: 'Their invitation link stops working immediately.',
  })
  return (
    <QueryState
      query={query}
      errorTitle="Could not load the invitations"
      empty={
        <EmptyState
          icon={<Mail />}
          title="No invitations yet"
          description="Invitations you send appear here until they are accepted."
        />
      }
    >
      {(rows) => (
        <>
          <p className="mb-3 text-ink-soft text-sm">
            {`${rows.filter(({ status }) => status === 'pending').length} pending of ${rows.length}`}
          </p>
          <ResponsiveDataList
            label="Invitations"
            items={rows}
            rowKey={({ id }) => id}
            columns={columnsIn(timeZone)}
            primary={({ email }) => email}
            secondary={roleLabel}
            trailing={statusBadge}
            actionsHeader="Actions"
            actions={(row) => <ManagersOnly>{actions(row)}</ManagersOnly>}
          />
          {dialog}
        </>
      )}
    </QueryState>
  )
}
