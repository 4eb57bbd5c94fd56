/*
 * Lists a store's deleted collections in a card, each with a button to restore it. The query
 * supplies the rows, and a click sends the row's id to the restore mutation, which names the
 * collection keys as what to refresh.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { RestoreButton } from '@/shared/deleted/recently-deleted'
import { Card } from '@/ui/card'
import { COLLECTION_KEYS, deletedCollectionsQuery, restoreProductCollection } from './collections-service'

/** The collections that can still be restored; nothing while there are none. */
export function DeletedCollections() {
  const { data: deleted } = useQuery(deletedCollectionsQuery(useStoreId()))
  // Its input is the bare id, so comparing `pendingInput` with a row's id marks just that row's
  // button as busy.
  const restore = useStoreMutation({
    mutationFn: restoreProductCollection,
    invalidates: COLLECTION_KEYS,
    successToast: 'Collection restored',
    errorToast: 'Restore failed',
  })
  // Also covers the time before the data arrives and a failed first load, when `deleted` is
  // undefined.
  if (!deleted?.length) return null
  return (
    <Card title="Recently deleted">
      <ul className="flex flex-col gap-2 text-sm">
        {deleted.map(({ id, name, deleted_at }) => (
          <li key={id} className="flex flex-wrap items-center justify-between gap-2">
            {name}
            <RestoreButton
              deletedAt={deleted_at}
              busy={restore.pendingInput === id}
              onRestore={() => restore.mutate(id)}
            />
          </li>
        ))}
      </ul>
    </Card>
  )
}
