/*
 * Lists the invitations of the current store with their role, status and dates, and offers to
 * resend or revoke them. The query result passes through QueryState, which calls the inner
 * function with the loaded invitations. The same small cell functions serve the table columns and
 * the compact mobile layout, so both show the same text. Resending and revoking are wired up by
 * useInvitationActions, whose dialog has to be rendered here along with the list.
 */
import { useQuery } from '@tanstack/react-query'
import { Mail } from 'lucide-react'
import type { ReactNode } from 'react'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { formatCount } from '@/foundation/text/plural'
import { INVITATION_STATUS_TONES, useInvitationActions } from '@/shared/invitations/use-invitation-actions'
import { QueryState } from '@/shared/lists/query-state'
import { StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { capitalizeFieldName } from './activity/audit-labels'
import { type Invitation, invitationsQuery } from './staff-service'
import { useResendInvitation, useRevokeInvitation } from './use-staff-actions'

/**
 * The order here is the order of the columns. "as const" keeps the keys as literal types, which
 * lets row[key] be checked against Invitation.
 */
const DATES = [
  ['created_at', 'Sent'],
  ['accepted_at', 'Accepted'],
  ['expires_at', 'Expires'],
] as const

const roleOf = ({ role }: Invitation) => capitalizeFieldName(role)
/**
 * The tone is looked up by the raw status, and only the visible text is capitalized.
 */
const statusOf = ({ status }: Invitation) => (
  <StatusBadge tone={INVITATION_STATUS_TONES[status]}>{capitalizeFieldName(status)}</StatusBadge>
)

/**
 * The button given by the parent appears only in the empty state, as the way to a first
 * invitation.
 */
export function InvitationsTab({ addButton }: { addButton: ReactNode }) {
  const query = useQuery(invitationsQuery(useStoreId()))
  const timeZone = useStoreTimezone()
  // Each row's actions and the dialog come from the same call, so they belong together: rendering
  // the actions without the dialog would leave its messages nowhere to appear.
  const { actions, dialog } = useInvitationActions<Invitation>({
    resend: useResendInvitation(),
    resendLabel: 'Resend this invitation',
    revoke: useRevokeInvitation(),
    revokeMessage: 'Their invitation link stops working immediately.',
  })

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
                // Email, role and status are hidden as columns on mobile because primary,
                // secondary and trailing below already show them there.
                cell: ({ email }) => email,
              },
              { key: 'role', header: 'Role', mobile: 'hidden', cell: roleOf },
              { key: 'status', header: 'Status', mobile: 'hidden', cell: statusOf },
              ...DATES.map(([key, header]) => ({
                key,
                header,
                mobile: 'meta' as const,
                // A date that is not set shows a dash, such as "Accepted" for an invitation still
                // waiting. The others are shown in the store's time zone, not the browser's.
                cell: (row: Invitation) => (row[key] ? formatStoreDateTime(row[key], timeZone) : '—'),
              })),
            ]}
            primary={({ email }) => email}
            secondary={roleOf}
            trailing={statusOf}
            actions={actions}
            actionsHeader="Actions"
            empty={
              <EmptyState
                icon={<Mail />}
                title="No invitations have been sent for this store yet."
                action={addButton}
              />
            }
          />
          {dialog}
        </div>
      )}
    </QueryState>
  )
}
