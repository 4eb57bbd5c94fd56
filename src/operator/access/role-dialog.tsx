/*
 * Edits the role and capabilities of one super admin. Picking a role loads its preset into the
 * form, after which single capabilities can be ticked on or off without changing the role. On save
 * the choice is merged with the stored assignment, read again at that moment, and the result goes
 * to setOperatorRole. The form, not local state, holds both values.
 */
import * as z from 'zod'
import { explainedAs } from '@/foundation/backend/error-toast'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { RadioField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Checkbox } from '@/ui/checkbox'
import { Notice } from '@/ui/notice'
import { OPERATOR_CAPABILITIES } from '../capabilities'
import { ACCESS_KEY, type AccessHolder, listAccess, setOperatorRole } from './access-service'
import {
  isPreset,
  OPERATOR_ROLE_PRESETS,
  OPERATOR_ROLES,
  type OperatorRole,
  PLATFORM_OWNER,
  roleLabel,
} from './operator-roles'

/**
 * Accepts an empty capability list; the disabled submit button is what stops one from being
 * submitted.
 */
const schema = z.object({ role: z.string(), capabilities: z.array(z.string()) })

const ROLE_OPTIONS = OPERATOR_ROLES.map(({ value, label, description }) => ({
  value,
  label,
  hint: description,
}))

export function RoleDialog({ operator, onClose }: { operator: AccessHolder; onClose: () => void }) {
  const save = useAppMutation({
    mutationFn: async (chosen: OperatorRole) => {
      // The same fallback fills the form defaults below, so the choice is compared with exactly
      // what the dialog opened with.
      const currentRole = operator.assignment ?? PLATFORM_OWNER
      // Calls listAccess directly instead of using the cached query, so it sees changes made since
      // the dialog opened. If the operator is no longer among the super admins, the role the
      // dialog opened with stands in.
      const readAgain = async () =>
        (await listAccess()).is_super_admin.find(({ id }) => id === operator.id)?.assignment ?? currentRole
      await setOperatorRole(operator.id, await mergedRecord(chosen, currentRole, readAgain))
    },
    invalidates: [ACCESS_KEY],
    successToast: (_, { role }) => ({
      title: 'Operator role updated',
      description: `${operator.email} is now ${roleLabel(role)}.`,
      variant: 'success',
    }),
    errorToast: explainedAs('Could not change the role'),
    onClose,
  })
  const form = useZodForm({
    schema,
    defaultValues: operator.assignment ?? PLATFORM_OWNER,
    // Returns the promise of the mutation, so the form can follow the save until it settles.
    onSubmit: (role) => save.mutateAsync(role),
  })
  // Watching re-renders the dialog on each change, which keeps the checkboxes, the preset label
  // and the submit button in step. From the analyst preset, ticking support_desk gives two
  // capabilities against one, so the label turns to Adjusted while the role stays analyst.
  const { role, capabilities } = form.watch()
  // Shared by the role choice and the checkboxes. Choosing a role replaces the whole list and
  // drops single ticks; platform_owner sets it to all, which is the pair that setOperatorRole
  // answers by clearing the assignment. setValue leaves the dirty state alone unless told
  // otherwise.
  const select = (next: string[]) => form.setValue('capabilities', next, { shouldDirty: true })
  return (
    <FormDialog
      form={form}
      size="lg"
      title="What this operator may do"
      description={operator.email}
      submitLabel="Save role"
      pendingLabel="Saving…"
      submitDisabled={capabilities.length === 0}
      onClose={onClose}
    >
      <RadioField
        form={form}
        name="role"
        label="Role"
        hideLabel
        options={ROLE_OPTIONS}
        onValueChange={(next) => select(OPERATOR_ROLE_PRESETS[next] ?? [])}
      />
      {role !== 'platform_owner' && (
        <section className="flex flex-col gap-3 border-line-soft border-t pt-4">
          <div className="flex items-baseline justify-between gap-3">
            <h3 className="font-medium text-ink">What this role includes</h3>
            <p className="text-ink-soft text-xs">
              {isPreset({ role, capabilities }) ? `${roleLabel(role)} preset` : 'Adjusted'}
            </p>
          </div>
          <div className="grid gap-3 sm:grid-cols-2">
            {OPERATOR_CAPABILITIES.map(({ value, label, description }) => (
              <Checkbox
                key={value}
                label={label}
                hint={description}
                checked={capabilities.includes(value)}
                onCheckedChange={(checked) =>
                  select(checked ? [...capabilities, value] : capabilities.filter((one) => one !== value))
                }
              />
            ))}
          </div>
          {capabilities.length === 0 && (
            <Notice tone="warning">
              Choose at least one — an operator with nothing ticked could sign in and do nothing.
            </Notice>
          )}
        </section>
      )}
      <p className="text-ink-soft text-xs">
        Roles decide which parts of this console an operator can open, and are enforced when the action runs —
        not only in the menu. You cannot grant something you do not hold yourself, or widen your own access.
      </p>
    </FormDialog>
  )
}
