/*
 * Joins a confirmation dialog to the delete mutation for one kind of content. The caller's remove
 * waits for the answer, and a successful delete invalidates the "cms" queries.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { type ContentKind, deleteContent } from './content-service'

/** Asks, then deletes. Render `dialog` once. */
export function useDeleteContent(kind: ContentKind) {
  const { confirm, dialog } = useConfirmDialog()
  const deletion = useStoreMutation({
    mutationFn: (storeId, id: string) => deleteContent(storeId, kind, id),
    invalidates: [['cms']],
    errorToast: `Failed to delete ${kind}. Please try again.`,
  })
  const remove = async (id: string, name: string) => {
    const confirmed = await confirm({
      title: `Delete "${name}"?`,
      message: `This ${kind} will be permanently removed.`,
      confirmLabel: 'Delete',
      tone: 'danger',
    })
    // Starts the deletion without waiting for it, so remove settles before the record is gone.
    if (confirmed) deletion.mutate(id)
  }
  return { remove, dialog }
}
