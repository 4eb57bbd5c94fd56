/*
 * Supplies the row actions of a subcategory list: switching, deleting, and setting or removing the
 * image. Switching is handed to the toggle hook, while deletion and image removal ask through one
 * shared confirm dialog before their mutation runs. Deletion is a chain of two mutations, a
 * product count that feeds the question and then the deletion itself. The dialogs of all these
 * steps come back together in `dialogs`.
 */
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { uploadErrorToast } from '@/services/media/upload-error-toast'
import {
  deleteSubcategory,
  type FiledSubcategory,
  getSubcategoryProductCount,
  updateSubcategory,
} from '@/services/taxonomy/subcategory-service'
import { RESTORE_HINT, useConfirmDialog } from '@/ui/use-confirm-dialog'
import { useFileChooser } from '@/ui/use-file-chooser'
import { deletionMessage } from './subcategory-rows'
import { type Taxonomy, uploadSubcategoryImage } from './taxonomy-service'
import { useSubcategoryToggle } from './use-subcategory-toggle'

/**
 * Shared by the count and the deletion, because a count that fails ends the attempt to delete as
 * well.
 */
const DELETE_ERROR = { title: 'Error', description: 'Failed to delete subcategory. Please try again.' }

/** The row actions of the subcategory list. Render `dialogs` once. */
export function useSubcategoryActions(taxonomy: Taxonomy) {
  const { toggle, togglingId, dialog: toggleDialog } = useSubcategoryToggle(taxonomy)
  const { confirm, dialog: confirmDialog } = useConfirmDialog()

  const remove = useStoreMutation({
    mutationFn: (storeId, { id }: FiledSubcategory) => deleteSubcategory(id, storeId),
    invalidates: [['subcategories']],
    // The name is taken from the row passed in, as the result of the deletion is not used.
    successToast: (_, { name }) => ({
      title: 'Success',
      description: `Subcategory "${name}" has been deleted.`,
    }),
    errorToast: DELETE_ERROR,
  })

  // Counts the products first, so that the question can say what the deletion touches. If the
  // count fails, no question is asked and nothing is deleted.
  const askToRemove = useStoreMutation({
    mutationFn: (storeId, { id }: FiledSubcategory) => getSubcategoryProductCount(id, storeId),
    onSuccess: async (products, subcategory) => {
      // Only direct children are counted: with B under A and C under B, deleting A reports 1.
      const children = taxonomy.subcategories.filter(({ parent_id }) => parent_id === subcategory.id)
      const isConfirmed = await confirm({
        title: `Delete "${subcategory.name}"?`,
        message: deletionMessage(products, children.length),
        confirmLabel: 'Delete',
        tone: 'danger',
        undo: RESTORE_HINT,
      })
      // The whole row is passed on, since the deletion needs its id and the toast its name.
      if (isConfirmed) remove.mutate(subcategory)
    },
    errorToast: DELETE_ERROR,
  })

  const uploadImage = useStoreMutation({
    mutationFn: uploadSubcategoryImage,
    invalidates: [['subcategories']],
    successToast: { title: 'Image uploaded', description: 'Subcategory image uploaded successfully' },
    errorToast: uploadErrorToast,
  })
  const { choose, chooser } = useFileChooser('image/*', (file, id: string) =>
    uploadImage.mutate({ id, file }),
  )

  const removeImage = useStoreMutation({
    // An explicit null clears the image; the other fields are not part of the change.
    mutationFn: (storeId, id: string) => updateSubcategory(id, { image: null }, storeId),
    invalidates: [['subcategories']],
    successToast: { title: 'Image removed', description: 'Subcategory image removed successfully' },
    // Prefers the message drawn from the error, with the fixed text as the fallback.
    errorToast: (error) => ({
      title: 'Error',
      description: getErrorMessage(error, 'Unable to remove image'),
    }),
  })

  const askToRemoveImage = async (id: string) => {
    const isConfirmed = await confirm({
      title: 'Remove this image?',
      message: 'The subcategory is shown without a picture.',
      confirmLabel: 'Remove',
      tone: 'danger',
      undo: 'You can upload it again.',
    })
    if (isConfirmed) removeImage.mutate(id)
  }

  // `remove` and `removeImage` are the asking versions, so a caller cannot reach the bare
  // mutations and skip the question.
  return {
    toggle,
    togglingId,
    remove: askToRemove.mutate,
    chooseImage: choose,
    uploadingId: uploadImage.pendingInput?.id,
    removeImage: askToRemoveImage,
    dialogs: (
      <>
        {toggleDialog}
        {confirmDialog}
        {chooser}
      </>
    ),
  }
}
