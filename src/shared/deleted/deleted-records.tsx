/*
 * Shows the restorable records of one table in a card, five to a page, each with a button that
 * brings it back. The rows are cached under a key built from the caller's first list, and
 * restoring one invalidates the lists it rejoins. Nothing is rendered while the first load runs or
 * when no record is left.
 */
import { type QueryKey, queryOptions, useQuery } from '@tanstack/react-query'
import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { unwrap } from '@/foundation/backend/unwrap'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { restoreRow, type SoftDeletableTable } from '@/services/soft-deletion'
import { RestoreButton } from '@/shared/deleted/recently-deleted'
import { ExtrasFailure } from '@/shared/lists/extras-failure'
import { QueryState } from '@/shared/lists/query-state'
import { useListState } from '@/shared/lists/use-list-state'
import { Card } from '@/ui/card'
import { PaginationFooter } from '@/ui/pagination-footer'

async function getDeletedRecords(storeId: string, table: SoftDeletableTable) {
  // Awaited first, so that the store context is set before the function is called.
  await setStoreContext(storeId)
  const rows = unwrap(
    await backendClient.rpc('list_restorable_rows', { p_store_id: storeId, p_table: table }),
  )
  // The audit id becomes the record's id, replacing one the row may carry itself. A row without it
  // is dropped, because restoring needs it and the list uses it as its key.
  return rows.flatMap(({ audit_id: id, ...row }) => (id ? [{ ...row, id }] : []))
}

/**
 * Turns a refusal into an error, so that the mutation fails instead of reporting the record as
 * restored.
 */
async function restoreRecord(storeId: string, { table, id }: { table: SoftDeletableTable; id: string }) {
  const { ok, reason } = await restoreRow(table, id, storeId)
  if (!ok) throw new Error(reason)
}

interface DeletedRecordsProps {
  table: SoftDeletableTable
  /** What they are, in the plural. */
  label: string
  /** The query keys of the lists that a restored record joins. Deleting one has to invalidate the first. */
  invalidates: readonly [QueryKey, ...QueryKey[]]
}

/** For below a list: the records that the user can still restore; nothing while there are none. */
export function DeletedRecords({ table, label, invalidates }: DeletedRecordsProps) {
  const storeId = useStoreId()
  const list = useListState({ filters: {}, pageSize: 5 })
  // TanStack Query matches keys by their beginning. With ['products'] as the first list the key is
  // [storeId, 'products', 'deleted', table], so invalidating that list within the store refreshes
  // this one too.
  const query = useQuery(
    queryOptions({
      queryKey: [storeId, ...invalidates[0], 'deleted', table],
      queryFn: () => getDeletedRecords(storeId, table),
    }),
  )
  const restore = useStoreMutation({
    mutationFn: restoreRecord,
    invalidates,
    successToast: 'Restored',
    errorToast: 'Could not restore it',
  })
  // Only for a load that left nothing to show. If a later refetch fails, the records already
  // loaded stay in the card.
  if (query.isError && !query.data) {
    return (
      <ExtrasFailure onRetry={query.refetch} retrying={query.isFetching}>
        {`Failed to load deleted ${label}`}
      </ExtrasFailure>
    )
  }
  if (!query.data?.length) return null
  // Inside the list, label is the record's own name and hides the prop, which the footer uses
  // again.
  return (
    <Card title={`Deleted ${label}`}>
      <QueryState query={query} errorTitle={`Failed to load deleted ${label}`}>
        {(records) => (
          <>
            <ul className="flex flex-col gap-2 text-sm">
              {list.pageOf(records).map(({ id, label, deleted_at }) => (
                <li key={id} className="flex flex-wrap items-center justify-between gap-2">
                  {label || 'Untitled'}
                  <RestoreButton
                    deletedAt={deleted_at}
                    busy={restore.pendingInput?.id === id}
                    onRestore={() => restore.mutate({ table, id })}
                  />
                </li>
              ))}
            </ul>
            <PaginationFooter label={`deleted ${label}`} {...list.pagination(records.length)} />
          </>
        )}
      </QueryState>
    </Card>
  )
}
