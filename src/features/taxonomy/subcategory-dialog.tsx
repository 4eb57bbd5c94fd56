/*
 * Connects the shared subcategory form to the backend, once for adding and once for editing. Both
 * dialogs work out from the loaded taxonomy whether the chosen place is active, since that decides
 * whether the subcategory may be active itself. Both close only after a successful save and then
 * invalidate the subcategory queries. Known refusals are turned into specific messages by their
 * error code.
 */
import { normalizeBackendError } from '@/foundation/backend/backend-errors'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { createSubcategory, type FiledSubcategory } from '@/services/taxonomy/subcategory-service'
import { getSubcategoryDescendantIds } from '@/services/taxonomy/subcategory-tree'
import { editedFields } from '@/shared/forms/edited-fields'
import { SubcategoryFormModal, type SubcategoryValues } from '@/shared/taxonomy/subcategory-form-modal'
import { editSubcategory, type Taxonomy } from './taxonomy-service'

/**
 * The taxonomy serves twice: it fills the form's choices and answers whether a category or parent
 * is active.
 */
interface SubcategoryDialogProps {
  taxonomy: Taxonomy
  onClose: () => void
}

/** An active subcategory needs an active category and parent. */
const isPlaceActive = (
  { categories, subcategories }: Taxonomy,
  { category_id, parent_id }: SubcategoryValues,
) =>
  categories.find(({ id }) => id === category_id)?.active !== false &&
  subcategories.find(({ id }) => id === parent_id)?.active !== false

/** What trying again would not help against; anything else gets the general text. */
const REFUSALS: Record<string, string> = {
  PGRST116: 'This subcategory has been deleted meanwhile.',
  '23503': 'The parent subcategory has been deleted meanwhile. Choose another.',
  '23505': 'The category already has a subcategory with this name, or with the name of one nested under it.',
}

/**
 * Takes the general text first and returns the handler for the error. Code 23505 gives the message
 * about the name; an error with no code or an unlisted one falls through to the general text.
 */
const saveError = (general: string) => (error: Error) => ({
  title: 'Error',
  description: REFUSALS[normalizeBackendError(error).code ?? ''] ?? general,
})

export function AddSubcategoryDialog({
  taxonomy,
  categoryId,
  onClose,
}: SubcategoryDialogProps & { categoryId: string }) {
  // The new row's active flag comes from its place, not from the form. Under an active category
  // but an inactive parent it is created inactive; without a parent only the category counts.
  const create = useStoreMutation({
    mutationFn: async (storeId, values: SubcategoryValues) => {
      const { id, name } = await createSubcategory(
        { ...values, active: isPlaceActive(taxonomy, values) },
        storeId,
      )
      // A name that is taken returns the existing row.
      return { name, existed: taxonomy.subcategories.some((row) => row.id === id) }
    },
    invalidates: [['subcategories']],
    // An existing row is not an error, but the merchant has to learn that the values just typed
    // were not stored.
    successToast: ({ name, existed }) =>
      existed
        ? {
            title: 'Already there',
            description: `"${name}" stands in this category already. Nothing was changed.`,
          }
        : { title: 'Success', description: `Subcategory "${name}" has been created.` },
    errorToast: saveError('Failed to create subcategory. Please try again.'),
  })
  // The form gets the promise of the save, so it can wait for the outcome.
  return (
    <SubcategoryFormModal
      {...taxonomy}
      selectedCategory={categoryId}
      onSubmit={(values) => create.mutateAsync(values, { onSuccess: onClose })}
      onClose={onClose}
    />
  )
}

export function EditSubcategoryDialog({
  taxonomy,
  subcategory,
  onClose,
}: SubcategoryDialogProps & { subcategory: FiledSubcategory }) {
  // Only the edited fields are sent, together with whether the new place is active. The form's
  // values are compared with the subcategory as it was when the dialog opened.
  const update = useStoreMutation({
    mutationFn: (storeId, values: SubcategoryValues) =>
      editSubcategory(
        storeId,
        subcategory.id,
        editedFields(values, subcategory, ['category_id', 'parent_id']),
        isPlaceActive(taxonomy, values),
      ),
    invalidates: [['subcategories']],
    // Moving an active subcategory below an inactive parent can switch it off as a side effect, so
    // the toast says so instead of reporting a plain success.
    successToast: ({ name, wasDeactivated }) =>
      wasDeactivated
        ? {
            title: 'Moved under an inactive parent',
            description: `${name} was set inactive to match its parent. Re-activate the parent to bring it back.`,
          }
        : { title: 'Success', description: `Subcategory "${name}" has been updated.` },
    errorToast: saveError('Failed to update subcategory. Please try again.'),
  })
  // Descendants are ruled out as parents, because moving an entry below its own child would close
  // a loop in the tree.
  return (
    <SubcategoryFormModal
      {...taxonomy}
      initialData={subcategory}
      excludeParentIds={getSubcategoryDescendantIds(subcategory.id, taxonomy.subcategories)}
      onSubmit={(values) => update.mutateAsync(values, { onSuccess: onClose })}
      onClose={onClose}
    />
  )
}
