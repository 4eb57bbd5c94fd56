/*
 * Shows a store's workflow limits and lets someone with the settings permission change them. The
 * panel loads the settings through QueryState and spreads them into SettingsForm, which holds them
 * as strings because its select fields work with string values. On submit the schema turns the
 * strings back into numbers, or into null for the default limit, and the save passes them through
 * mergedRecord before writing.
 */
import { useQuery } from '@tanstack/react-query'
import * as z from 'zod'
import { PERMISSIONS } from '@/foundation/auth/permissions'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import {
  BREAKER_THRESHOLD_CHOICES,
  MAX_WORKFLOWS_CHOICES,
  RUN_RETENTION_DAY_CHOICES,
} from '@/services/assistant/standing-workflows'
import { SelectField } from '@/shared/forms/fields'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { SaveBar } from '@/shared/forms/save-bar'
import { useSeen } from '@/shared/forms/use-seen'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { ReadOnlyWithout } from '@/shared/rights/read-only'
import { Button } from '@/ui/button'
import { Skeleton } from '@/ui/skeleton'
import {
  getWorkflowSettings,
  saveWorkflowSettings,
  type WorkflowSettings,
  workflowSettingsQuery,
} from './workflows-service'

const DEFAULT = 'default'
/**
 * Turns select values into what saveWorkflowSettings takes. For maxWorkflows, "25" becomes 25 and
 * "default" becomes null, which clears the store's own limit; without that case Number("default")
 * would give NaN.
 */
const schema = z.object({
  maxWorkflows: z.string().transform((choice) => (choice === DEFAULT ? null : Number(choice))),
  runRetentionDays: z.string().transform(Number),
  breakerThreshold: z.string().transform(Number),
})

const optionsOf = (choices: number[], label: (choice: number) => string) =>
  choices.map((choice) => ({ value: String(choice), label: label(choice) }))

export function WorkflowSettingsPanel({ storeId }: { storeId: string }) {
  return (
    <QueryState
      query={useQuery(workflowSettingsQuery(storeId))}
      loading={<Skeleton className="h-64" />}
      errorTitle="Could not load these settings"
    >
      {(settings) => (
        <ReadOnlyWithout permissions={[PERMISSIONS.MANAGE_SETTINGS]}>
          <SettingsForm {...settings} />
        </ReadOnlyWithout>
      )}
    </QueryState>
  )
}

/**
 * Puts loaded settings in the same shape as the schema's output, so the two can be compared field
 * by field. A store on a default limit of 10 loads as maxWorkflows 10 with isOverride false, and
 * becomes null here, just as the form submits it. Without this an untouched field would read as 10
 * against null.
 */
const valuesOf = ({ isOverride, maxWorkflows, ...others }: WorkflowSettings) => ({
  ...others,
  maxWorkflows: isOverride ? maxWorkflows : null,
})

function SettingsForm(settings: WorkflowSettings) {
  // maxWorkflows is the limit in force, whichever source it came from. The default's own number is
  // therefore known only while isOverride is false, and the default option shows a dash otherwise.
  const { maxWorkflows, isOverride, runRetentionDays, breakerThreshold } = settings
  const save = useStoreMutation({
    mutationFn: async (storeId, values: z.output<typeof schema>): Promise<unknown> => {
      // Reads the settings from the backend at save time rather than from the query cache, and
      // reshapes them like the other two arguments of mergedRecord.
      const readAgain = async () => valuesOf(await getWorkflowSettings(storeId))
      return saveWorkflowSettings(storeId, await mergedRecord(values, valuesOf(seenSettings), readAgain))
    },
    invalidates: [['workflow-settings']],
    successToast: 'Saved',
    errorToast: 'Could not save',
  })
  // An override of 25 opens the field on "25"; without one it opens on "default", even though
  // maxWorkflows still carries a number.
  const form = useZodForm({
    schema,
    values: {
      maxWorkflows: isOverride ? String(maxWorkflows) : DEFAULT,
      runRetentionDays: String(runRetentionDays),
      breakerThreshold: String(breakerThreshold),
    },
    onSubmit: save.mutateAsync,
  })
  // mutationFn above reads this constant, which works because it runs on submit, after the render
  // has assigned it.
  const seenSettings = useSeen(settings, form.formState.isDirty)
  return (
    <form onSubmit={form.submit} className="flex max-w-lg flex-col gap-5">
      <SelectField
        form={form}
        name="maxWorkflows"
        label="How many workflows this store can have"
        options={[
          { value: DEFAULT, label: `The store's default (${isOverride ? '—' : maxWorkflows})` },
          ...optionsOf(MAX_WORKFLOWS_CHOICES, String),
        ]}
        hint={`The limit is ${maxWorkflows}, ${isOverride ? 'set by you' : "the store's default"}.`}
        aside={
          form.watch('maxWorkflows') !== DEFAULT && (
            <Button
              size="sm"
              variant="ghost"
              onClick={() => form.setValue('maxWorkflows', DEFAULT, { shouldDirty: true })}
            >
              Use the default
            </Button>
          )
        }
      />
      <SelectField
        form={form}
        name="runRetentionDays"
        label="How long to keep the record of what ran"
        options={optionsOf(RUN_RETENTION_DAY_CHOICES, (days) => (days === 365 ? 'A year' : `${days} days`))}
        hint="The Activity tab shows what each run did and the figures behind it. Older entries are cleared out after this long."
      />
      <SelectField
        form={form}
        name="breakerThreshold"
        label="How many failures before a workflow stops itself"
        options={optionsOf(BREAKER_THRESHOLD_CHOICES, (failures) => `${failures} in a row`)}
        hint="A workflow that keeps failing switches itself off and tells you, rather than retrying forever. Raise this if something it depends on is occasionally slow."
      />
      <SaveBar form={form} label="Save" />
    </form>
  )
}
