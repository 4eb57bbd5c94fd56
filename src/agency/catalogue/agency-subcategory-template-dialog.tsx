/*
 * Renders the form that adds a starter subcategory or edits an existing one. Adding sends the
 * parsed form values as they are. Editing leaves the name and category out, merges the other
 * values through mergedRecord, which is given a way to read the taxonomy again, and upserts the
 * result under the same id. Both name the agency's taxonomy query as the one to invalidate,
 * because the lists come from it.
 */
import * as z from 'zod'
import { useAppMutation } from '@/foundation/backend/use-app-mutation'
import { CheckboxField, SelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedRecord } from '@/shared/forms/merged-edits'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { FailureNotice } from '../failure-notice'
import { useAgency } from '../use-agency'
import {
  type AgencyCategoryTemplate,
  type AgencySubcategoryTemplate,
  agencyTaxonomyQuery,
  categoryOptions,
  getAgencyTaxonomy,
  upsertAgencySubcategoryTemplate,
} from './catalogue-service'
import { optionalLabel, templateName } from './template-parts'

/**
 * The check compares the parsed texts exactly and puts its message under the parent field. It
 * holds in an edit too, where the name field is hidden but its value stays in the form:
 * 'Fascinators' cannot be nested under 'Fascinators'.
 */
const schema = z
  .object({
    name: templateName('Give the subcategory a name.'),
    category_name: requiredText('Choose which category it belongs to.'),
    description: optionalText(),
    parent_name: optionalText(),
    is_enabled: z.boolean(),
  })
  .refine(({ name, parent_name }) => name !== parent_name, {
    path: ['parent_name'],
    message: 'A subcategory cannot sit under itself.',
  })

interface AgencySubcategoryTemplateDialogProps {
  subcategory: AgencySubcategoryTemplate | null
  categories: AgencyCategoryTemplate[]
  onClose: () => void
}

export function AgencySubcategoryTemplateDialog({
  subcategory,
  categories,
  onClose,
}: AgencySubcategoryTemplateDialogProps) {
  const { agency } = useAgency()
  const save = useAppMutation({
    // Only a new subcategory sets its name and category, so an edit passes on just the remaining
    // values.
    mutationFn: async ({ name, category_name, ...values }: z.output<typeof schema>) => {
      if (!subcategory) return upsertAgencySubcategoryTemplate(agency.id, { ...values, name, category_name })
      // Asks the backend and not the query cache, so the merge can take in what was saved after
      // the dialog opened. If the subcategory is gone from the answer, the copy the dialog was
      // opened with is used.
      const readAgain = async () =>
        (await getAgencyTaxonomy(agency.id)).subcategories.find(({ id }) => id === subcategory.id) ??
        subcategory
      const record = await mergedRecord(values, subcategory, readAgain)
      return upsertAgencySubcategoryTemplate(agency.id, { ...record, id: subcategory.id })
    },
    invalidates: [agencyTaxonomyQuery(agency.id).queryKey],
    errorToast: false,
    onClose,
  })
  // A new subcategory starts in the first category of the list, or with '' when there are none.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: subcategory?.name ?? '',
      category_name: subcategory?.category_name ?? categories[0]?.name ?? '',
      description: subcategory?.description ?? '',
      parent_name: subcategory?.parent_name ?? '',
      is_enabled: subcategory?.is_enabled ?? true,
    },
    onSubmit: save.mutateAsync,
  })
  const options = categoryOptions(categories)
  // Watched so that the description follows the select. A category named 'Hats' with the label
  // 'Headwear' gives "Offered in new stores under Headwear"; a name that has no option is shown as
  // it stands.
  const chosenCategory = form.watch('category_name')
  return (
    <FormDialog
      form={form}
      title={subcategory?.name ?? 'Add a starter subcategory'}
      description={`Offered in new stores under ${options.find(({ value }) => value === chosenCategory)?.label ?? chosenCategory}`}
      submitLabel="Save"
      pendingLabel="Saving…"
      onClose={onClose}
    >
      <FailureNotice error={save.error} fallback="Failed to save the subcategory" />
      {!subcategory && (
        <>
          <SelectField form={form} name="category_name" label="Category" options={options} />
          <TextField form={form} name="name" label="Name" placeholder="e.g. Fascinators" />
        </>
      )}
      <TextareaField form={form} name="description" label={optionalLabel('Description')} rows={2} />
      <TextField
        form={form}
        name="parent_name"
        label={optionalLabel('Nested under')}
        placeholder="Another subcategory in the same category"
        hint="Leave empty for a top-level subcategory."
      />
      <CheckboxField form={form} name="is_enabled" label="Offer in new stores" />
    </FormDialog>
  )
}
