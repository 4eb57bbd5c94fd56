/*
 * Shows one role as a row that can be renamed, deleted and unfolded to edit its permissions.
 * Permission edits collect in a local draft and reach the server only after a dialog has listed
 * the changes and been confirmed. Renaming is a separate form with its own save, so neither
 * touches the other's unsaved input. Both work against a copy of the role from when editing began,
 * because the list can reload underneath them.
 */
import { Check, ChevronDown, Pencil, Shield, Trash2, X } from 'lucide-react'
import { useState } from 'react'
import * as z from 'zod'
import type { Role } from '@/foundation/backend/records'
import { editedFields } from '@/shared/forms/edited-fields'
import { TextField } from '@/shared/forms/fields'
import { Form } from '@/shared/forms/form'
import { requiredText } from '@/shared/forms/schemas'
import { useSeen } from '@/shared/forms/use-seen'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { Checkbox } from '@/ui/checkbox'
import { cn } from '@/ui/cn'
import { Dialog } from '@/ui/dialog'
import { IconButton } from '@/ui/icon-button'
import { Notice } from '@/ui/notice'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useLeaveGuard } from '@/ui/use-leave-guard'
import { useUnsavedChangesGuard } from '@/ui/use-unsaved-changes-guard'
import { describeChanges, withoutAll } from '../permission-modules'
import { CORE_SYSTEM_ROLES } from '../staff-rights'
import { useChangePermissions, useDeleteRole, useUpdateRole } from '../use-staff-actions'
import { ModuleCheckboxes } from './module-checkboxes'

/**
 * Roles with other names get the fallback colour where the shield is drawn.
 */
const SHIELD_COLOURS: Record<string, string> = { admin: 'text-danger', manager: 'text-brand-600' }
const renameSchema = z.object({ label: requiredText('Label is required'), description: z.string() })

function RenameForm({ role, onClose }: { role: Role; onClose: () => void }) {
  const update = useUpdateRole(role.id)
  // The list reloads under the open form.
  const [seenRole] = useState(role)
  // Null texts become empty strings, since the schema accepts only strings.
  const form = useZodForm({
    schema: renameSchema,
    defaultValues: { label: role.label ?? '', description: role.description ?? '' },
    // The role as it was when the form opened is the base for finding the edits. With the live
    // role, a colleague's change to a field left alone here would look like an edit and be undone.
    // The form closes only if saving succeeds.
    onSubmit: (values) => update.mutateAsync(editedFields(values, seenRole)).then(onClose),
  })
  return (
    <Form form={form} className="min-w-0 flex-1 flex-row items-start gap-1">
      <div className="grid flex-1 gap-2 sm:grid-cols-[1fr_2fr]">
        <TextField form={form} name="label" label="Role Label" placeholder="Role Label" hideLabel autoFocus />
        <TextField
          form={form}
          name="description"
          label="Role Description"
          placeholder="Role Description"
          hideLabel
        />
      </div>
      <IconButton type="submit" label="Save" icon={<Check />} busy={form.isSubmitting} />
      <IconButton label="Cancel" icon={<X />} onClick={onClose} />
    </Form>
  )
}

interface RoleCardProps {
  role: Role
  /**
   * Whether the current user may change this role at all; without it the permissions are shown but
   * locked.
   */
  canModify: boolean
  /** Only an owner may: a role with all permissions outranks an admin's own. */
  canGrantAll: boolean
  /** Of the standard role with this name. */
  standardPermissions?: string[]
  /**
   * Held by the parent, which lets it keep a single card open.
   */
  isExpanded: boolean
  onToggle: () => void
}

