/*
 * Lists a store's roles as expandable cards and opens a dialog for creating new ones. Here it is
 * decided, from the current user's role, what each card allows: whether it may be changed and
 * whether "all" may be granted. Each role is also paired by name with its standard role, whose
 * permissions the card needs when a module or "all" is switched. Creating has its own form, which
 * shares the module checkboxes with the cards.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import type { Role } from '@/foundation/backend/records'
import { TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { canModifyRole } from '../staff-rights'
import type { StandardRoles } from '../staff-service'
import { useCreateRole } from '../use-staff-actions'
import { ModuleCheckboxes } from './module-checkboxes'
import { RoleCard } from './role-card'

/**
 * Trimming comes before the replacement, so outer spaces do not turn into underscores: " Store
 * Supervisor " becomes "store_supervisor", with one underscore for the double space.
 */
const schema = z.object({
  name: z
    .string()
    .trim()
    .toLowerCase()
    .transform((name) => name.replace(/\s+/g, '_')),
  label: z.string().trim(),
  description: z.string(),
  permissions: z.array(z.string()),
})

/** Stays mounted while closed, which keeps what was typed. */
function CreateRoleDialog({ isOpen, onClose }: { isOpen: boolean; onClose: () => void }) {
  const create = useCreateRole()
  const form = useZodForm({
    schema,
    defaultValues: { name: '', label: '', description: '', permissions: [] },
    // The values arrive already transformed by the schema.
    onSubmit: async (values) => {
      // A failure throws here and skips the two steps below, so the dialog stays open with its
      // input.
      await create.mutateAsync(values)
      // Needed because the form outlives the dialog: without it the next opening would show the
      // role just created.
      form.reset()
      onClose()
    },
  })
  // Watching redraws the dialog on each edit, which keeps the checkboxes and the submit button
  // current. The button does the check for blanks, as the schema accepts an empty name or label.
  const { name, label, permissions } = form.watch()
  // Comes after the hooks, so closing the dialog does not discard the form.
  if (!isOpen) return null
  return (
    <FormDialog
      form={form}
      size="lg"
      title="Create New Role"
      submitLabel="Create Role"
      submitDisabled={!name.trim() || !label.trim()}
      guarded={form.isSubmitting}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        required
        label="Role Name"
        placeholder="e.g., Supervisor"
        hint="Internal name (will be formatted automatically)"
      />
      <TextField
        form={form}
        name="label"
        required
        label="Display Label"
        placeholder="e.g., Store Supervisor"
      />
      <TextField
        form={form}
        name="description"
        label="Description"
        placeholder="Brief description of this role's responsibilities"
      />
      <fieldset>
        <legend className="font-medium text-ink text-sm">Module access</legend>
        <p className="mb-3 text-ink-faint text-xs">
          Access to a module gives full control inside it: view, create, edit and delete, where there is such
          a thing. No module has the till, content, pricing rules, advertising, wholesale or integrations: for
          those, give a standard role that has them, such as Cashier, and add modules to it.
        </p>
        <ModuleCheckboxes
          value={permissions}
          onValueChange={(next) => form.setValue('permissions', next, { shouldDirty: true })}
        />
      </fieldset>
    </FormDialog>
  )
}

interface RoleManagementProps {
  roles: Role[]
  /**
   * Matched to the roles by exact name; a role of the store's own usually has no counterpart, and
   * its card then gets undefined.
   */
  standardRoles: StandardRoles
  /**
   * Null for somebody without a role in the store, who can then modify none of the roles.
   */
  currentUserRole: string | null
}

export function RoleManagement({ roles, standardRoles, currentUserRole }: RoleManagementProps) {
  // A single id, so opening one card collapses another. Nothing is lost by that, since a collapsed
  // card keeps its draft.
  const [expandedId, setExpandedId] = useState<string | null>(null)
  const [isCreating, setIsCreating] = useState(false)
  return (
    <div className="flex flex-col gap-3">
      <header className="flex flex-wrap items-center justify-between gap-3">
        <div>
          <h2 className="font-semibold text-base text-ink">Role Management</h2>
          <p className="text-ink-soft text-sm">Configure user roles and their permissions</p>
        </div>
        <Button variant="primary" icon={<Plus />} onClick={() => setIsCreating(true)}>
          Add New Role
        </Button>
      </header>
      <ul className="divide-y divide-line-soft rounded-lg border border-line bg-surface">
        {roles.map((role) => (
          <RoleCard
            key={role.id}
            role={role}
            canModify={canModifyRole(role.name, currentUserRole)}
            canGrantAll={currentUserRole === 'owner'}
            standardPermissions={standardRoles.find(({ name }) => name === role.name)?.permissions}
            isExpanded={role.id === expandedId}
            onToggle={() => setExpandedId(role.id === expandedId ? null : role.id)}
          />
        ))}
      </ul>
      <CreateRoleDialog isOpen={isCreating} onClose={() => setIsCreating(false)} />
    </div>
  )
}
