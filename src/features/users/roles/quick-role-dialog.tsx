/*
 * Asks for a name, a label and an optional description in a small dialog, creates the role with
 * them and then closes.
 */
import * as z from 'zod'
import { TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { useCreateRole } from '../use-staff-actions'

/**
 * Shared by both fields, so the message names both whichever one is blank.
 */
const required = requiredText('Role name and label are required')
const schema = z.object({ name: required, label: required, description: z.string() })

/** Creates a role without permissions, on the way to adding a user. */
export function QuickRoleDialog({ onClose }: { onClose: () => void }) {
  const create = useCreateRole()
  const form = useZodForm({
    schema,
    defaultValues: { name: '', label: '', description: '' },
    // Closes only once the role is created. If that fails, the promise rejects, onClose is skipped
    // and the dialog stays open with what was typed.
    onSubmit: (values) => create.mutateAsync({ ...values, permissions: [] }).then(onClose),
  })
  return (
    <FormDialog
      form={form}
      size="sm"
      title="Create New Role"
      submitLabel="Create Role"
      pendingLabel="Saving..."
      onClose={onClose}
    >
      <TextField form={form} name="name" label="Role Name (unique)" placeholder="e.g. supervisor" required />
      <TextField form={form} name="label" label="Label" placeholder="e.g. Supervisor" required />
      <TextField
        form={form}
        name="description"
        label="Description"
        placeholder="Role description (optional)"
      />
    </FormDialog>
  )
}
