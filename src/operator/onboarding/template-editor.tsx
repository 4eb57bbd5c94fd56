/*
 * Edits one onboarding template in a dialog, or creates one when no template is given. The
 * sections for application fields, listing gate and scopes all write into a single form, so
 * nothing is stored until the dialog is submitted. The schema then turns the form values into a
 * draft; for an existing template the draft is merged with what is stored by now, and the result
 * is saved under an id fixed when the dialog opened. A successful save invalidates the template
 * list.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus, Trash2 } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { newId } from '@/foundation/runtime/new-id'
import {
  CheckboxField,
  ControlField,
  NumberField,
  SelectField,
  SwitchField,
  TextField,
} from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm, type ZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { CheckboxList } from '@/ui/checkbox-list'
import { IconButton } from '@/ui/icon-button'
import { Spinner } from '@/ui/spinner'
import {
  categoriesQuery,
  listOnboardingTemplates,
  saveOnboardingTemplate,
  templatesQuery,
} from './onboarding-service'
import {
  APPLICATION_FIELD_TYPES,
  LISTING_MODES,
  NEW_FIELD,
  type ScopedTemplate,
  type TemplateDraft,
  type TemplateForm,
  templateFormOf,
  templateSchema,
} from './template-form'

/**
 * The form holds TemplateForm values, as typed, and submits a TemplateDraft, as stored. Sections
 * work with the first kind.
 */
type SectionProps = { form: ZodForm<TemplateForm, TemplateDraft> }

const SECTION = 'flex flex-col gap-3 border-line border-t pt-4 text-sm'

/**
 * Rows are keyed by the id that useFieldArray generates, not by position, so removing the second
 * of three fields keeps the third one's inputs intact. The names do use the position and shift
 * with it: `fields.2.key` becomes `fields.1.key`. The options box appears for a dropdown alone;
 * options left over from an earlier type are dropped by the schema on submit.
 */
function ApplicationFields({ form }: SectionProps) {
  const { fields, append, remove } = useFieldArray({ control: form.control, name: 'fields' })
  return (
    <section className={SECTION}>
      <div className="flex items-center justify-between">
        <h3 className="font-medium text-ink">Application fields</h3>
        <Button size="sm" icon={<Plus />} onClick={() => append(NEW_FIELD)}>
          Add field
        </Button>
      </div>
      {fields.length === 0 && (
        <p className="text-ink-faint">No fields yet. Add the questions an applicant must answer.</p>
      )}
      {fields.map(({ id }, at) => (
        <fieldset
          key={id}
          aria-label={`Field ${at + 1}`}
          className="grid gap-3 rounded-lg bg-canvas p-3 sm:grid-cols-2"
        >
          <TextField
            form={form}
            name={`fields.${at}.key`}
            label="Key"
            placeholder="tax_id"
            inputClassName="font-mono"
          />
          <TextField form={form} name={`fields.${at}.label`} label="Label" placeholder="Tax ID number" />
          <SelectField
            form={form}
            name={`fields.${at}.type`}
            label="Type"
            options={APPLICATION_FIELD_TYPES}
          />
          <TextField
            form={form}
            name={`fields.${at}.help`}
            label="Help text"
            placeholder="Shown under the field"
          />
          {form.watch(`fields.${at}.type`) === 'select' && (
            <TextField
              form={form}
              name={`fields.${at}.options`}
              label="Options (comma-separated)"
              placeholder="Sole trader, Limited company, Partnership"
              className="sm:col-span-2"
            />
          )}
          <div className="flex items-center justify-between sm:col-span-2">
            <CheckboxField form={form} name={`fields.${at}.required`} label="Required" />
            <IconButton label="Remove field" icon={<Trash2 />} onClick={() => remove(at)} />
          </div>
        </fieldset>
      ))}
    </section>
  )
}

function ListingGate({ form }: SectionProps) {
  // Watching re-renders the section at once: the first value shows or hides the mode and
  // threshold, the second picks the hint, so 'self_serve' brings up the help text of that entry in
  // LISTING_MODES.
  const [isOn, mode] = form.watch(['listing_required', 'listing_mode'])
  return (
    <section className={SECTION}>
      <SwitchField
        form={form}
        name="listing_required"
        label="Require a product listing before going live"
        hint="When on, an approved merchant stays off the storefront until their listing passes. Products that they add afterwards go on sale without a review."
      />
      {isOn && (
        <div className="grid gap-3 sm:grid-cols-2">
          <SelectField
            form={form}
            name="listing_mode"
            label="Listing mode"
            options={LISTING_MODES}
            hint={LISTING_MODES.find(({ value }) => value === mode)?.help}
          />
          <NumberField
            form={form}
            name="threshold"
            label="Auto-approve threshold"
            min={0}
            placeholder="Optional"
            hint="Listings with this many products or fewer auto-approve."
          />
        </div>
      )}
    </section>
  )
}

