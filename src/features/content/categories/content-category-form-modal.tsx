/*
 * The dialog that creates a category or edits an existing one. The form checks its fields against
 * the schema and submits them through one mutation, which picks the create or update call by
 * whether a category was passed. On a new category the slug follows the name through useAutoSlug.
 */
import { useState } from 'react'
import * as z from 'zod'
import { newId } from '@/foundation/runtime/new-id'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { editedFields } from '@/shared/forms/edited-fields'
import { ControlField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { saveErrorToast } from '../save-error-toast'
import { useAutoSlug } from '../use-auto-slug'
import { type CmsCategory, createCmsCategory, updateCmsCategory } from './categories-service'
import { CategoryIconPicker } from './category-icon-picker'

const schema = z.object({
  name: requiredText('Name is required'),
  slug: requiredText('Slug is required'),
  description: optionalText(),
  icon: optionalText(),
})

export function ContentCategoryFormModal({
  category,
  onClose,
}: {
  /**
   * Null opens the dialog for a new category.
   */
  category: CmsCategory | null
  onClose: () => void
}) {
  // Made once per mounted dialog. If a save fails and is sent again, it carries the same id, so
  // the upsert in createCmsCategory cannot leave two rows.
  const [id] = useState(newId)
  const save = useStoreMutation({
    // An edit goes through editedFields with the stored category at hand, and the id is added
    // after it. A new category sends every field.
    mutationFn: (storeId, fields: z.output<typeof schema>) =>
      category
        ? updateCmsCategory(storeId, { ...editedFields(fields, category), id: category.id })
        : createCmsCategory(storeId, { ...fields, id }),
    invalidates: [['cms']],
    errorToast: saveErrorToast('category'),
    onClose,
  })
  // The text controls need strings, so a null description or icon starts as ''.
  const form = useZodForm({
    schema,
    defaultValues: {
      name: category?.name ?? '',
      slug: category?.slug ?? '',
      description: category?.description ?? '',
      icon: category?.icon ?? '',
    },
    onSubmit: save.mutateAsync,
  })
  // Off while editing, so renaming a category leaves its slug alone. Setting the value does not by
  // itself remove an earlier "Slug is required" message, so the error is cleared too.
  const slug = useAutoSlug(!category, (value) => {
    form.setValue('slug', value)
    form.clearErrors('slug')
  })
  // Undefined for a new category, which leaves name and slug open. For a system category both are
  // disabled, while description and icon can still be changed.
  const isFixed = category?.is_system
  return (
    <FormDialog
      form={form}
      title={category ? 'Edit Category' : 'Create Category'}
      submitLabel={category ? 'Update' : 'Create'}
      pendingLabel="Saving..."
      size="sm"
      onClose={onClose}
    >
      <TextField
        form={form}
        name="name"
        label="Name"
        placeholder="Category name"
        required
        disabled={isFixed}
        onValueChange={slug.onTitleChange}
      />
      <TextField
        form={form}
        name="slug"
        label="Slug"
        placeholder="url-friendly-slug"
        required
        disabled={isFixed}
        onValueChange={slug.onSlugChange}
      />
      <TextareaField
        form={form}
        name="description"
        label="Description"
        rows={3}
        placeholder="Brief description of this category"
      />
      <ControlField form={form} name="icon" label="Icon">
        {(control) => <CategoryIconPicker {...control} placeholder="Select a category icon" />}
      </ControlField>
    </FormDialog>
  )
}
