/*
 * Shows the agency's team and lets managers change a member's role or remove the member. One query
 * feeds the list, and a removal invalidates its key so that the rows are read again. The pencil
 * puts a row into state, which mounts RoleDialog, while the bin asks for confirmation before it
 * runs the mutation. Both dialogs sit outside QueryState, so they stay mounted whatever state the
 * list is in.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Trash2, Users } from 'lucide-react'
import { useState } from 'react'
import { explainedAs } from '@/foundation/backend/error-toast'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { QueryState } from '@/shared/lists/query-state'
import { Badge, StatusBadge } from '@/ui/badge'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { type DataListColumn, ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { ManagersOnly } from '../managers-only'
import { RoleDialog } from './role-dialog'
import { AGENCY_ROLE_LABELS, sectionLabels } from './team-roles'
import { type AgencyMember, agencyMembersQuery, removeAgencyMember } from './team-service'

/**
 * Uses || and not ??, so an empty name falls through to the email just as null does. The result is
 * put into sentences, hence the wording of the last fallback.
 */
const who = ({ name, email }: AgencyMember) => name || email || 'this person'

const statusBadge = ({ status }: AgencyMember) => (
  <StatusBadge tone={status === 'active' ? 'success' : 'warning'}>{status}</StatusBadge>
)

/**
 * These columns need nothing from the component, so they are built once. The joining date depends
 * on the store's time zone and is therefore appended during rendering.
 */
const COLUMNS: DataListColumn<AgencyMember>[] = [
  {
    key: 'member',
    header: 'Member',
    mobile: 'hidden',
    cell: ({ name, email }) => (
      <>
        <p className="font-medium text-ink">{name || '—'}</p>
        <p className="text-xs">{email}</p>
      </>
    ),
  },
  {
    key: 'role',
    header: 'Role',
    // sectionLabels gives an empty string when the capabilities contain "all", and empty:hidden
    // then removes the paragraph along with its margin. With merchants and support it reads
    // "Merchants, Support".
    cell: ({ role, capabilities }) => (
      <>
        <Badge tone={role === 'owner' ? 'brand' : 'neutral'}>{AGENCY_ROLE_LABELS[role]}</Badge>
        <p className="mt-1 text-xs empty:hidden">{sectionLabels(capabilities)}</p>
      </>
    ),
  },
  { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
]

export function MembersTab({ agencyId }: { agencyId: string }) {
  const members = agencyMembersQuery(agencyId)
  const query = useQuery(members)
  const timeZone = useStoreTimezone()
  // Holds the row being edited, or null when no dialog is open. Closing unmounts RoleDialog, so
  // its form starts afresh from the chosen row the next time.
  const [editedMember, setEditedMember] = useState<AgencyMember | null>(null)
  const { confirm, dialog } = useConfirmDialog()
  // The input is the whole member, since the toast needs a name after the removal. The row's
  // button compares pendingInput with its own id, so just the member being removed shows as busy.
  const remove = useAppMutation({
    // The backend identifies a member by user_id within the agency, whereas the list uses the
    // row's own id as its key. The two must not be swapped.
    mutationFn: (member: AgencyMember) => removeAgencyMember(agencyId, member.user_id),
    invalidates: [members.queryKey],
    successToast: (_, member) => ({
      title: 'Removed',
      description: `${who(member)} no longer has access.`,
      variant: 'success',
    }),
    errorToast: explainedAs('Could not remove'),
  })
  // Waits for the answer before anything is sent, so declining leaves the team untouched. The
  // mutation is started with mutate and not awaited: its outcome is reported through the toasts
  // above.
  async function askToRemove(member: AgencyMember) {
    const isConfirmed = await confirm({
      title: `Remove ${who(member)} from the team?`,
      message:
        'They lose access to this agency immediately. Merchants who have taken them on in their own stores, or connected apps of theirs, end that there themselves.',
      confirmLabel: 'Remove',
      tone: 'danger',
      undo: 'You can invite them again later.',
    })
    if (isConfirmed) remove.mutate(member)
  }
  return (
    <>
      <QueryState
        query={query}
        errorTitle="Could not load the team"
        empty={
          <EmptyState icon={<Users />} title="No team members yet" description="Invite your first above." />
        }
      >
        {(rows) => (
          <ResponsiveDataList
            label="Members"
            items={rows}
            rowKey={({ id }) => id}
            columns={[
              ...COLUMNS,
              {
                key: 'joined',
                header: 'Joined',
                // Defined inside the render function because it closes over the time zone.
                cell: ({ created_at }) => formatStoreDateTime(created_at, timeZone),
              },
            ]}
            primary={({ name, email }) => name || email}
            secondary={({ name, email }) => name && email}
            trailing={statusBadge}
            actionsHeader="Actions"
            actions={(member) => (
              <ManagersOnly>
                <IconButton
                  label="Change this member's role"
                  icon={<Pencil />}
                  onClick={() => setEditedMember(member)}
                />
                <IconButton
                  label="Remove from the team"
                  icon={<Trash2 />}
                  busy={remove.pendingInput?.id === member.id}
                  onClick={() => askToRemove(member)}
                />
              </ManagersOnly>
            )}
          />
        )}
      </QueryState>
      {editedMember && <RoleDialog member={editedMember} onClose={() => setEditedMember(null)} />}
      {dialog}
    </>
  )
}