/**
 * The three kinds of scope are independent and can be combined; the schema turns each choice into
 * a scope row. QueryState wraps just the category list, so both checkboxes above it can be used
 * while the categories load or if they fail to.
 */
function Scopes({ form }: SectionProps) {
  return (
    <section className={SECTION}>
      <h3 className="font-medium text-ink">Where this template applies</h3>
      <CheckboxField form={form} name="scopeAll" label="Default for all applicants" />
      <CheckboxField form={form} name="scopeSelectable" label="Selectable at apply time" />
      <QueryState
        query={useQuery(categoriesQuery)}
        loading={<Spinner />}
        errorTitle="Failed to load categories"
        empty={<p className="text-ink-faint">No categories available.</p>}
      >
        {(categories) => (
          <ControlField form={form} name="scopeCategoryIds" label="Attach to categories">
            {(control) => (
              <CheckboxList
                {...control}
                options={categories.map(({ id, name }) => ({ value: id, label: name }))}
              />
            )}
          </ControlField>
        )}
      </QueryState>
    </section>
  )
}

export function TemplateEditor({ template, onClose }: { template?: ScopedTemplate; onClose: () => void }) {
  // The state initialiser runs once, so a new template keeps its id across renders. Saving again
  // after a failed attempt therefore addresses the same template rather than creating another.
  const [id] = useState(() => template?.id ?? newId())
  const save = useAppMutation({
    // Saving an existing template compares three versions: the submitted draft, the template as it
    // was when opened, and the one stored now. A new template has nothing to be merged with and
    // goes out as it is.
    mutationFn: async (draft: TemplateDraft) => {
      // Lifts the template's columns to the same level as `scopes`, so that the merge handles one
      // record: `{ template: { name }, scopes }` becomes `{ name, scopes }`.
      const flat = ({ template, scopes }: TemplateDraft) => ({ ...template, scopes })
      // Sends a stored template through the form and the schema, the same path the draft took.
      // Without this, differences in form alone, such as help text that is missing in one and
      // empty in the other, could pass for edits.
      const draftOf = (stored?: ScopedTemplate) => flat(templateSchema.parse(templateFormOf(stored)))
      // Asks the database rather than the query cache, which may be as old as the opened template.
      // If the id is not in the list, the opened template stands in for it.
      const readAgain = async () =>
        draftOf((await listOnboardingTemplates()).find((stored) => stored.id === id) ?? template)
      // Takes the scopes out again after the merge, because the save function expects them apart
      // from the template's own columns.
      const { scopes, ...record } = template
        ? await mergedRecord(flat(draft), draftOf(template), readAgain)
        : flat(draft)
      return saveOnboardingTemplate(id, { template: record, scopes })
    },
    invalidates: [templatesQuery.queryKey],
    successToast: template ? 'Template updated' : 'Template created',
    errorToast: 'Save failed',
    onClose,
  })
  // The submit handler receives the schema's output, not the raw form values, which is why the
  // mutation can take a TemplateDraft.
  const form = useZodForm({
    schema: templateSchema,
    defaultValues: templateFormOf(template),
    onSubmit: save.mutateAsync,
  })
  // The schema accepts an empty name, so the disabled button is what holds back a template without
  // one; a name of spaces counts as empty.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={template ? 'Edit template' : 'New template'}
      submitLabel="Save template"
      pendingLabel="Saving…"
      submitDisabled={!form.watch('name').trim()}
      onClose={onClose}
    >
      <TextField form={form} name="name" label="Name" required placeholder="Standard seller application" />
      <TextField form={form} name="description" label="Description" placeholder="Shown to applicants" />
      <ApplicationFields form={form} />
      <ListingGate form={form} />
      <Scopes form={form} />
      <section className={SECTION}>
        <SwitchField form={form} name="is_default" label="Set as the default template" />
      </section>
    </FormDialog>
  )
}
