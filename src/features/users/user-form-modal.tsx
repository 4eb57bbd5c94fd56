/*
 * Shows one dialog for both adding and editing a person, and the presence of a user decides which.
 * When adding, the address is looked up once its field is left, and the answer switches the notice
 * and the button between joining and inviting. On submit, an edit is first merged with a fresh
 * read of the user, while a new person goes straight to the add mutation. The dialog closes only
 * after the write has succeeded.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useId, useState } from 'react'
import * as z from 'zod'
import type { Role } from '@/foundation/backend/records'
import { useBranding } from '@/foundation/deployment/use-branding'
import { settings } from '@/foundation/runtime/settings'
import { useStoreId } from '@/foundation/store/use-store'
import { getUsersByStore, type StoreUser } from '@/foundation/users/user-service'
import { SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { emailAddress, optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { NO_MAIL_SERVER } from '@/shared/invitations/invitation-toast'
import { getLandingPath, NO_PAGE_PATH } from '@/shared/navigation/landing'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { Spinner } from '@/ui/spinner'
import { useWhileShown } from '@/ui/use-while-shown'
import { QuickRoleDialog } from './roles/quick-role-dialog'
import { assignableRoles, keptConnections } from './staff-rights'
import { accountQuery } from './staff-service'
import { useAddUser, useUpdateUser } from './use-staff-actions'

/**
 * Shared by both modes. When editing, the email field is disabled but still has its value from the
 * defaults.
 */
const schema = z.object({
  name: requiredText('Name is required'),
  email: emailAddress('Invalid email address', 'Email is required'),
  role: requiredText('Role is required'),
  avatar: optionalText(),
})

interface UserFormModalProps {
  /** Left out when adding. */
  user?: StoreUser
  /**
   * The full list of the store, not just what the current user may assign: permissions and
   * descriptions are looked up in it.
   */
  roles: Role[]
  /**
   * Limits the choices in the role field; it is the role of the person using the dialog, not of
   * the one being edited.
   */
  currentUserRole: string | null
  onClose: () => void
}

