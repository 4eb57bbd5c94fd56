/*
 * Edits one email of an onboarding workflow, or adds one when no `step` is given. The form's
 * values pass through the schema and then, for an existing email, through a merge with the stored
 * record before they are saved. While typing, subject and message are checked for placeholders
 * that aren't available here; the result is a warning and doesn't stop saving. A failed save shows
 * its error at the bottom of the form.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import { plural } from '@/foundation/text/plural'
import {
  ONBOARDING_LINK_PLACEHOLDERS,
  unknownPlaceholders,
} from '@/services/agencies/onboarding-placeholders'
import { CheckboxField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import {
  type AgencyOnboardingStep,
  listAgencyOnboardingWorkflows,
  onboardingQuery,
  upsertAgencyOnboardingStep,
} from './onboarding-service'
import {
  formatOnboardingDelay,
  ONBOARDING_DELAY_OPTIONS,
  ONBOARDING_SEND_CONDITIONS,
} from './onboarding-timing'

/**
 * The empty value stands for having no condition and matches the form's default when a step has no
 * `send_if`. Being spread first, it is also the first choice in the select.
 */
const CONDITIONS = Object.entries({ '': 'Always send', ...ONBOARDING_SEND_CONDITIONS }).map(
  ([value, label]) => ({ value, label }),
)

const text = requiredText('A subject and a message are both required')
/**
 * The delay is text in the form because a select's values are strings, and it becomes a number on
 * submit: "3600" turns into 3600.
 */
const schema = z.object({
  subject: text,
  body: text,
  delay_seconds: z.string().transform(Number),
  send_if: optionalText(),
  enabled: z.boolean(),
})

/**
 * Turns a bare name into the form used in the text: store_name becomes {{store_name}}.
 */
const braced = (name: string) => `{{${name}}}`

interface Props {
  workflowId: string
  step?: AgencyOnboardingStep
  /**
   * Names, without braces, that may be used in this workflow's emails in addition to the link
   * placeholders.
   */
  contextKeys: string[]
  onClose: () => void
}

export function OnboardingEmailDialog({ workflowId, step, contextKeys, onClose }: Props) {
  const { agency } = useAgency()
  // Created once per opened dialog, so saving again after an error sends the same `newId` and not
  // another one.
  const [idOfNew] = useState(newId)
  const save = useAppMutation({
    mutationFn: async (values: z.output<typeof schema>) => {
      // Fetches the workflows afresh and looks for this step in all of them. If the step is gone
      // by then, the form's own values stand in for it. It is handed over as a function, which
      // leaves it to the merge whether and when to read.
      const readAgain = async () => {
        const steps = (await listAgencyOnboardingWorkflows(agency.id)).flatMap((workflow) => workflow.steps)
        return steps.find(({ id }) => id === step?.id) ?? values
      }
      // An edit gives the merge three things: the submitted values, the step as it was when the
      // dialog received it, and a way to read the current one. A new email has nothing to merge
      // with.
      const record = step ? await mergedRecord(values, step, readAgain) : values
      // The ids come after the spread so that they win over fields of the same name in the record.
      // For a new email `id` is undefined and `newId` is there instead.
      return upsertAgencyOnboardingStep(agency.id, {
        ...record,
        id: step?.id,
        newId: idOfNew,
        workflow_id: workflowId,
      })
    },
    invalidates: [onboardingQuery(agency.id).queryKey],
    errorToast: false,
    onClose,
  })
  const delay = step?.delay_seconds ?? 0
  const form = useZodForm({
    schema,
    defaultValues: {
      subject: step?.subject ?? '',
      body: step?.body ?? '',
      delay_seconds: String(delay),
      send_if: step?.send_if ?? '',
      enabled: step?.enabled ?? true,
    },
    onSubmit: save.mutateAsync,
  })
  // Watching both fields renders the dialog on each keystroke, which keeps the warning current.
  // The placeholder buttons rely on it too: they append to the latest `body`, at its end and not
  // at the cursor, and mark the form as changed.
  const { subject, body } = form.watch()
  const allowedPlaceholders = [...contextKeys, ...ONBOARDING_LINK_PLACEHOLDERS]
  // The line break between the two keeps the end of the subject from joining with the start of the
  // message into something that looks like a placeholder.
  const unknown = unknownPlaceholders(`${subject}\n${body}`, allowedPlaceholders)
  // The step's own delay is added so that the select can show it even if it isn't one of the usual
  // options; otherwise it would have no matching entry. With options 0 and 3600 and a stored 5400
  // the list is 0, 3600, 5400, and the set removes a duplicate. The comparison function is needed
  // because a plain `sort` compares numbers as text and would put 86400 before 900.
  const delays = [...new Set([...ONBOARDING_DELAY_OPTIONS, delay])].sort((a, b) => a - b)
  return (
    <FormDialog
      form={form}
      size="lg"
      title={step ? 'Edit email' : 'Add an email'}
      submitLabel={step ? 'Save changes' : 'Add email'}
      onClose={onClose}
    >
      <TextField
        form={form}
        name="subject"
        label="Subject"
        maxLength={200}
        placeholder="Welcome to {{brand_name}}"
      />
      <TextareaField
        form={form}
        name="body"
        label="Message"
        rows={10}
        maxLength={20_000}
        inputClassName="font-mono"
        placeholder={'Hi {{owner_name}},\n\nYour store {{store_name}} is ready.'}
        hint="Plain text. Formatting and your branding are applied when the email is sent."
      />
      <div className="flex flex-col gap-2 rounded-lg bg-canvas p-3 text-ink-soft text-xs">
        <p className="font-medium text-ink">Available placeholders</p>
        <div className="flex flex-wrap gap-1.5">
          {allowedPlaceholders.map(braced).map((chip) => (
            <Button
              key={chip}
              size="sm"
              className="font-mono"
              onClick={() => form.setValue('body', body + chip, { shouldDirty: true })}
            >
              {chip}
            </Button>
          ))}
        </div>
        <p>
          {
            '{{app_link}} links to the merchant’s dashboard and {{assistant_link}} opens the assistant with a question ready to ask. Both use your own domain, so a merchant stays inside your brand.'
          }
        </p>
        {unknown.length > 0 && (
          <p role="status" className="text-danger-ink">
            {`${unknown.map(braced).join(', ')} ${plural(unknown.length, 'is', 'are')} not available here and will send as empty text.`}
          </p>
        )}
      </div>
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          form={form}
          name="delay_seconds"
          label="Send"
          options={delays.map((seconds) => ({
            value: String(seconds),
            label: formatOnboardingDelay(seconds),
          }))}
          hint="Measured from when the workflow starts, not from the previous email."
        />
        <SelectField
          form={form}
          name="send_if"
          label="Only send if"
          options={CONDITIONS}
          hint="Checked when the email is due, so a merchant who has already done it is not nudged."
        />
      </div>
      <CheckboxField form={form} name="enabled" label="Active" />
      <FailureNotice error={save.error} fallback="Failed to save this email" />
    </FormDialog>
  )
}
