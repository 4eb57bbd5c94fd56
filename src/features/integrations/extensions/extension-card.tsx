/*
 * Shows one extension with its switch, its build details and its actions. Switching and deleting
 * are handled here through mutations that invalidate the extension queries, so the card's new
 * state arrives through its props. Editing, test runs and the open state of the activity panel are
 * left to the parent through callbacks.
 */
import { Activity, Pencil, Play, Trash2 } from 'lucide-react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { EXTENSION_KIND_LABELS, PROVIDER_INTERFACES } from '@/services/integrations/extension-catalogue'
import {
  deleteExtension,
  EXTENSION_KEYS,
  type ListedExtension,
  toggleExtension,
} from '@/services/integrations/extensions-service'
import { Badge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import { ToggleSwitch } from '@/ui/toggle-switch'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { BuildChips } from './build-chips'
import { ExtensionRunsPanel } from './runs/extension-runs-panel'

interface ExtensionCardProps {
  extension: ListedExtension
  /**
   * Held by the parent rather than the card, which lets the parent close this panel when another
   * card's opens.
   */
  isActivityOpen: boolean
  onActivity: () => void
  onEdit: () => void
  onTestRun: () => void
}

export function ExtensionCard({
  extension,
  isActivityOpen,
  onActivity,
  onEdit,
  onTestRun,
}: ExtensionCardProps) {
  // `disabled_reason` is treated as set only while the extension is paused: any non-empty value
  // brings up the red badge and the explanation.
  const { id, name, provides, disabled_reason: reason } = extension
  const { confirm, dialog } = useConfirmDialog()
  // No success toast, since the switch and the badge already show the result.
  const toggle = useStoreMutation({
    mutationFn: toggleExtension,
    invalidates: EXTENSION_KEYS,
    errorToast: 'Could not update',
  })
  const remove = useStoreMutation({
    mutationFn: deleteExtension,
    invalidates: EXTENSION_KEYS,
    successToast: { title: 'Deleted', description: `"${name}" was removed.`, variant: 'success' },
    errorToast: 'Could not delete',
  })
  // While a toggle is being saved, the requested value is shown instead of the stored one. `??`
  // matters here: switching off makes the pending value false, and `||` would fall through to the
  // stored true. With nothing pending, the stored value is used again.
  const isOn = toggle.pendingInput?.enabled ?? extension.enabled

  // Deletion starts only after the dialog is answered with yes. The mutation is not awaited, so
  // its outcome shows through the toasts and the button's busy state.
  async function askToDelete() {
    const question = { title: `Delete "${name}"?`, confirmLabel: 'Delete' }
    if (await confirm({ ...question, tone: 'danger', undo: null })) remove.mutate(extension)
  }

  // `dialog` has to be rendered for the confirmation to appear. The runs panel is mounted only
  // while open, so a closed card does not use the runs query. A `provides` value without a match
  // in `PROVIDER_INTERFACES` is shown as it is, and a switch turned off by hand differs from a
  // pause in having no reason text.
  return (
    <Card>
      <div className="flex flex-col gap-3">
        <div className="flex items-start justify-between gap-3">
          <div className="flex min-w-0 flex-wrap items-center gap-2">
            <h3 className="wrap-anywhere font-semibold text-ink">{name}</h3>
            <Badge tone={isOn ? 'success' : 'neutral'}>{isOn ? 'Active' : 'Off'}</Badge>
            {reason && <Badge tone="danger">Paused after failures</Badge>}
          </div>
          <ToggleSwitch
            aria-label={`Run ${name}`}
            checked={isOn}
            onCheckedChange={(enabled) => toggle.mutate({ id, enabled })}
          />
        </div>
        <BuildChips
          kind={EXTENSION_KIND_LABELS[extension.kind]}
          tier={extension.tier}
          execution={extension.execution}
          trigger={extension.trigger_event}
          provider={PROVIDER_INTERFACES.find(({ iface }) => iface === provides)?.label ?? provides}
        />
        {reason && (
          <p className="wrap-anywhere text-danger-ink text-sm">
            Paused automatically after repeated failures. Fix the issue, then turn it back on. ({reason})
          </p>
        )}
        <div className="-mx-2 flex flex-wrap gap-1">
          <Button size="sm" variant="ghost" icon={<Pencil />} onClick={onEdit}>
            Edit
          </Button>
          <Button size="sm" variant="ghost" icon={<Play />} onClick={onTestRun}>
            Test run
          </Button>
          <Button
            size="sm"
            variant={isActivityOpen ? 'secondary' : 'ghost'}
            icon={<Activity />}
            aria-expanded={isActivityOpen}
            onClick={onActivity}
          >
            Activity
          </Button>
          <Button
            size="sm"
            variant="ghost"
            className="ml-auto"
            icon={<Trash2 />}
            busy={remove.isPending}
            onClick={askToDelete}
          >
            Delete
          </Button>
        </div>
        {isActivityOpen && <ExtensionRunsPanel extensionId={id} />}
      </div>
      {dialog}
    </Card>
  )
}
