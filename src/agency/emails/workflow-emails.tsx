/*
 * Lists the emails of one workflow in sending order and lets the user add, edit, pause, move or
 * delete them. Each write is a mutation that invalidates the agency's onboarding query, so the
 * rows change once the parent passes in the newly loaded workflow. Failures show as notices above
 * the list, with toasts turned off. Deleting asks for confirmation first, and adding or editing
 * opens one shared dialog.
 */
import { ArrowDown, ArrowUp, Mail, Pause, Pencil, Play, Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { StatusBadge } from '@/ui/badge'
import { Button } from '@/ui/button'
import { EmptyState } from '@/ui/empty-state'
import { IconButton } from '@/ui/icon-button'
import { ResponsiveDataList } from '@/ui/responsive-data-list'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import { OnboardingEmailDialog } from './onboarding-email-dialog'
import {
  type AgencyOnboardingStep,
  type AgencyOnboardingWorkflow,
  deleteAgencyOnboardingStep,
  onboardingQuery,
  reorderAgencyOnboardingSteps,
  setAgencyOnboardingStepEnabled,
} from './onboarding-service'
import { formatOnboardingDelay, ONBOARDING_SEND_CONDITIONS } from './onboarding-timing'

/**
 * Serves both as the Status cell and as the trailing part of a row, where the Status column is
 * hidden on mobile.
 */
const statusBadge = ({ enabled }: AgencyOnboardingStep) => (
  <StatusBadge tone={enabled ? 'success' : 'neutral'}>{enabled ? 'Active' : 'Paused'}</StatusBadge>
)

/** All of it for those who may not open the email to edit it. */
const bodyLine = ({ body }: AgencyOnboardingStep) => (
  <span className="line-clamp-1 whitespace-normal break-all text-ink-soft text-xs [fieldset:disabled_&]:line-clamp-none [fieldset:disabled_&]:whitespace-pre-line [fieldset:disabled_&]:break-normal">
    {body}
  </span>
)

const subjectCell = (step: AgencyOnboardingStep) => (
  <div className="max-w-xs">
    <p className="font-medium text-ink">{step.subject}</p>
    {bodyLine(step)}
  </div>
)

export function WorkflowEmails({
  workflow: { id, steps },
  contextKeys,
}: {
  workflow: AgencyOnboardingWorkflow
  contextKeys: string[]
}) {
  const { agency } = useAgency()
  const { confirm, dialog } = useConfirmDialog()
  // Holds three states: null keeps the dialog closed, an empty object opens it for a new email,
  // and an object with a `step` opens it for that email.
  const [editing, setEditing] = useState<{ step?: AgencyOnboardingStep } | null>(null)
  const invalidates = [onboardingQuery(agency.id).queryKey]
  const toggle = useAppMutation({
    // The target state comes from the row as shown, so the button does what its label said. The
    // service reads the texts again before it writes.
    mutationFn: (step: AgencyOnboardingStep) =>
      setAgencyOnboardingStepEnabled(agency.id, step, !step.enabled),
    invalidates,
    errorToast: false,
  })
  const remove = useAppMutation({
    mutationFn: (stepId: string) => deleteAgencyOnboardingStep(agency.id, stepId),
    invalidates,
    errorToast: false,
  })
  const move = useAppMutation({
    mutationFn: ({ step, by }: { step: AgencyOnboardingStep; by: number }) => {
      // Takes the email out and puts it back at its old index plus `by`. For A, B, C, moving B by
      // -1 leaves A, C and inserts at 0, giving B, A, C; moving it by 1 inserts at 2, giving A, C,
      // B. The full list of ids is sent, not just the two that swap.
      const ids = steps.filter((other) => other !== step).map((other) => other.id)
      // `indexOf` and the filter compare by object identity, so `step` must come from this same
      // `steps` array and not be a copy.
      ids.splice(steps.indexOf(step) + by, 0, step.id)
      return reorderAgencyOnboardingSteps(agency.id, id, ids)
    },
    invalidates,
    errorToast: false,
  })

  // Nothing is deleted until the confirm dialog resolves to a truthy answer.
  async function askToDelete(step: AgencyOnboardingStep) {
    const message = `"${step.subject}" will be removed from this workflow.`
    if (
      await confirm({
        title: 'Delete this email?',
        message,
        confirmLabel: 'Delete email',
        tone: 'danger',
        undo: null,
      })
    )
      remove.mutate(step.id)
  }

  // The first email cannot move earlier nor the last one later. This also protects the splice in
  // `move`: the first email with -1 would give index -1, which counts from the end of the array.
  const orderCell = (step: AgencyOnboardingStep) => (
    <span className="inline-flex">
      <IconButton
        label="Move earlier"
        icon={<ArrowUp />}
        disabled={step === steps[0]}
        onClick={() => move.mutate({ step, by: -1 })}
      />
      <IconButton
        label="Move later"
        icon={<ArrowDown />}
        disabled={step === steps.at(-1)}
        onClick={() => move.mutate({ step, by: 1 })}
      />
    </span>
  )
  // Appears in one place at a time: inside the empty state while there are no emails, and below
  // the list once there is one.
  const addButton = (
    <Button icon={<Plus />} className="self-start" onClick={() => setEditing({})}>
      Add an email
    </Button>
  )
  return (
    <>
      <FailureNotice error={toggle.error} fallback="Failed to update this email" />
      <FailureNotice error={remove.error} fallback="Failed to delete this email" />
      <FailureNotice error={move.error} fallback="Failed to reorder these emails" />
      <ResponsiveDataList
        label="Emails"
        items={steps}
        rowKey={(step) => step.id}
        columns={[
          { key: 'order', header: 'Order', mobile: 'meta', cell: orderCell },
          { key: 'subject', header: 'Subject', mobile: 'hidden', cell: subjectCell },
          {
            key: 'sends',
            header: 'Sends',
            mobile: 'meta',
            cell: (step) => formatOnboardingDelay(step.delay_seconds),
          },
          {
            key: 'condition',
            header: 'Condition',
            mobile: 'meta',
            // An email without a condition reads "Always"; otherwise `send_if` is the key into the
            // condition texts.
            cell: ({ send_if }) => (
              <span className="whitespace-normal">
                {send_if ? ONBOARDING_SEND_CONDITIONS[send_if] : 'Always'}
              </span>
            ),
          },
          { key: 'status', header: 'Status', mobile: 'hidden', cell: statusBadge },
        ]}
        primary={({ subject }) => subject}
        secondary={bodyLine}
        trailing={statusBadge}
        actionsHeader="Actions"
        actions={(step) => (
          <>
            <IconButton
              label={step.enabled ? 'Pause this email' : 'Resume this email'}
              icon={step.enabled ? <Pause /> : <Play />}
              onClick={() => toggle.mutate(step)}
            />
            <IconButton label="Edit" icon={<Pencil />} onClick={() => setEditing({ step })} />
            <IconButton label="Delete" icon={<Trash2 />} onClick={() => askToDelete(step)} />
          </>
        )}
        empty={
          <EmptyState
            icon={<Mail />}
            title="No emails yet"
            description="This workflow will not send anything until you add one."
            action={addButton}
          />
        }
      />
      {steps.length > 0 && addButton}
      {editing && (
        <OnboardingEmailDialog
          {...editing}
          workflowId={id}
          contextKeys={contextKeys}
          onClose={() => setEditing(null)}
        />
      )}
      {dialog}
    </>
  )
}
