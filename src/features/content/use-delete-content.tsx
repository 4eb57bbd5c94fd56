/*
 * Pairs a confirmed delete with a footer that lists deleted records of the same kind. Deleting and
 * restoring both name the "cms" queries for invalidation, so the lists can catch up either way.
 */
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { DeletedRecords } from '@/shared/deleted/deleted-records'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CONTENT_TABLES, type ContentKind, deleteContent } from './content-service'

/**
 * Plurals for the footer, keyed by content kind.
 */
const LABELS = { post: 'posts', category: 'categories', lookbook: 'lookbooks' }

/** Asks, then deletes. Render `footer`, which offers to restore, below the list. */
export function useDeleteContent(kind: ContentKind) {
  const { confirmDelete, dialog } = useConfirmDialog()
  const deletion = useStoreMutation({
    mutationFn: (storeId, id: string) => deleteContent(storeId, kind, id),
    invalidates: [['cms']],
    errorToast: `Failed to delete ${kind}. Please try again.`,
  })
  const remove = async (id: string, name: string) => {
    if (await confirmDelete(`"${name}"`, { noun: kind })) deletion.mutate(id)
  }
  // Carries the confirmation dialog too, so remove has nothing to ask with unless this is
  // rendered.
  const footer = (
    <>
      <DeletedRecords table={CONTENT_TABLES[kind]} label={LABELS[kind]} invalidates={[['cms']]} />
      {dialog}
    </>
  )
  return { remove, footer }
}
