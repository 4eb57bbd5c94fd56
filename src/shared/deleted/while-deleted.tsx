import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { listDeletedRows, type SoftDeletableTable } from '@/services/soft-deletion'

/** For an empty list, which has nothing to filter: its way to the deleted records, while there are any. */
export function WhileDeleted({ table, children }: { table: SoftDeletableTable; children: ReactNode }) {
  const storeId = useStoreId()
  const { data, isPending } = useQuery({
    queryKey: [storeId, 'deleted-rows', table],
    queryFn: () => listDeletedRows(table, storeId, 'id'),
    staleTime: 0,
  })
  return isPending || data?.length === 0 ? null : children
}
