/*
 * Gives its callers a function that sets one status on the rows with the given ids, in both the
 * active and the deleted list of the current store. It touches only the cache.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useCallback } from 'react'
import { useStoreId } from '@/foundation/store/use-store'
import { customersWithRfmQuery } from '@/services/customers/customer-rfm'
import type { Customer } from '@/services/customers/customers-service'
import { deletedCustomersQuery } from './customer-list-service'

/** Patches a new status into the cached lists; refetching them would score every customer again. */
export function useShowStatus() {
  const storeId = useStoreId()
  const queryClient = useQueryClient()
  // Kept stable because the lapse check in `useCustomerList` has it among its effect's
  // dependencies.
  return useCallback(
    (ids: string[], status: Customer['status']) => {
      const changedIds = new Set(ids)
      for (const { queryKey } of [customersWithRfmQuery(storeId), deletedCustomersQuery(storeId)]) {
        // A list that isn't cached stays so, as undefined rows give undefined back.
        queryClient.setQueryData(queryKey, (rows) =>
          rows?.map((row) => (changedIds.has(row.id) ? { ...row, status } : row)),
        )
      }
    },
    [storeId, queryClient],
  )
}
