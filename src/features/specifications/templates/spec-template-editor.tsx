/*
 * Edits one specification template in a dialog, or makes a new one when none is given. The
 * template, or blanks in its place, becomes form values through `templateFormOf`; the form checks
 * them against `templateSchema` and hands a submit to `save`. Creation sends the whole form, while
 * an edit first goes through `mergedEdits` and sends what that returns. Both number their entries
 * with `fieldInputsOf`, so the order on screen is the order sent.
 */
import { useQuery } from '@tanstack/react-query'
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useFieldArray } from 'react-hook-form'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { SpecificationTemplate } from '@/services/specifications/specification-records'
import {
  createSpecificationTemplate,
  getSpecificationTemplate,
  updateSpecificationTemplate,
} from '@/services/specifications/template-service'
import { categoriesQuery } from '@/services/taxonomy/category-service'
import { FieldError, SearchableSelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { FormSkeleton } from '@/ui/form-skeleton'
import { FieldCard } from './field-card'
import {
  fieldEntryOf,
  fieldInputsOf,
  type TemplateForm,
  templateFormOf,
  templateSchema,
} from './template-form'

/** Without a `template` it creates one. */
export function SpecTemplateEditor({
  template,
  onClose,
}: {
  template?: SpecificationTemplate
  onClose: () => void
}) {
  const categories = useQuery(categoriesQuery(useStoreId()))
  // The initializer runs once per mount, so a new template keeps one id across renders, and a
  // second submit after a failed save sends the same id again.
  const [id] = useState(() => template?.id ?? newId())
  const save = useStoreMutation({
    // `category_id` is taken out first: creation passes it on as `categoryId`, and an edit leaves
    // it out of `typed`, in step with the select that is disabled then.
    mutationFn: async (storeId, { category_id, ...typed }: TemplateForm) => {
      if (!template) {
        const fields = fieldInputsOf(typed.fields)
        return createSpecificationTemplate(storeId, { ...typed, id, fields, categoryId: category_id })
      }
      // Falls back to the template the editor was opened with when the read finds no record.
      const readAgain = async () => templateFormOf((await getSpecificationTemplate(storeId, id)) ?? template)
      // Three versions meet here: what was typed, what the form opened with, and a reader for the
      // record as now stored. `fields` may be missing from the result, so the call below maps it
      // only when it is there.
      const { fields, ...changes } = await mergedEdits(typed, templateFormOf(template), readAgain)
      // The stored fields go along so that columns without an input in the form are kept, matched
      // by `storedId`. `isActive` is sent as true on every update.
      return updateSpecificationTemplate(storeId, {
        ...changes,
        id,
        fields: fields && fieldInputsOf(fields, template.fields),
        isActive: true,
      })
    },
    invalidates: [['specification-templates'], ['specification-editor']],
    successToast: template
      ? { title: 'Template Updated', description: 'The template has been updated successfully' }
      : { title: 'Template Created', description: 'The new template has been created successfully' },
    errorToast: { title: 'Error', description: 'Failed to save template. Please try again.' },
    onClose,
  })
  const form = useZodForm({
    schema: templateSchema,
    defaultValues: templateFormOf(template),
    onSubmit: save.mutateAsync,
  })
  // `useFieldArray` puts a generated `id` on each entry, used below as the React key; the record's
  // own id therefore travels as `storedId`.
  const { fields, append, swap, remove } = useFieldArray({ control: form.control, name: 'fields' })
  // An error about the list as a whole can sit under `root` or on this object itself, so both
  // places are read below.
  const listError = form.formState.errors.fields

  const addButton = (label: string) => (
    <Button icon={<Plus />} onClick={() => append(fieldEntryOf())}>
      {label}
    </Button>
  )

  // One add button shows at a time: beside the heading while the list is empty, below the last
  // card afterwards.
  return (
    <FormDialog
      form={form}
      size="lg"
      title={template ? 'Edit Template' : 'Create New Template'}
      description={
        template
          ? 'Modify the template fields and settings'
          : 'Create a new specification template for your products'
      }
      submitLabel={template ? 'Update Template' : 'Create Template'}
      onClose={onClose}
    >
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField form={form} name="name" label="Template Name" required placeholder="Enter template name" />
        <QueryState
          query={categories}
          loading={<FormSkeleton fields={1} />}
          errorTitle="Failed to load categories"
        >
          {(loaded) => (
            <SearchableSelectField
              form={form}
              name="category_id"
              label="Category"
              required
              disabled={template !== undefined}
              placeholder="Select Category"
              searchPlaceholder="Search categories…"
              emptyText="No categories found"
              options={loaded.map(({ id, name }) => ({ value: id, label: name }))}
            />
          )}
        </QueryState>
      </div>
      <TextareaField
        form={form}
        name="description"
        label="Description"
        placeholder="Describe when to use this template"
      />
      <div className="flex items-center justify-between gap-2">
        <h3 className="font-semibold text-ink text-sm">Template Fields</h3>
        {fields.length === 0 && addButton('Add Field')}
      </div>
      {fields.map((field, at) => (
        <FieldCard
          key={field.id}
          form={form}
          at={at}
          isLast={at === fields.length - 1}
          onMove={(to) => swap(at, to)}
          onRemove={() => remove(at)}
        />
      ))}
      {fields.length > 0 ? (
        <div>{addButton('Add Another Field')}</div>
      ) : (
        <>
          <p className="py-4 text-center text-ink-faint text-sm">
            No fields added yet. Click "Add Field" to get started.
          </p>
          <FieldError>{listError?.root?.message ?? listError?.message}</FieldError>
        </>
      )}
    </FormDialog>
  )
}