export function UserFormModal({ user, roles, currentUserRole, onClose }: UserFormModalProps) {
  const closeAfterwards = useWhileShown(onClose)
  const storeId = useStoreId()
  const add = useAddUser(roles)
  const update = useUpdateUser()
  const { isAgency } = useBranding()
  // The quick dialog is rendered beside the form, not in place of it, so what was typed so far
  // stays while a role is added.
  const [isAddingRole, setIsAddingRole] = useState(false)
  const choices = assignableRoles(roles, currentUserRole)
  // A new person starts as a cashier. If the current user may not assign the first role, the field
  // starts empty instead and they have to choose. An admin who opens another admin gets an empty
  // field, as admins can only assign roles below their own.
  const firstRole = user?.role ?? 'cashier'
  const form = useZodForm({
    schema,
    defaultValues: {
      name: user?.name ?? '',
      email: user?.email ?? '',
      role: choices.some(({ name }) => name === firstRole) ? firstRole : '',
      avatar: user?.avatar ?? '',
    },
    onSubmit: async (values) => {
      if (user) {
        // Reads the user afresh, as someone else may have changed them since the dialog opened. If
        // they are no longer in the list, the user from the props stands in.
        const readAgain = async () =>
          (await getUsersByStore(storeId)).find(({ id }) => id === user.id) ?? user
        const edits = await mergedEdits(values, user, readAgain)
        // Advice about connections is worked out only if the role is among the edits. An owner who
        // becomes an admin gets a text, while one who stays owner gets none.
        const advice = edits.role && keptConnections(user, roles, edits.role)
        // The id comes after the edits, so nothing in them can redirect the update to another
        // user.
        await update.mutateAsync({ ...edits, id: user.id, advice })
      } else await add.mutateAsync(values)
      // A rejected write skips this line, which leaves the dialog open with the values still in
      // it.
      closeAfterwards()
    },
  })

  const descriptionId = useId()
  const role = form.watch('role')
  // Searches all roles, not only the assignable ones. It is undefined while the field is empty,
  // which hides the description and the warning about a role without pages.
  const chosenRole = roles.find(({ name }) => name === role)
  // Trimmed here so that a stray space neither starts another lookup nor makes the address differ
  // from the checked one.
  const email = form.watch('email').trim()
  const [checkedEmail, setCheckedEmail] = useState('')
  // Only a rough test to avoid pointless lookups; whether the address is valid is up to the
  // schema.
  const isNewAddress = !user && email.includes('@')
  // The address is part of the query key, so the answer for one address is not taken for that of
  // another.
  const account = useQuery({
    ...accountQuery(storeId, email),
    enabled: isNewAddress && email === checkedEmail,
  })
  // Stays undefined when editing. When adding, it changes the button to 'Add to Store', swaps the
  // notice and hides the line about the mail sender, since no invitation goes out.
  const existingUser = isNewAddress ? account.data?.user : undefined

  // A level is added to a role's label only if it has one, so a null level leaves the label bare.
  return (
    <>
      <FormDialog
        form={form}
        title={user ? 'Edit User' : 'Add New User'}
        submitLabel={user ? 'Update User' : existingUser ? 'Add to Store' : 'Send Invitation'}
        sentByButton={!user}
        onClose={onClose}
      >
        <TextField form={form} name="name" label="Name" placeholder="Enter user's name" />
        <TextField
          form={form}
          name="email"
          type="email"
          label="Email"
          placeholder="Enter email address"
          disabled={user !== undefined}
          trailing={<span>{account.isFetching && <Spinner />}</span>}
          onBlurCapture={() => setCheckedEmail(email)}
        />
        {existingUser ? (
          <Notice title="User Already Exists">
            <p>
              User with {existingUser.email} will be added to your store and can login with their existing
              password.
            </p>
            <p>ℹ️ No need to set a password - they'll use their current credentials.</p>
          </Notice>
        ) : (
          isNewAddress && (
            // It keeps its place during the check, or the buttons would move from under the pointer.
            <Notice title="New User" className={account.isFetching ? 'invisible' : undefined}>
              This email is not registered. A new account will be created.
            </Notice>
          )
        )}
        <div className="flex flex-col gap-1.5">
          <div className="flex items-end gap-2">
            <SelectField
              form={form}
              name="role"
              label="Role"
              className="min-w-0 flex-1"
              placeholder="Choose a role"
              aria-describedby={descriptionId}
              options={choices.map(({ name, label, hierarchy_level: level }) => ({
                value: name,
                label: `${label ?? name}${level ? ` (Level ${level})` : ''}`,
              }))}
            />
            <IconButton
              label="Add Role"
              variant="secondary"
              icon={<Plus />}
              onClick={() => setIsAddingRole(true)}
            />
          </div>
          {/* Not the field's own hint, or the button beside it would stand too low. */}
          <p id={descriptionId} className="text-ink-faint text-xs empty:hidden">
            {chosenRole?.description}
          </p>
        </div>
        {chosenRole && getLandingPath(chosenRole.permissions ?? []) === NO_PAGE_PATH && (
          <Notice tone="warning" title={`${chosenRole.label ?? chosenRole.name} opens no page yet`}>
            Whoever has it can sign in and no more, until you choose its modules under Roles & Permissions.
          </Notice>
        )}
        <TextField
          form={form}
          name="avatar"
          label="Avatar URL"
          placeholder="Enter avatar image URL (optional)"
        />
        {/* The address is the platform's, which an agency's merchants don't know. */}
        {!user && !existingUser && !isAgency && (
          <p className="text-ink-soft text-xs">
            {settings.mailSender
              ? `The invitation will be sent from ${settings.mailSender}.`
              : NO_MAIL_SERVER}
          </p>
        )}
      </FormDialog>
      {isAddingRole && <QuickRoleDialog onClose={() => setIsAddingRole(false)} />}
    </>
  )
}
