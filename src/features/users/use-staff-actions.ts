/*
 * Wraps each staff write in a mutation hook that refreshes the staff queries and words the toasts.
 * The store id reaches a service in one of two ways: as an argument, or through the store context,
 * which is set just before the write. Failures go through one shared explainer, except for
 * deleting a role, which has a message of its own. The role hooks define no success toast, while
 * those for users and invitations do.
 */
import { setStoreContext } from '@/foundation/backend/backend-client'
import { explainBackendError, getErrorMessage } from '@/foundation/backend/backend-errors'
import { EdgeFunctionError } from '@/foundation/backend/edge-functions'
import type { Role, RowChanges } from '@/foundation/backend/records'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { resendUserInvitation, revokeUserInvitation } from '@/foundation/users/invitation-service'
import { changeRolePermissions, createRole, deleteRole, updateRole } from '@/foundation/users/role-service'
import { deleteUser, type StoreUser, updateUser } from '@/foundation/users/user-service'
import { invitationToast } from '@/shared/invitations/invitation-toast'
import { addUser, type Invitation, type RoleValues, type UserValues } from './staff-service'

/**
 * Matches the 'staff' part of the query keys in the staff service, so one write refreshes users,
 * roles, activity and invitations together. A new role, for instance, also belongs in the activity
 * log.
 */
const invalidates = [['staff']]

/**
 * Takes the title now and the error later, which is the shape that errorToast expects.
 */
const explained = (fallbackTitle: string) => (error: Error) => {
  const { title, description } = explainBackendError(error, fallbackTitle)
  // An edge function's own message wins if it has one. An empty message, or any other kind of
  // error, falls through to the general description.
  return { title, description: (error instanceof EdgeFunctionError && error.rawMessage) || description }
}

/** For services that work on the open store without being told which it is. */
const inStore =
  <Input, Result>(write: (input: Input) => Promise<Result>) =>
  async (storeId: string, input: Input) => {
    // Awaited first, or the write could run against the store that was set before.
    await setStoreContext(storeId)
    return write(input)
  }

/**
 * The roles are needed because addUser copies the permissions of the chosen role into a user who
 * joins at once.
 */
export const useAddUser = (roles: Role[]) =>
  useStoreMutation({
    mutationFn: (storeId, values: UserValues) => addUser(storeId, values, roles),
    invalidates,
    // The three outcomes of addUser differ in what the person must do next, so each has its own
    // text. Only the invited ones hear about setting a password, since someone who joined already
    // has one.
    successToast: (outcome, { name, email }) => {
      const password = 'They set their own password when they accept.'
      // The write itself succeeded here, so this arrives as a success and has to be given the
      // destructive look by hand.
      if (outcome === 'not-emailed') {
        return {
          variant: 'destructive',
          title: 'Invitation created',
          description: `The invitation for ${email} was created, but the email could not be sent. If the address is right, use Resend from the Invited Users tab; if not, revoke the invitation there.\n${password}`,
        }
      }
      return outcome === 'joined'
        ? {
            variant: 'success',
            title: 'User added to store',
            description: `${name} has been added to your store.\nThey can login with their existing credentials. Let them know, as no email goes out.`,
          }
        : invitationToast({
            variant: 'success',
            title: 'Invitation sent',
            description: `An invitation email has been sent to ${email}.\n${password}`,
          })
    },
    errorToast: explained('Failed to add user'),
  })

/**
 * The advice travels with the input only to reach the toast; it is taken out before the rest goes
 * to updateUser, as it is no column of the user.
 */
export const useUpdateUser = () =>
  useStoreMutation<RowChanges<'users'> & { id: string; advice?: string }>({
    mutationFn: inStore(({ id, advice: _, ...changes }) => updateUser(id, changes)),
    invalidates,
    // A status of 'active' takes precedence over advice. An empty advice, as when no connections
    // are kept, falls back to the general sentence because of the ||.
    successToast: (_, { status, advice }) => ({
      variant: 'success',
      title: 'User updated',
      description:
        status === 'active'
          ? 'They can work here again. If they lost a phone or laptop, a new password signs them out there.'
          : advice || 'User information has been updated successfully',
    }),
    errorToast: explained('Failed to update user'),
  })

export const useDeleteUser = () =>
  useStoreMutation<StoreUser>({
    mutationFn: inStore(({ id }: StoreUser) => deleteUser(id)),
    invalidates,
    // The toast gets the whole user as input, so it can still name them after the row is gone.
    successToast: (_, { name, email }) => ({
      variant: 'success',
      title: 'User deleted',
      description: `${name || email} has been removed from your store`,
    }),
    errorToast: explained('Failed to delete user'),
  })

export const useResendInvitation = () =>
  useStoreMutation({
    mutationFn: (storeId, { id }: Invitation) => resendUserInvitation(storeId, id),
    invalidates,
    // An email that fails to go out is no error here: the call resolves with emailed false, and
    // the invitation stays as it was.
    successToast: ({ emailed }, { email }) => {
      return emailed
        ? invitationToast({
            variant: 'success',
            title: 'Invitation resent',
            description: `A new email is on its way to ${email}.`,
          })
        : {
            variant: 'destructive',
            title: 'Could not send the email',
            description: `The invitation is still valid. If ${email} is right, try again shortly; if not, revoke the invitation and add them anew.`,
          }
    },
    errorToast: explained('Could not resend'),
  })

export const useRevokeInvitation = () =>
  useStoreMutation({
    mutationFn: (storeId, { id }: Invitation) => revokeUserInvitation(storeId, id),
    invalidates,
    successToast: (_, { email }) => ({
      variant: 'success',
      title: 'Invitation revoked',
      description: `${email} can no longer use that link.`,
    }),
    errorToast: explained('Could not revoke'),
  })

export const useCreateRole = () =>
  useStoreMutation({
    // The store is needed twice: as context for the service and as store_id in the new row.
    mutationFn: async (storeId, values: RoleValues) => {
      await setStoreContext(storeId)
      return createRole({ ...values, store_id: storeId })
    },
    invalidates,
    errorToast: explained('Failed to create role'),
  })

/**
 * The id is fixed when the hook is called, so one hook serves one role, and the input holds only
 * the changed fields.
 */
export const useUpdateRole = (id: string) =>
  useStoreMutation({
    mutationFn: inStore((changes: Partial<RoleValues>) => updateRole(id, changes)),
    invalidates,
    errorToast: explained('Failed to update role'),
  })

/**
 * Passes the role's permissions as last rendered along with the new ones, so the service can tell
 * what changed. A null list counts as empty.
 */
export const useChangePermissions = (role: Role) =>
  useStoreMutation({
    mutationFn: inStore((permissions: string[]) =>
      changeRolePermissions(role.id, role.permissions ?? [], permissions),
    ),
    invalidates,
    errorToast: explained('Failed to update role'),
  })

export const useDeleteRole = () =>
  useStoreMutation({
    mutationFn: inStore(deleteRole),
    invalidates,
    // The database refuses to delete a role that a row still refers to, and names the constraint
    // in its message. Both user_stores_role_fkey and users_role_fkey match, and the toast then
    // says what to do about it.
    errorToast: (error) => ({
      title: 'Failed to delete role',
      description: /(user_stores|users)_role_fkey/.test(error.message)
        ? 'This role is still assigned to someone. Move those team members to another role first, then delete it.'
        : getErrorMessage(error, 'Please try again.'),
    }),
  })
