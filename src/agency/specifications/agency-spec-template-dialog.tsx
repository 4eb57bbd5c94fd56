/*
 * Edits one agency specification template, or drafts a new one when `template` is null, in a
 * single form dialog. Submitted values pass through `templateSchema`, which names the fields and
 * drops blank rows, before the mutation sends them. An edit first goes through `mergedRecord`
 * along with the template as it was opened, while a new template is sent as submitted. The
 * mutation is given the taxonomy query to invalidate and the caller's `onClose`.
 */
import { Plus, Trash2 } from 'lucide-react'
import { useFieldArray } from 'react-hook-form'
import type * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { CheckboxField, FieldError, SelectField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { Button } from '@/ui/button'
import { IconButton } from '@/ui/icon-button'
import {
  type AgencyCategoryTemplate,
  type AgencySpecTemplate,
  agencyTaxonomyQuery,
  categoryOptions,
  getAgencyTaxonomy,
  upsertAgencySpecTemplate,
} from '../catalogue/catalogue-service'
import { optionalLabel } from '../catalogue/template-parts'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import { AGENCY_SPEC_FIELD_TYPES, templateSchema } from './template-schema'

/**
 * The raw type value doubles as its label, so `multiselect` appears in the list exactly like that.
 */
const TYPE_OPTIONS = AGENCY_SPEC_FIELD_TYPES.map((value) => ({ value, label: value }))

interface AgencySpecTemplateDialogProps {
  /**
   * Null means a new template; an object means an edit of that one.
   */
  template: AgencySpecTemplate | null
  /** Those to choose from. */
  categories: AgencyCategoryTemplate[]
  onClose: () => void
}

/**
 * The form takes its defaults from the props, so the caller mounts the dialog anew for each
 * template it opens.
 */
export function AgencySpecTemplateDialog({ template, categories, onClose }: AgencySpecTemplateDialogProps) {
  const { agency } = useAgency()
  // `errorToast` is off because `FailureNotice` shows `save.error` inside the dialog, next to the
  // values that failed to save.
  const save = useAppMutation({
    mutationFn: async (values: z.output<typeof templateSchema>) => {
      // Fetches the whole taxonomy and picks this template out by id. If the id is no longer
      // there, the submitted values stand in, so `mergedRecord` is still handed a record.
      const readAgain = async () =>
        (await getAgencyTaxonomy(agency.id)).spec_templates.find(({ id }) => id === template?.id) ?? values
      const record = template ? await mergedRecord(values, template, readAgain) : values
      return upsertAgencySpecTemplate(agency.id, record)
    },
    invalidates: [agencyTaxonomyQuery(agency.id).queryKey],
    errorToast: false,
    onClose,
  })
  // A new template starts on the first category offered: with Hats and Shoes still free it opens
  // on Hats. With no category left the name is an empty string, which is not a category to save
  // under. New templates start enabled with no fields.
  const form = useZodForm({
    schema: templateSchema,
    defaultValues: {
      category_name: template?.category_name ?? categories[0]?.name ?? '',
      name: template?.name ?? '',
      description: template?.description ?? '',
      fields: template?.fields ?? [],
      is_enabled: template?.is_enabled ?? true,
    },
    onSubmit: save.mutateAsync,
  })
  // The `id` of each row is generated by `useFieldArray` and serves as the React key. With the
  // index as key, removing row 0 would hand its inputs to the row that moves up. Added rows have
  // an empty `field_name`, so the schema derives it from the label on submit.
  const rows = useFieldArray({ control: form.control, name: 'fields' })
  // Errors about the list as a whole, such as no fields or two with the same name, can sit under
  // `root` or directly on the array error, so both places are read below.
  const refusal = form.formState.errors.fields
  // The category is locked while editing. The tab offers only unused categories for a new template
  // but passes the full list for an edit, so an open select could move a template onto a category
  // that already has one.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={template?.name ?? 'Add a specification'}
      description="Applies to stores you onboard from now on"
      submitLabel="Save"
      pendingLabel="Saving…"
      onClose={onClose}
    >
      <FailureNotice error={save.error} fallback="Failed to save the specification" />
      <div className="grid gap-4 sm:grid-cols-2">
        <SelectField
          form={form}
          name="category_name"
          label="Category"
          options={categoryOptions(categories)}
          disabled={template !== null}
        />
        <TextField form={form} name="name" label="Name" placeholder="e.g. Millinery Spec" />
      </div>
      <TextField form={form} name="description" label={optionalLabel('Description')} />
      <section aria-label="Fields" className="flex flex-col gap-3">
        <div className="flex items-center justify-between">
          <h3 className="font-medium text-ink text-sm">Fields</h3>
          <Button
            size="sm"
            icon={<Plus />}
            onClick={() =>
              rows.append({ field_name: '', field_label: '', field_type: 'text', is_required: false })
            }
          >
            Add field
          </Button>
        </div>
        {rows.fields.length === 0 && (
          <p className="text-ink-soft text-sm">No fields yet — add the first one.</p>
        )}
        {rows.fields.map(({ id }, at) => (
          <div key={id} className="flex flex-wrap items-center gap-2">
            <TextField
              form={form}
              name={`fields.${at}.field_label`}
              label="Label"
              hideLabel
              placeholder="Label, e.g. Head size"
              className="grow basis-full sm:basis-0"
            />
            <SelectField
              form={form}
              name={`fields.${at}.field_type`}
              label="Type"
              hideLabel
              options={TYPE_OPTIONS}
              className="w-36 max-sm:grow"
            />
            <CheckboxField form={form} name={`fields.${at}.is_required`} label="Required" />
            <IconButton label="Remove field" icon={<Trash2 />} onClick={() => rows.remove(at)} />
          </div>
        ))}
        <FieldError>{refusal?.root?.message ?? refusal?.message}</FieldError>
      </section>
      <CheckboxField form={form} name="is_enabled" label="Use in new stores" />
    </FormDialog>
  )
}
