/*
 * Edits a workflow's name and how often it runs. The interval is kept as one text value in the
 * form, whether it was picked from the list or typed as a custom number, and isCustom merely
 * decides which control shows it. The shortest interval allowed depends on the workflow's
 * template, and it limits the offered options, the validation and the hint together. Saving
 * compares the form with the copy taken at opening and sends the result with the workflow's id.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  formatWorkflowInterval,
  MAX_WORKFLOW_INTERVAL_HOURS,
  minWorkflowIntervalHours,
  WORKFLOW_INTERVAL_OPTIONS,
} from '@/services/assistant/workflow-intervals'
import { editedFields } from '@/shared/forms/edited-fields'
import { TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Field } from '@/ui/field'
import { Notice } from '@/ui/notice'
import { NumberInput } from '@/ui/number-input'
import { Select } from '@/ui/select'
import { type AutomationWorkflow, updateWorkflowByMerchant, WORKFLOW_KEYS } from './workflows-service'

/**
 * A select value that marks the custom choice. It is stored as the isCustom flag and must not
 * reach hours, where Number would turn it into NaN.
 */
const CUSTOM = 'custom'
/**
 * hours is text because the select works with string values and an emptied number field has to be
 * representable. The range check is not part of the schema; isValid does it below.
 */
const schema = z.object({
  name: requiredText('A workflow needs a name'),
  isCustom: z.boolean(),
  hours: z.string(),
})

export function WorkflowEditDialog({
  workflow: listed,
  onClose,
}: {
  workflow: AutomationWorkflow
  onClose: () => void
}) {
  // As it was when the dialog opened: the list goes on loading.
  const [workflow] = useState(listed)
  // A workflow without a stored interval is treated as daily, both for the starting value and when
  // looking for changes.
  const storedHours = workflow.interval_hours ?? 24
  const fewest = minWorkflowIntervalHours(workflow.template_key)
  // Options shorter than the template allows are left out. A stored interval that is not among the
  // rest opens as custom: with a minimum of 168, a stored 24 would show in the number field and
  // count as invalid until changed.
  const offeredIntervals = WORKFLOW_INTERVAL_OPTIONS.filter(({ value }) => value >= fewest)
  const save = useStoreMutation({
    mutationFn: updateWorkflowByMerchant,
    invalidates: WORKFLOW_KEYS,
    onClose,
    successToast: 'Workflow updated',
    errorToast: 'Could not save',
  })
  const form = useZodForm({
    schema,
    defaultValues: {
      name: workflow.name,
      isCustom: !offeredIntervals.some(({ value }) => value === storedHours),
      hours: String(storedHours),
    },
    // Both sides use the same keys and numeric hours, so '48' from the form is compared as 48 and
    // not as text. The id comes after the spread, so the edited fields cannot replace it.
    onSubmit: ({ name, hours }) =>
      save.mutateAsync({
        ...editedFields(
          { name, intervalHours: Number(hours) },
          { name: workflow.name, intervalHours: storedHours },
        ),
        id: workflow.id,
      }),
  })
  const { name, isCustom, hours } = form.watch()
  const interval = Number(hours)
  // Empty text becomes 0 and fails for any minimum of 1 or more, 1.5 fails as a fraction, and text
  // that is no number gives NaN and fails too. Both limits are inclusive.
  const isValid = Number.isInteger(interval) && interval >= fewest && interval <= MAX_WORKFLOW_INTERVAL_HOURS
  const setHours = (text: string) => form.setValue('hours', text, { shouldDirty: true })
  // Displayed just when the minimum is above one hour; other workflows get no hint.
  const hint =
    workflow.template_key === 'seo_sweep'
      ? 'Search engines take time to notice a change, so this one runs at most once a fortnight.'
      : 'This one writes content, so it runs weekly at most.'

  // Saving is disabled for an invalid interval and when nothing has changed. The name is trimmed
  // for that check, so adding a space after it does not count as an edit.
  return (
    <FormDialog
      form={form}
      title="Edit workflow"
      submitLabel="Save changes"
      onClose={onClose}
      submitDisabled={!isValid || (name.trim() === workflow.name && interval === storedHours)}
    >
      <TextField
        form={form}
        name="name"
        label="Name"
        maxLength={120}
        hint="Only you see this. It does not change what the workflow does."
      />
      <Field label="How often it runs" hint={fewest > 1 ? hint : undefined}>
        <Select
          options={[
            ...offeredIntervals.map(({ value, label }) => ({ value: String(value), label })),
            { value: CUSTOM, label: 'Custom…' },
          ]}
          value={isCustom ? CUSTOM : hours}
          onValueChange={(value) => {
            // Choosing custom leaves hours alone, so the number field starts from the interval
            // that was selected before.
            form.setValue('isCustom', value === CUSTOM)
            if (value !== CUSTOM) setHours(value)
          }}
        />
      </Field>
      {isCustom && (
        <Field
          label="Run every, in hours"
          hideLabel
          error={
            hours && !isValid
              ? `Enter a whole number of hours between ${fewest} and ${MAX_WORKFLOW_INTERVAL_HOURS}.`
              : undefined
          }
        >
          <div className="flex items-center gap-2 text-ink-soft text-sm">
            <div className="w-28">
              <NumberInput
                value={hours ? interval : null}
                onValueChange={(typed) => setHours(String(typed ?? ''))}
              />
            </div>
            hours {isValid && `— ${formatWorkflowInterval(interval)}`}
          </div>
        </Field>
      )}
      <Notice>
        To change what this workflow looks for or what it does, ask the assistant — it checks the change
        against what the workflow is able to do before saving it.
      </Notice>
    </FormDialog>
  )
}
