/*
 * The view filter decides which queries run: the active view loads the scored rows and the
 * statistics, the deleted view only the deleted rows. An effect then looks through newly fetched
 * active rows for lapsed customers, shows them as inactive in the cache and sends the same ids to
 * the backend.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { customersWithRfmQuery } from '@/services/customers/customer-rfm'
import { useListState } from '@/shared/lists/use-list-state'
import { customerStatisticsQuery, deactivateCustomers, deletedCustomersQuery } from './customer-list-service'
import { type CustomerFilters, hasLapsed } from './customer-rules'
import { useShowStatus } from './use-show-status'

/** The list's filters and rows. The page holds them, so that they outlast a visit to another tab. */
export function useCustomerList() {
  const storeId = useStoreId()
  const list = useListState<CustomerFilters>({
    filters: { search: '', view: 'active', status: 'all', segment: 'all' },
    pageSize: 10,
  })
  const isDeletedView = list.filters.view === 'deleted'
  const active = useQuery({ ...customersWithRfmQuery(storeId), enabled: !isDeletedView })
  const deleted = useQuery({ ...deletedCustomersQuery(storeId), enabled: isDeletedView })
  const statistics = useQuery({ ...customerStatisticsQuery(storeId), enabled: !isDeletedView })

  // Once for each opening of the active view, and never from cached rows: the customer may have bought since.
  const showStatus = useShowStatus()
  // This write starts without a click, so its failure raises no toast.
  const { mutate: deactivate } = useStoreMutation({ mutationFn: deactivateCustomers, errorToast: false })
  const mayChange = usePermissions().mayDo('change_customers')
  const isChecked = useRef(false)
  // Stays undefined while a fetch runs, even when cached rows can already be shown.
  const fresh = active.isSuccess && !active.isFetching ? active.data : undefined
  useEffect(() => {
    // A visit to the deleted view arms the check again for the next opening.
    if (isDeletedView) isChecked.current = false
    if (isDeletedView || isChecked.current || !fresh || !mayChange) return
    // Set before `showStatus`, which changes the cached rows and so `fresh`, and thereby runs this
    // effect again. Without the flag, each later refetch would repeat the check too.
    isChecked.current = true
    const lapsed = fresh.filter((row) => row.store_id === storeId && hasLapsed(row)).map(({ id }) => id)
    if (lapsed.length === 0) return
    showStatus(lapsed, 'inactive')
    deactivate(lapsed)
  }, [isDeletedView, fresh, mayChange, storeId, showStatus, deactivate])

  return { list, isDeletedView, query: isDeletedView ? deleted : active, statistics }
}

export type CustomerList = ReturnType<typeof useCustomerList>
