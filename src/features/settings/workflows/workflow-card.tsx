/*
 * Shows one standing workflow with its state, cadence and latest activity, and gives managers
 * buttons to pause or resume, edit and delete it. WorkflowCard is pure display and combines the
 * stored workflow with its template, if one is found. WorkflowActions holds the mutations and
 * dialogs, and is mounted for managers alone. Each change invalidates WORKFLOW_KEYS, and the new
 * state then reaches the card through its workflow prop, since nothing is updated locally.
 */
import { Clock, Pause, Pencil, Play, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { formatShortTimeAgo } from '@/foundation/locale/dates'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { WORKFLOW_CADENCE_LABELS } from '@/services/assistant/standing-workflows'
import { WORKFLOW_CATEGORY_LABELS, WORKFLOW_TEMPLATES } from '@/services/assistant/workflow-templates'
import { Badge, StatusBadge } from '@/ui/badge'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { WorkflowEditDialog } from './workflow-edit-dialog'
import {
  type AutomationWorkflow,
  deleteWorkflow,
  setWorkflowEnabled,
  WORKFLOW_KEYS,
} from './workflows-service'

export function WorkflowCard({ workflow, canManage }: { workflow: AutomationWorkflow; canManage: boolean }) {
  const { name, enabled, cadence } = workflow
  // The key may match no template, so each use below allows for undefined. The category and
  // approval badges then disappear, and the text falls from the workflow's own description to the
  // template's blurb and at last to a generic sentence. A cadence without a label is shown as
  // stored.
  const template = WORKFLOW_TEMPLATES[workflow.template_key]
  return (
    <li className="flex flex-wrap items-start gap-x-3 gap-y-1 p-4 text-sm">
      <div className="flex min-w-0 grow basis-60 flex-col gap-1.5">
        <div className="flex flex-wrap items-center gap-2">
          <h3 className="wrap-anywhere font-medium text-ink">{name}</h3>
          <StatusBadge tone={enabled ? 'success' : 'neutral'}>{enabled ? 'Running' : 'Paused'}</StatusBadge>
          {template && <Badge>{WORKFLOW_CATEGORY_LABELS[template.category]}</Badge>}
          {template?.money && <Badge tone="brand">Asks before acting</Badge>}
        </div>
        <p className="text-pretty text-ink-soft">
          {workflow.description || template?.blurb || 'A standing workflow.'}
        </p>
        <p className="flex flex-wrap gap-x-4 text-ink-faint text-xs">
          <span className="flex items-center gap-1">
            <Clock aria-hidden="true" className="size-3.5" />
            {WORKFLOW_CADENCE_LABELS[cadence ?? ''] ?? cadence}
          </span>
          <span>{`Last checked ${formatShortTimeAgo(workflow.last_evaluated_at)}`}</span>
          {workflow.last_action_at && (
            <span>{`Last change ${formatShortTimeAgo(workflow.last_action_at)}`}</span>
          )}
        </p>
        {!enabled && workflow.paused_reason && <p className="text-warning-ink">{workflow.paused_reason}</p>}
      </div>
      {canManage && <WorkflowActions workflow={workflow} />}
    </li>
  )
}

function WorkflowActions({ workflow }: { workflow: AutomationWorkflow }) {
  const { id, name, enabled } = workflow
  // The edit dialog is mounted just while this is true, so each opening starts from the workflow
  // as it is then and drops unsaved input from the time before.
  const [isEditing, setIsEditing] = useState(false)
  // The confirmation is drawn by the dialog element returned here, so it has to stay in the output
  // below for confirm to be answerable.
  const { confirm, dialog } = useConfirmDialog()
  // Pausing and resuming share this mutation. The caller passes the wanted state, the opposite of
  // the one displayed.
  const toggle = useStoreMutation({
    mutationFn: setWorkflowEnabled,
    invalidates: WORKFLOW_KEYS,
    // Reads the state that was requested, not the enabled prop, which may or may not have been
    // refreshed by the time the toast is built.
    successToast: (_, now) => (now.enabled ? 'Workflow resumed' : 'Workflow paused'),
    errorToast: 'Could not update the workflow',
  })
  // Separate from toggle, so each button shows busy for its own request.
  const remove = useStoreMutation({
    mutationFn: deleteWorkflow,
    invalidates: WORKFLOW_KEYS,
    successToast: 'Workflow deleted',
    errorToast: 'Could not delete the workflow',
  })
  const askToDelete = async () => {
    const message = `"${name}" will stop running and its activity history will be removed. Anything it already did stays as it is.`
    // Deletion starts after a confirmed answer; a dismissed dialog ends here with nothing changed.
    if (
      await confirm({
        title: 'Delete this workflow?',
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: null,
        message,
      })
    )
      remove.mutate(id)
  }
  // Names what a click will do, not the present state: a running workflow offers Pause. The name
  // is added to the labels so that the same buttons on different cards can be told apart by screen
  // readers.
  const verb = enabled ? 'Pause' : 'Resume'
  return (
    <div className="flex">
      <IconButton
        label={`${verb} ${name}`}
        title={verb}
        icon={enabled ? <Pause /> : <Play />}
        busy={toggle.isPending}
        onClick={() => toggle.mutate({ id, enabled: !enabled })}
      />
      <IconButton
        label={`Edit ${name}`}
        title="Rename or change how often it runs"
        icon={<Pencil />}
        onClick={() => setIsEditing(true)}
      />
      <IconButton
        label={`Delete ${name}`}
        title="Delete"
        icon={<Trash2 />}
        busy={remove.isPending}
        onClick={askToDelete}
      />
      {dialog}
      {isEditing && <WorkflowEditDialog workflow={workflow} onClose={() => setIsEditing(false)} />}
    </div>
  )
}
