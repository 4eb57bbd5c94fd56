/*
 * Shows one workflow: what starts it, the buttons to pause, edit or delete it, and the list of its
 * emails. Pausing and deleting are done here and invalidate the onboarding query, while editing is
 * handed to the parent through `onEdit`. The trigger is optional, so its label, description and
 * context keys each have to cope without it.
 */
import { Pencil, Trash2 } from 'lucide-react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { formatCount } from '@/foundation/text/plural'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { FailureNotice } from '../failure-notice'
import { ManagersOnly } from '../managers-only'
import { useAgency } from '../use-agency'
import {
  type AgencyOnboardingTrigger,
  type AgencyOnboardingWorkflow,
  deleteAgencyOnboardingWorkflow,
  listAgencyOnboardingWorkflows,
  onboardingQuery,
  upsertAgencyOnboardingWorkflow,
} from './onboarding-service'
import { WorkflowEmails } from './workflow-emails'

interface Props {
  workflow: AgencyOnboardingWorkflow
  /** None once it has left the catalogue. */
  trigger?: AgencyOnboardingTrigger
  onEdit: () => void
}

export function WorkflowPanel({ workflow, trigger, onEdit }: Props) {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  const invalidates = [onboardingQuery(agency.id).queryKey]
  // The stored record supplies the name and trigger, so that a rename is not undone, but the new
  // state is the opposite of the one shown. After a click on "Pause" false is sent, even if a
  // colleague has paused the workflow in the meantime.
  const toggle = useAppMutation({
    mutationFn: async () => {
      // A colleague may have renamed it since.
      const stored = (await listAgencyOnboardingWorkflows(agency.id)).find(({ id }) => id === workflow.id)
      // `enabled` must follow the spread, or the stored value would win. If the workflow is not
      // found, the shown copy is sent instead.
      await upsertAgencyOnboardingWorkflow(agency.id, { ...(stored ?? workflow), enabled: !workflow.enabled })
    },
    invalidates,
    errorToast: false,
  })
  const remove = useAppMutation({
    mutationFn: () => deleteAgencyOnboardingWorkflow(agency.id, workflow.id),
    invalidates,
    errorToast: false,
  })

  // The message counts the emails in the workflow as last loaded, so the user sees how much goes
  // with it. The delete runs only after a truthy answer.
  async function askToDelete() {
    const message = `"${workflow.name}" and its ${formatCount(workflow.steps.length, 'email')} will be removed. Merchants already part-way through it stop receiving the remaining emails.`
    if (
      await confirm({
        title: 'Delete this workflow?',
        message,
        confirmLabel: 'Delete workflow',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate()
  }

  // Without a trigger the heading shows the raw `trigger_key`, the description is blank and the
  // emails get an empty list of context keys.
  return (
    <ManagersOnly className="flex flex-col gap-4">
      <FailureNotice error={toggle.error} fallback="Failed to update this workflow" />
      <FailureNotice error={remove.error} fallback="Failed to delete this workflow" />
      <div className="flex flex-wrap items-center gap-2">
        <div className="w-full text-sm sm:w-auto sm:flex-1">
          <h2 className="font-medium text-ink">{`Starts when: ${trigger?.label ?? workflow.trigger_key}`}</h2>
          <p className="text-ink-soft">{trigger?.description}</p>
        </div>
        <Button busy={toggle.isPending} onClick={() => toggle.mutate()}>
          {workflow.enabled ? 'Pause' : 'Resume'}
        </Button>
        <IconButton label="Edit workflow" icon={<Pencil />} onClick={onEdit} />
        <IconButton label="Delete workflow" icon={<Trash2 />} onClick={askToDelete} />
      </div>
      <WorkflowEmails workflow={workflow} contextKeys={trigger?.context_keys ?? []} />
      {dialog}
    </ManagersOnly>
  )
}
