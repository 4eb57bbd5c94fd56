/*
 * Shows the dialog that adds or edits a subcategory, with its category, parent, name, description
 * and image. Everything entered, including the image address that the upload hook reports, is kept
 * in one form and reaches `onSubmit` only after the schema has converted it. The parent choices
 * and the location line are worked out on each render from the current values, so they follow
 * unsaved changes.
 */
import * as z from 'zod'
import { type Subcategory, withAncestors } from '@/services/taxonomy/subcategory-tree'
import { SearchableSelectField, TextareaField, TextField } from '@/shared/forms/fields'
import { FormDialog } from '@/shared/forms/form-dialog'
import { optionalText, requiredText } from '@/shared/forms/schemas'
import { useZodForm } from '@/shared/forms/use-zod-form'
import { SubcategoryImageField } from '@/shared/taxonomy/subcategory-image-field'
import { useSubcategoryImage } from '@/shared/taxonomy/use-subcategory-image'

/**
 * Both limits serve the schema, the inputs' `maxLength` and the counters, so these stay in step.
 * The error messages spell the numbers out and need changing by hand.
 */
const MAX_NAME = 100
const MAX_DESCRIPTION = 500
/**
 * Stands for "no parent" while the form is open, because the field holds a string. The schema
 * turns it into null on submit, so no real subcategory may have this id.
 */
const TOP_LEVEL = 'none'

const schema = z.object({
  name: requiredText('Subcategory name is required').max(
    MAX_NAME,
    'Subcategory name must be less than 100 characters',
  ),
  category_id: requiredText('Category is required'),
  parent_id: z.string().transform((id) => (id === TOP_LEVEL ? null : id)),
  description: optionalText(z.string().max(MAX_DESCRIPTION, 'Description must be less than 500 characters')),
  image: z.string().nullable(),
})

/**
 * The values after conversion: `parent_id` can be null here, though in the form it is a string.
 */
export type SubcategoryValues = z.output<typeof schema>

export interface SubcategoryFormModalProps {
  onClose: () => void
  /** Saves the values and closes the dialog; if it rejects, the form keeps them. */
  onSubmit: (values: SubcategoryValues) => Promise<unknown>
  categories: readonly { id: string; name: string }[]
  /** The possible parents. */
  subcategories?: readonly Subcategory[]
  /**
   * Further ids that may not become the parent. The form itself leaves out only the edited
   * subcategory, so its descendants have to be listed here to keep them from being offered, which
   * would allow a loop.
   */
  excludeParentIds?: ReadonlySet<string>
  /** The subcategory to edit; without it one is added. */
  initialData?: Subcategory
  /** Locks the category. */
  selectedCategory?: string
}

/**
 * `length` counts UTF-16 units, as the browser's `maxLength` does, so an emoji usually counts as
 * two or more.
 */
const characterCount = (text: string, max: number) => (
  <span className="tabular-nums">{`${text.length}/${max} characters`}</span>
)

/** Adds or edits a subcategory. Render it only while it is open. */
export function SubcategoryFormModal({
  onClose,
  onSubmit,
  categories,
  subcategories = [],
  excludeParentIds,
  initialData,
  selectedCategory = '',
}: SubcategoryFormModalProps) {
  // When editing, the subcategory's own category wins over `selectedCategory`, which still locks
  // the field.
  const form = useZodForm({
    schema,
    defaultValues: {
      category_id: initialData?.category_id ?? selectedCategory,
      parent_id: initialData?.parent_id ?? TOP_LEVEL,
      name: initialData?.name ?? '',
      description: initialData?.description ?? '',
      image: initialData?.image ?? null,
    },
    onSubmit,
  })
  const editedId = initialData?.id
  // Puts the image address into the form, so it is saved with the other values. `editedId` is
  // undefined while adding.
  const imageActions = useSubcategoryImage(editedId, (url) => form.setValue('image', url))

  const { category_id, parent_id, name, description, image } = form.watch()
  // A parent must share the chosen category, and a subcategory cannot be its own parent.
  const parents = subcategories.filter(
    (one) => one.category_id === category_id && one.id !== editedId && !excludeParentIds?.has(one.id),
  )
  // The edited entry is taken out because the location line ends with its name anyway, in the form
  // just typed. `filter` also makes a new array, so the in-place `reverse` below leaves the result
  // of `withAncestors` alone.
  const ancestors = withAncestors(parent_id, subcategories).filter(({ id }) => id !== editedId)
  // Runs from the category down to the parent. If the ancestors come as Shirts, Men and the
  // category is Clothing, the name Polo gives "Clothing › Men › Shirts › Polo".
  const path = [...categories.filter(({ id }) => id === category_id), ...ancestors.reverse()]

  // Choosing another category resets the parent to `TOP_LEVEL`, since the old one belongs to the
  // previous category and would no longer be among the options. Submitting is blocked while an
  // image uploads, so that the form is not saved in the middle of it.
  return (
    <FormDialog
      form={form}
      title={initialData ? 'Edit Subcategory' : 'Add Subcategory'}
      submitLabel={initialData ? 'Update' : 'Create'}
      pendingLabel={initialData ? 'Updating...' : 'Creating...'}
      submitDisabled={imageActions.isUploading}
      onClose={onClose}
    >
      <SearchableSelectField
        form={form}
        name="category_id"
        label="Category"
        required
        options={categories.map((one) => ({ value: one.id, label: one.name }))}
        onValueChange={() => form.setValue('parent_id', TOP_LEVEL)}
        placeholder="No category selected"
        searchPlaceholder="Search categories…"
        emptyText="No categories found"
        disabled={form.isSubmitting || selectedCategory !== ''}
      />
      <SearchableSelectField
        form={form}
        name="parent_id"
        label="Parent subcategory"
        hint={
          category_id
            ? 'Optional — nest this under another subcategory of the same category to build a multi-level hierarchy.'
            : 'Select a category first to choose a parent subcategory.'
        }
        options={[
          { value: TOP_LEVEL, label: 'None (top-level)' },
          ...parents.map((one) => ({ value: one.id, label: one.name })),
        ]}
        placeholder="None (top-level)"
        searchPlaceholder="Search subcategories…"
        emptyText="No subcategories"
        disabled={form.isSubmitting || !category_id}
      />
      {category_id && (
        <div className="rounded-lg bg-canvas px-3 py-2">
          <p className="text-ink-faint text-xs">Location</p>
          <p className="mt-0.5 break-words text-ink-soft">
            {path.map((one) => `${one.name} › `)}
            <span className="font-medium text-brand-700">
              {name.trim() || (initialData ? 'This subcategory' : 'New subcategory')}
            </span>
          </p>
        </div>
      )}
      <TextField
        form={form}
        name="name"
        label="Subcategory Name"
        required
        hint={characterCount(name, MAX_NAME)}
        placeholder="Enter subcategory name"
        maxLength={MAX_NAME}
        autoComplete="off"
        disabled={form.isSubmitting}
      />
      <TextareaField
        form={form}
        name="description"
        label="Description"
        hint={description && characterCount(description, MAX_DESCRIPTION)}
        placeholder="Enter subcategory description (optional)"
        maxLength={MAX_DESCRIPTION}
        disabled={form.isSubmitting}
      />
      <SubcategoryImageField {...imageActions} image={image} disabled={form.isSubmitting} />
    </FormDialog>
  )
}
