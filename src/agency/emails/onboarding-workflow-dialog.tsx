/*
 * Shows the form that creates a workflow or edits the name and trigger of an existing one. The
 * presence of `workflow` decides which, from the title to the write. An edit is first merged with
 * a fresh read of the stored workflow, and a save invalidates the onboarding query so that lists
 * load again.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import {
  type AgencyOnboardingTrigger,
  type AgencyOnboardingWorkflow,
  listAgencyOnboardingWorkflows,
  onboardingQuery,
  upsertAgencyOnboardingWorkflow,
} from './onboarding-service'

const schema = z.object({
  name: requiredText('Give this workflow a name'),
  trigger_key: requiredText('Choose what starts this workflow'),
})

interface Props {
  workflow?: AgencyOnboardingWorkflow
  triggers: AgencyOnboardingTrigger[]
  usedTriggerKeys: string[]
  onClose: () => void
}

export function OnboardingWorkflowDialog({ workflow, triggers, usedTriggerKeys, onClose }: Props) {
  const { agency } = useAgency()
  // A trigger taken by another workflow is not offered, but the edited workflow's own one stays,
  // or its select would have no option for the current value. With triggers a, b, c, of which a
  // and b are used, editing the workflow on a offers a and c.
  const offeredTriggers = triggers.filter(
    ({ key }) => key === workflow?.trigger_key || !usedTriggerKeys.includes(key),
  )
  const save = useAppMutation({
    mutationFn: async (values: z.output<typeof schema>) => {
      if (!workflow) return upsertAgencyOnboardingWorkflow(agency.id, values)
      // Reads the workflow as it is stored now, and falls back to the copy the dialog was opened
      // with if it is gone.
      const readAgain = async () =>
        (await listAgencyOnboardingWorkflows(agency.id)).find(({ id }) => id === workflow.id) ?? workflow
      // The form has no field for `enabled`, so it is added from the opened workflow. Without it
      // the service would send true and resume a paused workflow.
      const record = await mergedRecord({ ...values, enabled: workflow.enabled }, workflow, readAgain)
      return upsertAgencyOnboardingWorkflow(agency.id, { ...record, id: workflow.id })
    },
    invalidates: [onboardingQuery(agency.id).queryKey],
    errorToast: false,
    onClose,
  })
  // A new workflow starts on the first offered trigger. With none left the value is empty, which
  // matches the "Choose a moment…" option.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: workflow?.name ?? '',
      trigger_key: workflow?.trigger_key ?? offeredTriggers[0]?.key ?? '',
    },
    onSubmit: save.mutateAsync,
  })
  const chosenTrigger = form.watch('trigger_key')
  return (
    <FormDialog
      form={form}
      title={workflow ? 'Edit workflow' : 'New workflow'}
      submitLabel={workflow ? 'Save changes' : 'Create workflow'}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        label="Name"
        maxLength={80}
        placeholder="Merchant welcome sequence"
        hint="Only you see this — merchants never do."
      />
      <SelectField
        form={form}
        name="trigger_key"
        label="Starts when"
        options={[
          { value: '', label: 'Choose a moment…' },
          ...offeredTriggers.map(({ key, label }) => ({ value: key, label: label ?? key })),
        ]}
        hint={offeredTriggers.find(({ key }) => key === chosenTrigger)?.description}
      />
      {offeredTriggers.length < triggers.length && (
        <p className="text-ink-soft text-xs">
          Moments already used by another workflow are not listed — one sequence per moment.
        </p>
      )}
      <FailureNotice error={save.error} fallback="Failed to save this workflow" />
    </FormDialog>
  )
}