/** Stays mounted while collapsed, which keeps unsaved permissions. */
function RolePermissions({
  role,
  canModify,
  canGrantAll,
  standardPermissions,
  isExpanded,
}: Omit<RoleCardProps, 'onToggle'>) {
  // Null means nothing was edited, which differs from an empty array: that is an edit that takes
  // away every permission.
  const [draft, setDraft] = useState<string[] | null>(null)
  const [isConfirming, setIsConfirming] = useState(false)
  // Both guards run before the early return below, so a draft hidden in a collapsed card still
  // counts as unsaved.
  useUnsavedChangesGuard(draft !== null)
  useLeaveGuard(draft !== null)
  // What a colleague grants meanwhile is not for this draft to take away.
  const seen = useSeen(role, draft !== null)
  // Saves against the same snapshot that the change list is computed from, so what is confirmed
  // matches what is sent.
  const update = useChangePermissions(seen)
  // Has to follow all the hooks. Returning null hides the panel but keeps the component mounted,
  // and the draft with it.
  if (!isExpanded) return null

  // The draft wins while there is one; otherwise the saved role shows through and follows each
  // reload.
  const permissions = draft ?? role.permissions ?? []
  const hasAll = permissions.includes('all')
  // Compared with the snapshot, not the live role, so a colleague's change is not listed as one
  // made here. Switching a module on and off again leaves a draft without changes, for which the
  // dialog says so.
  const changes = describeChanges(seen.permissions ?? [], permissions)
  const close = () => setIsConfirming(false)
  // Runs only when the save succeeds. After a failure the draft and the dialog remain, so
  // confirming again is possible.
  const onSuccess = () => {
    // Also releases both guards and lets the saved permissions show again.
    setDraft(null)
    close()
  }
  // The "All Permissions" box also appears to somebody who may not grant it if the saved role has
  // it, so that they can take it away. It looks at the saved role, not the draft, and so stays
  // visible after being cleared until that is saved. Clearing it for a role saved with nothing but
  // "all" puts the standard role's list in the draft.
  return (
    <div className="flex flex-col gap-4 px-4 pt-1 pb-4 sm:pl-12">
      {canModify && (canGrantAll || role.permissions?.includes('all')) && (
        <Checkbox
          label="All Permissions"
          hint="Grant complete access to all features (overrides individual permissions)"
          checked={hasAll}
          onCheckedChange={(isOn) =>
            setDraft(isOn ? ['all'] : withoutAll(seen.permissions ?? [], standardPermissions))
          }
        />
      )}
      {!canModify && (
        <p className="text-ink-soft text-sm">
          🔒{' '}
          {role.name === 'owner'
            ? 'Owner role is protected and cannot be modified'
            : 'Only store owners can modify this role'}
        </p>
      )}
      {hasAll ? (
        <Notice>
          ✓ This role has All Permissions enabled.
          {canModify && ' Uncheck "All Permissions" above to manage individual permissions.'}
        </Notice>
      ) : (
        <ModuleCheckboxes
          value={permissions}
          onValueChange={setDraft}
          standardPermissions={standardPermissions}
          disabled={!canModify}
        />
      )}
      {draft && canModify && (
        <Button variant="primary" className="self-end" onClick={() => setIsConfirming(true)}>
          Save Settings
        </Button>
      )}
      <Dialog
        open={isConfirming}
        onClose={close}
        title="Confirm Role Update"
        description="You are updating the permissions for this role."
        footer={
          <>
            <Button onClick={close}>Cancel</Button>
            <Button
              variant="primary"
              busy={update.isPending}
              onClick={() => update.mutate(permissions, { onSuccess })}
            >
              Confirm
            </Button>
          </>
        }
      >
        <ul className="flex flex-col gap-2 text-ink text-sm">
          {(changes.length > 0 ? changes : ['No changes detected.']).map((line) => (
            <li key={line}>{line}</li>
          ))}
        </ul>
      </Dialog>
    </div>
  )
}

/**
 * Takes onToggle out because the permissions panel has no use for it; the rest is handed on as it
 * is.
 */
export function RoleCard({ onToggle, ...props }: RoleCardProps) {
  const { role, canModify, isExpanded } = props
  const [isRenaming, setIsRenaming] = useState(false)
  const { confirm, dialog } = useConfirmDialog()
  const remove = useDeleteRole()
  // Only a null label falls back to the internal name; an empty one is kept.
  const label = role.label ?? role.name

  async function askToDelete() {
    const isSure = await confirm({
      title: 'Delete Role',
      message: `Are you sure you want to delete the role "${label}"? Warning: Users with this role will lose their permissions.`,
      confirmLabel: 'Delete Role',
      tone: 'danger',
      undo: null,
    })
    // Reached once the dialog is answered; declining leaves the role alone.
    if (isSure) remove.mutate(role.id)
  }

  // Core roles offer neither renaming nor deleting, even to somebody who may change their
  // permissions. The panel is rendered whether or not the card is expanded or being renamed, so
  // its draft survives both.
  return (
    <li>
      <div className="flex items-center gap-1 px-4 py-3">
        <Shield
          aria-hidden="true"
          className={cn('mr-2 size-5 shrink-0', SHIELD_COLOURS[role.name] ?? 'text-success')}
        />
        {isRenaming ? (
          <RenameForm role={role} onClose={() => setIsRenaming(false)} />
        ) : (
          <>
            <button
              type="button"
              aria-expanded={isExpanded}
              className="min-w-0 flex-1 cursor-pointer text-left text-sm"
              onClick={onToggle}
            >
              <span className="block font-medium text-ink">{label}</span>
              <span className="block text-ink-soft">{role.description}</span>
            </button>
            {canModify && !CORE_SYSTEM_ROLES.includes(role.name) && (
              <>
                <IconButton
                  label="Edit role name and description"
                  icon={<Pencil />}
                  onClick={() => setIsRenaming(true)}
                />
                <IconButton
                  label="Delete role"
                  icon={<Trash2 />}
                  busy={remove.isPending}
                  onClick={askToDelete}
                />
              </>
            )}
          </>
        )}
        <IconButton
          label={isExpanded ? 'Hide permissions' : 'Show permissions'}
          icon={<ChevronDown className={cn(isExpanded && 'rotate-180')} />}
          onClick={onToggle}
        />
      </div>
      <RolePermissions {...props} />
      {dialog}
    </li>
  )
}
