/*
 * Supplies the row actions of a category list: switching a category on or off and giving it an
 * image. Switching on goes straight to the toggle, while switching off first counts the active
 * subcategories and, if there are some, opens a prompt whose confirmation runs the cascade. The
 * three mutations behind a switch share one pending id, which keeps a second switch from starting.
 * The prompt and the file chooser reach the screen through `dialogs`.
 */
import { useState } from 'react'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { uploadErrorToast } from '@/services/media/upload-error-toast'
import {
  type Category,
  getCategoryActiveSubcategoryCount,
  setCategoryActive,
  setCategoryActiveCascade,
} from '@/services/taxonomy/category-service'
import { useFileChooser } from '@/ui/use-file-chooser'
import { subcategoryNoun } from './subcategory-rows'
import { type CascadePrompt, Emphasis, TaxonomyNoticeDialog } from './taxonomy-notice-dialog'
import { uploadCategoryImage } from './taxonomy-service'

/** The row actions of the category list. Render `dialogs` once. */
export function useCategoryActions() {
  // Keeps the id, name and count as they were when the count came in; null means that no question
  // is open.
  const [prompt, setPrompt] = useState<CascadePrompt | null>(null)
  const closePrompt = () => setPrompt(null)

  const toggle = useStoreMutation({
    // The opposite of what the switch showed, also if a colleague has pressed it meanwhile.
    mutationFn: (storeId, { id, active }: Category) => setCategoryActive(id, storeId, !active),
    // Those that went off with it come back with it.
    invalidates: [['categories'], ['subcategories']],
    // Name and state come from the mutation's result, not from the row that was pressed, so the
    // text tells the new state.
    successToast: ({ name, active }) => ({
      title: 'Category Updated',
      description: `${name} is now ${active ? 'active' : 'inactive'}`,
    }),
    errorToast: { title: 'Error', description: 'Failed to update category status. Please try again.' },
  })

  // This is a read, so it invalidates nothing. What follows the count is decided per call in
  // `switchCategory`.
  const askToDeactivate = useStoreMutation({
    mutationFn: (storeId, { id }: Category) => getCategoryActiveSubcategoryCount(id, storeId),
    errorToast: { title: 'Error', description: 'Could not check subcategories. Please try again.' },
  })

  const deactivateAll = useStoreMutation({
    mutationFn: (storeId, { id }: CascadePrompt) => setCategoryActiveCascade(id, storeId, false),
    invalidates: [['categories'], ['subcategories']],
    // The count is the one the prompt showed, taken before the cascade ran.
    successToast: (_, { name, count }) => ({
      title: 'Category Deactivated',
      description: `${name} and ${count} ${subcategoryNoun(count)} were deactivated.`,
    }),
    errorToast: { title: 'Error', description: 'Failed to deactivate category. Please try again.' },
  })

  const uploadImage = useStoreMutation({
    mutationFn: uploadCategoryImage,
    invalidates: [['categories']],
    successToast: { title: 'Image uploaded', description: 'Category image uploaded successfully' },
    errorToast: uploadErrorToast,
  })
  const { choose, chooser } = useFileChooser('image/*', (file, id: string) =>
    uploadImage.mutate({ id, file }),
  )

  // The count request is part of the chain, so the row is marked as switching from the first press
  // and not only once the change itself is sent.
  const switchingId = (toggle.pendingInput ?? askToDeactivate.pendingInput ?? deactivateAll.pendingInput)?.id
  const switchCategory = (category: Category) => {
    if (switchingId) return
    if (!category.active) return toggle.mutate(category)
    askToDeactivate.mutate(category, {
      // A count of 2 opens the prompt, and 0 switches this category alone without a question.
      onSuccess: (count) =>
        count > 0 ? setPrompt({ id: category.id, name: category.name, count }) : toggle.mutate(category),
    })
  }

  const dialogs = (
    <>
      {chooser}
      {prompt && (
        <TaxonomyNoticeDialog
          title="Deactivate category?"
          cancelLabel="Cancel"
          confirmLabel="Deactivate all"
          onConfirm={() => deactivateAll.mutate(prompt)}
          onClose={closePrompt}
        >
          Deactivating <Emphasis>{prompt.name}</Emphasis> will also deactivate its{' '}
          <Emphasis>{prompt.count}</Emphasis>
          {` active ${subcategoryNoun(prompt.count)}. They won't be visible on your storefront until re-activated.`}
        </TaxonomyNoticeDialog>
      )}
    </>
  )
  return {
    switchCategory,
    switchingId,
    chooseImage: choose,
    uploadingId: uploadImage.pendingInput?.id,
    dialogs,
  }
}
