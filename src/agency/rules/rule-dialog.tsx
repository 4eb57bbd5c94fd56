/*
 * Adds a standing rule or edits an existing one, depending on whether `rule` is given. The chosen
 * template drives the hint, the spending notice, the name placeholder and the selectable
 * intervals. On submit, an edit is first merged with a fresh read of the stored rule, then both
 * cases go through `saveAgencyWorkflowDefault`, and the defaults query is invalidated.
 */
import { useState } from 'react'
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import {
  formatStandingRuleInterval,
  intervalsFor,
  STANDING_RULE_TEMPLATES,
  standingRuleTemplate,
} from '@/services/agencies/standing-rules'
import { SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Notice } from '@/ui/notice'
import { useAgency } from '../use-agency'
import {
  type AgencyWorkflowDefault,
  listAgencyWorkflowDefaults,
  saveAgencyWorkflowDefault,
  workflowDefaultsQuery,
} from './rules-service'

const KINDS = STANDING_RULE_TEMPLATES.map(({ key, label }) => ({ value: key, label }))

/**
 * The select works with strings, so `intervalHours` is '720' in the form and 720 after parsing.
 * Code that reads the form directly has to convert it again.
 */
const schema = z.object({
  templateKey: z.string(),
  name: requiredText('Give the rule a name. Merchants see this name in their own settings.'),
  intervalHours: z.string().transform(Number),
})

export function RuleDialog({ rule, onClose }: { rule?: AgencyWorkflowDefault; onClose: () => void }) {
  const { agency } = useAgency()
  // Made once for as long as the dialog is open. A second try after a failed save carries the same
  // id, so the backend can create the rule once and not twice.
  const [idOfNew] = useState(newId)
  const save = useAppMutation({
    mutationFn: async (values: z.output<typeof schema>) => {
      // Finds the rule as it is stored now. If it is gone from the list, the submitted values
      // stand in for it.
      const readAgain = async () =>
        (await listAgencyWorkflowDefaults(agency.id)).find(({ id }) => id === rule?.id) ?? values
      // The merge gets the submitted values, the rule as it was when the dialog opened, and a way
      // to read the current one. A new rule has nothing to merge with.
      const record = rule ? await mergedRecord(values, rule, readAgain) : values
      // The spread comes first so that the later fields win over anything of the same name in
      // `record`. The description follows the template in the merged record, not the text the rule
      // had before.
      return saveAgencyWorkflowDefault(agency.id, {
        ...record,
        id: rule?.id,
        newId: idOfNew,
        description: standingRuleTemplate(record.templateKey)?.blurb,
      })
    },
    invalidates: [workflowDefaultsQuery(agency.id).queryKey],
    successToast: {
      title: rule ? 'Rule updated' : 'Rule added',
      description:
        'Stores you onboard from now on will start with it. Stores you already have are unchanged.',
      variant: 'success',
    },
    errorToast: 'Could not save',
    onClose,
  })
  // A new rule starts as 'seo_sweep' every 720 hours, which is 30 days. An edited one starts from
  // its stored values, with the interval turned into text for the select.
  const form = useZodForm({
    schema,
    defaultValues: {
      templateKey: rule?.templateKey ?? 'seo_sweep',
      name: rule?.name ?? '',
      intervalHours: String(rule?.intervalHours ?? 720),
    },
    onSubmit: save.mutateAsync,
  })
  // Watching re-renders the dialog on a change, which keeps the hint, notice and interval list in
  // step with the template. The `Set` below drops the current interval when it is already listed.
  const { templateKey, intervalHours } = form.watch()
  const kind = standingRuleTemplate(templateKey)
  // A stored interval that isn't among the usual ones stays selectable.
  const intervals = [...new Set([...intervalsFor(templateKey), Number(intervalHours)])]

  // Takes the new key as an argument because `templateKey` still holds the old one in this render.
  // The first interval is taken as the shortest, so `intervalsFor` has to return them in ascending
  // order. With a first interval of 168, a chosen 24 becomes 168 and 720 stays. Without this, the
  // old short interval would remain selected, since the current value is always kept among the
  // options.
  function raiseInterval(key: string) {
    const [shortest = 0] = intervalsFor(key)
    if (Number(intervalHours) < shortest) form.setValue('intervalHours', String(shortest))
  }

  return (
    <FormDialog
      form={form}
      title={rule ? 'Edit rule' : 'Add a standing rule'}
      submitLabel={rule ? 'Save' : 'Add rule'}
      onClose={onClose}
    >
      <SelectField
        form={form}
        name="templateKey"
        label="What should it do?"
        options={KINDS}
        hint={kind?.blurb}
        onValueChange={raiseInterval}
      />
      {kind?.money && (
        <Notice>
          This one prepares a draft and waits for the merchant to approve it. It never spends on its own.
        </Notice>
      )}
      <TextField
        form={form}
        name="name"
        label="What should merchants see it called?"
        placeholder={kind?.label}
        maxLength={120}
      />
      <SelectField
        form={form}
        name="intervalHours"
        label="How often should it run?"
        options={intervals.map((hours) => ({
          value: String(hours),
          label: formatStandingRuleInterval(hours),
        }))}
      />
      <p className="text-ink-soft text-xs">
        New stores start with this running. Merchants can pause or change it themselves, and whatever they
        change stays changed.
      </p>
    </FormDialog>
  )
}
