/*
 * Lists the people of a store and lets the current user edit, deactivate or remove those they have
 * rights over. One function decides these rights for each row, and both the status cell and the
 * action buttons ask it, so they can't disagree. Editing is handed to the parent, while status
 * changes and removals are sent from here. Before either takes someone's access away, the text
 * about the connections they leave behind is worked out, for the toast or the confirmation.
 */
import { Lock, Pencil, Trash2, Users } from 'lucide-react'
import { useAuth } from '@/foundation/auth/use-auth'
import type { Role } from '@/foundation/backend/records'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrentStore } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { canManageUser, type ManagementRight } from '@/foundation/users/role-levels'
import type { StoreUser } from '@/foundation/users/user-service'
import { UserAvatar } from '@/shared/avatars/user-avatar'
import { Badge, StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { keptConnections } from './staff-rights'
import { useDeleteUser, useUpdateUser } from './use-staff-actions'

interface UserListProps {
  users: StoreUser[]
  roles: Role[]
  /**
   * The role in the open store, which the parent works out; it may differ from the role on the
   * user's own account.
   */
  actorRole: string | null
  mayManage: boolean
  onEdit: (user: StoreUser) => void
}

/**
 * Has the same shape as the answer of canManageUser, so callers need not know which check refused.
 */
const refused = (reason: string): ManagementRight => ({ canEdit: false, canDelete: false, reason })

/**
 * Both texts are rendered and the stylesheet hides one of them, so no script has to measure the
 * width. Below the md breakpoint the narrow one shows, from there on the wide one.
 */
function ByWidth({ narrow, wide }: { narrow: string; wide: string }) {
  return (
    <>
      <span className="md:hidden">{narrow}</span>
      <span className="max-md:hidden">{wide}</span>
    </>
  )
}

function LastLogin({ user }: { user: StoreUser }) {
  const timeZone = useStoreTimezone()
  // The last activity stands in if no login is recorded; 'Never' appears only when both are
  // missing.
  const at = user.last_login_at ?? user.last_active
  if (!at) return 'Never'
  return <ByWidth narrow={formatStoreDate(at, timeZone)} wide={formatStoreDateTime(at, timeZone)} />
}

function Person({ user }: { user: StoreUser }) {
  return (
    <span className="flex min-w-0 items-center gap-3">
      <UserAvatar avatar={user.avatar} name={user.name} email={user.email} />
      <span className="min-w-0">
        <span className="block truncate font-medium text-ink">{user.name}</span>
        <span className="block truncate font-normal text-ink-soft text-xs">{user.email}</span>
      </span>
    </span>
  )
}

export function UserList({ users, roles, actorRole, mayManage, onEdit }: UserListProps) {
  const { user: actor } = useAuth()
  // While no store is loaded this is null, which matches no user id, so nobody is marked as the
  // owner.
  const ownerId = useCurrentStore().store?.owner_id ?? null
  const { confirm, dialog } = useConfirmDialog()
  const update = useUpdateUser()
  const remove = useDeleteUser()

  // The first refusal wins, and its reason becomes the tooltip in the action column. The checks go
  // from being signed in, through the general right to manage, to the comparison with this one
  // user.
  function rightsOver(user: StoreUser) {
    if (!actor) return refused('Not authenticated')
    // Rank alone is not enough: a store manager may only look, and the backend refuses their changes.
    if (!mayManage) return refused('Your role does not have permission to manage users')
    // The role passed is actorRole, so rank is judged by the role in this store.
    return canManageUser({ id: actor.id, role: actorRole }, user, ownerId, roles)
  }

  // The message ends with the connections that stay behind, such as an owner's API keys. No next
  // role is given, which means that the person leaves.
  async function askToDelete(user: StoreUser) {
    const isConfirmed = await confirm({
      title: `Remove ${user.name || user.email} from this store?`,
      message: `They lose access to this store at once. Their own account and what they recorded here stay. ${keptConnections(user, roles)}`,
      confirmLabel: 'Remove',
      tone: 'danger',
      undo: 'You can add them again later.',
    })
    // Cancelling does nothing. The result isn't awaited, as the hook's toasts report success and
    // failure.
    if (isConfirmed) remove.mutate(user)
  }

  // Falls back to the stored name if the role has no label or is no longer in the list, so the
  // badge is not blank.
  const role = (user: StoreUser) => (
    <Badge tone={user.id === ownerId ? 'brand' : 'neutral'}>
      {roles.find(({ name }) => name === user.role)?.label ?? user.role}
    </Badge>
  )

  function status(user: StoreUser) {
    // Any status other than 'active' counts as inactive here, so a click on it activates the user.
    const isActive = user.status === 'active'
    const badge = <StatusBadge tone={isActive ? 'success' : 'neutral'}>{user.status}</StatusBadge>
    // Without the right to edit, the same badge appears as plain text, not as a button that would
    // be refused.
    if (!rightsOver(user).canEdit) return badge
    return (
      <Button
        size="sm"
        title={isActive ? 'Deactivate' : 'Activate'}
        busy={update.pendingInput?.id === user.id}
        onClick={() =>
          update.mutate(
            isActive
              ? { id: user.id, status: 'inactive', advice: keptConnections(user, roles) }
              : { id: user.id, status: 'active' },
          )
        }
      >
        {badge}
      </Button>
    )
  }

  // If both rights are missing, a lock takes the place of the buttons. If only one is, both
  // buttons stay and the refused one is disabled.
  function actions(user: StoreUser) {
    const { canEdit, canDelete, reason } = rightsOver(user)
    if (!canEdit && !canDelete) {
      // The owner gets a text of their own, because the reason from the rights check would
      // describe the viewer and not why this row is locked.
      const isOwner = user.id === ownerId
      return (
        <span
          title={isOwner ? 'Store owner is protected' : reason}
          className="inline-flex items-center gap-1.5 whitespace-nowrap text-ink-faint text-xs"
        >
          <Lock aria-hidden="true" className="size-3.5" />
          {isOwner ? (
            <ByWidth narrow="Protected Owner" wide="Protected" />
          ) : (
            <ByWidth narrow="No Permission" wide="No Access" />
          )}
        </span>
      )
    }
    return (
      <>
        <IconButton label="Edit user" icon={<Pencil />} disabled={!canEdit} onClick={() => onEdit(user)} />
        <IconButton
          label="Delete user"
          icon={<Trash2 />}
          disabled={!canDelete}
          busy={remove.pendingInput?.id === user.id}
          onClick={() => askToDelete(user)}
        />
      </>
    )
  }

  // On small screens the user and role columns are hidden, since the same two appear there as the
  // primary and trailing parts. The confirmation dialog has to be rendered here for askToDelete to
  // get an answer.
  return (
    <>
      <ResponsiveDataList
        label="Users"
        items={users}
        rowKey={({ id }) => id}
        columns={[
          { key: 'user', header: 'User', mobile: 'hidden', cell: (user) => <Person user={user} /> },
          { key: 'role', header: 'Role', mobile: 'hidden', cell: role },
          { key: 'status', header: 'Status', mobile: 'meta', cell: status },
          { key: 'login', header: 'Last Login', mobile: 'meta', cell: (user) => <LastLogin user={user} /> },
        ]}
        primary={(user) => <Person user={user} />}
        trailing={role}
        actions={actions}
        actionsHeader="Actions"
        empty={<EmptyState icon={<Users />} title="No users found" />}
      />
      {dialog}
    </>
  )
}
