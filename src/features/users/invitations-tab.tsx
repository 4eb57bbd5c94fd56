import { useQuery } from '@tanstack/react-query'
import { Ban, Mail, Send } from 'lucide-react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge, type Tone } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { capitalizeFieldName } from './activity/audit-labels'
import { type Invitation, invitationsQuery } from './staff-service'
import { useResendInvitation, useRevokeInvitation } from './use-staff-actions'

const TONES: Record<string, Tone> = { accepted: 'success', pending: 'warning' }
const DATES = [
  ['created_at', 'Sent'],
  ['accepted_at', 'Accepted'],
  ['expires_at', 'Expires'],
] as const

const roleOf = ({ role }: Invitation) => capitalizeFieldName(role)
const statusOf = ({ status }: Invitation) => (
  <StatusBadge tone={TONES[status]}>{capitalizeFieldName(status)}</StatusBadge>
)

export function InvitationsTab() {
  const query = useQuery(invitationsQuery(useStoreId()))
  const timeZone = useStoreTimezone()
  const { confirm, dialog } = useConfirmDialog()
  const resend = useResendInvitation()
  const revoke = useRevokeInvitation()

  async function askToRevoke(invitation: Invitation) {
    const isSure = await confirm({
      title: `Revoke the invitation for ${invitation.email}?`,
      message: 'Their invitation link stops working immediately. You can invite them again later.',
      confirmLabel: 'Revoke',
      tone: 'danger',
    })
    if (isSure) revoke.mutate(invitation)
  }

  const actions = (invitation: Invitation) =>
    invitation.status === 'pending' ? (
      <>
        <IconButton
          label="Resend this invitation"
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
    <QueryState query={query} errorTitle="Failed to load data">
      {(invitations) => (
        <div className="flex flex-col gap-3">
          <header className="flex items-baseline justify-between gap-4">
            <h2 className="font-semibold text-base text-ink">Invited Users</h2>
            <p className="text-ink-soft text-sm">{formatCount(invitations.length, 'invitation')}</p>
          </header>
          <ResponsiveDataList<Invitation>
            label="Invitations"
            items={invitations}
            rowKey={({ id }) => id}
            columns={[
              {
                key: 'email',
                header: 'Email',
                mobile: 'hidden',
                className: 'text-ink',
                cell: ({ email }) => email,
              },
              { key: 'role', header: 'Role', mobile: 'hidden', cell: roleOf },
              { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
              ...DATES.map(([key, header]) => ({
                key,
                header,
                mobile: 'meta' as const,
                cell: (row: Invitation) => (row[key] ? formatStoreDateTime(row[key], timeZone) : '—'),
              })),
            ]}
            primary={({ email }) => email}
            secondary={roleOf}
            trailing={statusOf}
            actions={actions}
            actionsHeader="Actions"
            empty={<EmptyState icon={<Mail />} title="No invitations have been sent for this store yet." />}
          />
          {dialog}
        </div>
      )}
    </QueryState>
  )
}
