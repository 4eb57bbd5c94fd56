/*
 * Lists the holders of one kind of access and lets an operator revoke it or, for super admins,
 * change the role behind it. The same component serves both kinds: kind supplies the flag to clear
 * and the wording, while holders arrive already loaded from the page. Revoking runs from the row
 * button through a confirmation to setAccess, then invalidates ACCESS_KEY. Role changes are handed
 * to RoleDialog.
 */
import { SlidersHorizontal, UserX } from 'lucide-react'
import { useState } from 'react'
import { useAuth } from '@/foundation/auth/use-auth'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { Badge } from '@/ui/badge'
import type { DataListColumn } from '@/ui/data-list-types'
import { IconButton } from '@/ui/icon-button'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import type { AccessKind } from './access-kinds'
import { ACCESS_KEY, type AccessHolder, setAccess } from './access-service'
import { capabilityLabel, roleLabel } from './operator-roles'
import { RoleDialog } from './role-dialog'

/**
 * The || also turns an empty name into a dash, which ?? would not.
 */
const nameOf = ({ name }: AccessHolder) => name || '—'

/**
 * Holders without an assignment, such as those in the developer list, get nothing here. The
 * capability all stands for the whole set, so it shows as the badge alone; otherwise the
 * capabilities are spelled out below it.
 */
function roleOf({ assignment }: AccessHolder) {
  if (!assignment) return null
  const holdsAll = assignment.capabilities.includes('all')
  return (
    <>
      <Badge tone={holdsAll ? 'brand' : 'neutral'}>{roleLabel(assignment.role)}</Badge>
      {!holdsAll && (
        <span className="mt-0.5 block max-w-64 whitespace-normal text-xs">
          {assignment.capabilities.map(capabilityLabel).join(', ')}
        </span>
      )}
    </>
  )
}

export function AccessList({ kind, holders }: { kind: AccessKind; holders: AccessHolder[] }) {
  const { user } = useAuth()
  const timeZone = useStoreTimezone()
  const { confirm, dialog } = useConfirmDialog()
  // Keeps the row as it was when its button was clicked. RoleDialog uses that assignment as the
  // starting point its changes are compared with.
  const [editing, setEditing] = useState<AccessHolder | null>(null)
  // Besides adding the role column and the role button, this hides the revoke button on the
  // signed-in operator's own row. In the developer list the own row keeps it.
  const areOperators = kind.flag === 'is_super_admin'
  // The mutation input is the whole holder, not just the id: the toast needs the email, and
  // pendingInput tells which row's button to disable while the call runs.
  const revoke = useAppMutation({
    mutationFn: ({ id }: AccessHolder) => setAccess(id, kind.flag, false),
    invalidates: [ACCESS_KEY],
    successToast: (_, { email }) => ({ title: 'Revoked', description: email, variant: 'success' }),
    errorToast: 'Revoke failed',
  })

  // Nothing is written until the dialog resolves to a truthy answer. The promise is not awaited by
  // the click handler, hence the void there.
  async function askToRevoke(holder: AccessHolder) {
    const isConfirmed = await confirm({
      title: `Revoke ${kind.noun} access?`,
      message: `${holder.email} loses it right away.${kind.revokeHelp}`,
      confirmLabel: 'Revoke',
      tone: 'danger',
      undo: 'You can grant it again.',
    })
    if (isConfirmed) revoke.mutate(holder)
  }

  // Name and email are hidden on mobile because the list already gets them as primary and
  // secondary. The role column is filtered out by its key, so renaming that key must be matched in
  // the filter.
  const columns: DataListColumn<AccessHolder>[] = [
    { key: 'name', header: 'Name', cell: nameOf, className: 'font-medium text-ink', mobile: 'hidden' },
    { key: 'email', header: 'Email', cell: ({ email }) => email, mobile: 'hidden' },
    { key: 'role', header: 'Role', cell: roleOf, mobile: 'meta' },
    {
      key: 'login',
      header: 'Last login',
      cell: ({ last_login_at }) => (last_login_at ? formatStoreDateTime(last_login_at, timeZone) : '—'),
      mobile: 'meta',
    },
    {
      key: 'since',
      header: 'Since',
      cell: ({ created_at }) => formatStoreDate(created_at, timeZone),
      mobile: 'meta',
    },
  ]
  return (
    <>
      <ResponsiveDataList
        label={kind.label}
        items={holders}
        columns={columns.filter(({ key }) => areOperators || key !== 'role')}
        rowKey={({ id }) => id}
        primary={nameOf}
        secondary={({ email }) => email}
        actionsHeader="Actions"
        actions={(holder) => (
          <>
            {areOperators && (
              <IconButton
                label="Change what this operator may do"
                icon={<SlidersHorizontal />}
                onClick={() => setEditing(holder)}
              />
            )}
            {!(areOperators && holder.id === user?.id) && (
              <IconButton
                label={kind.revoke}
                icon={<UserX />}
                disabled={revoke.pendingInput?.id === holder.id}
                onClick={() => void askToRevoke(holder)}
              />
            )}
          </>
        )}
      />
      {editing && <RoleDialog operator={editing} onClose={() => setEditing(null)} />}
      {dialog}
    </>
  )
}
