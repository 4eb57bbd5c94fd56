import { useQuery } from '@tanstack/react-query'
import { Ban, Mail, Send } from 'lucide-react'
import { explainedAs } from '@/foundation/backend/error-toast'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type AgencyInvitation, agencyInvitationsQuery } from '@/services/agencies/agency-service'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge, type Tone } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { AGENCY_ROLE_LABELS } from './team-roles'
import { resendAgencyInvitation, revokeAgencyInvitation } from './team-service'

const STATUS_TONES: Record<string, Tone> = { accepted: 'success', pending: 'warning' }

const roleLabel = ({ role }: AgencyInvitation) => (role ? AGENCY_ROLE_LABELS[role] : '—')

const statusBadge = ({ status }: AgencyInvitation) => (
  <StatusBadge tone={STATUS_TONES[status]}>{status}</StatusBadge>
)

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
    cell: ({ last_sent_at, created_at, sent_count }) =>
      formatStoreDateTime(last_sent_at ?? created_at, timeZone) + (sent_count > 1 ? ` ×${sent_count}` : ''),
  },
  { key: 'expires', header: 'Expires', cell: ({ expires_at }) => formatStoreDateTime(expires_at, timeZone) },
]

export function InvitationsTab({ agencyId }: { agencyId: string }) {
  const invitations = agencyInvitationsQuery(agencyId, 'member')
  const query = useQuery(invitations)
  const timeZone = useStoreTimezone()
  const { confirm, dialog } = useConfirmDialog()
  const resend = useAppMutation({
    mutationFn: ({ id }: AgencyInvitation) => resendAgencyInvitation(id),
    invalidates: [invitations.queryKey],
    successToast: (_, { email }) => ({ title: 'Invitation resent', description: email, variant: 'success' }),
    errorToast: explainedAs('Could not resend'),
  })
  const revoke = useAppMutation({
    mutationFn: ({ id }: AgencyInvitation) => revokeAgencyInvitation(id),
    invalidates: [invitations.queryKey],
    successToast: (_, { email }) => ({ title: 'Invitation revoked', description: email, variant: 'success' }),
    errorToast: explainedAs('Could not revoke'),
  })
  async function askToRevoke(invitation: AgencyInvitation) {
    const confirmed = await confirm({
      title: `Revoke the invitation for ${invitation.email}?`,
      message: 'Their invitation link stops working immediately.',
      confirmLabel: 'Revoke',
      tone: 'danger',
    })
    if (confirmed) revoke.mutate(invitation)
  }
  const actions = (invitation: AgencyInvitation) =>
    invitation.status === 'pending' ? (
      <>
        <IconButton
          label="Send this invitation again"
          icon={<Send />}
          busy={resend.pendingInput?.id === invitation.id}
          onClick={() => resend.mutate(invitation)}
        />
        <IconButton
          label="Revoke this invitation"
          icon={<Ban />}
          busy={revoke.pendingInput?.id === invitation.id}
          onClick={() => askToRevoke(invitation)}
        />
      </>
    ) : (
      '—'
    )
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
            actions={actions}
          />
          {dialog}
        </>
      )}
    </QueryState>
  )
}
