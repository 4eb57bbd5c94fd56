/*
 * Bundles the customer list's writes, its add and edit dialog and its delete prompt into one
 * object. Each mutation spreads `reported`, so a failure of any of them lands in the one `failure`
 * string. Sync, delete and restore then refetch the customer queries, while a status switch
 * patches the cached rows through `showStatus`.
 */
import { useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { missingRecordReason } from '@/foundation/backend/backend-errors'
import { useB2BEnabled } from '@/foundation/deployment/use-b2b-enabled'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { CustomerWithRfm } from '@/services/customers/customer-rfm'
import { syncCustomerStatistics } from '@/services/customers/customer-statistics'
import { deleteCustomer, restoreCustomer, updateCustomer } from '@/services/customers/customers-service'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'
import { CustomerDialog } from './customer-dialog'
import { useShowStatus } from './use-show-status'

/** The list's writes. The last one's failure is shown on the page, not in a toast. */
export function useCustomerActions() {
  const { mayDo } = usePermissions()
  const sellsWholesale = useB2BEnabled()
  const [failure, setFailure] = useState<string>()
  // Undefined keeps the dialog closed, an empty object opens it to add, and one with a customer
  // opens it to edit.
  const [editing, setEditing] = useState<{ customer?: CustomerWithRfm }>()
  const { confirmDelete, dialog } = useConfirmDialog()
  const showStatus = useShowStatus()
  const dismissFailure = () => setFailure(undefined)
  const reported = (action: string) => ({
    errorToast: false as const,
    onSuccess: dismissFailure,
    // A reason for a missing record wins; otherwise the action fills the sentence, as in "Failed
    // to delete customer. Please try again."
    onError: (error: Error) =>
      setFailure(missingRecordReason(error) ?? `Failed to ${action}. Please try again.`),
  })

  const sync = useStoreMutation({
    mutationFn: syncCustomerStatistics,
    invalidates: [['customers']],
    ...reported('sync customer statistics'),
  })
  const remove = useStoreMutation({
    mutationFn: (storeId, id: string) => deleteCustomer(id, storeId),
    invalidates: [['customers']],
    ...reported('delete customer'),
  })
  const restore = useStoreMutation({
    mutationFn: (storeId, id: string) => restoreCustomer(id, storeId),
    invalidates: [['customers']],
    ...reported('restore customer'),
  })
  // 'active' turns into 'inactive' and every other status into 'active'. Only the statistics are
  // invalidated, since the lists are patched.
  const switchStatus = useStoreMutation({
    mutationFn: (storeId, { id, status }: CustomerWithRfm) =>
      updateCustomer(id, { status: status === 'active' ? 'inactive' : 'active' }, storeId),
    invalidates: [['customers', 'statistics']],
    ...reported('update customer status'),
    // Must stay below the spread, whose own `onSuccess` it replaces.
    onSuccess: ({ id, status }) => showStatus([id], status),
  })

  return {
    mayAdd: mayDo('add_customers'),
    mayChange: mayDo('change_customers'),
    failure,
    dismissFailure,
    isSyncing: sync.isPending,
    sync: () => {
      // Clears the old message at once, so that it doesn't stand there while the new sync runs.
      dismissFailure()
      sync.mutate()
    },
    add: () => setEditing({}),
    edit: (customer: CustomerWithRfm) => setEditing({ customer }),
    remove: async ({ id, name }: CustomerWithRfm) => {
      const effect = sellsWholesale
        ? 'It will be removed from your customers right away. A wholesale buyer can then place no more orders.'
        : undefined
      // Nothing is deleted until the prompt is confirmed. An empty name reads as "this customer".
      if (await confirmDelete(name || 'this customer', { noun: 'customer', effect })) remove.mutate(id)
    },
    restore: restore.mutate,
    restoringId: restore.pendingInput,
    switchStatus: switchStatus.mutate,
    dialogs: (
      <>
        {editing && <CustomerDialog {...editing} onClose={() => setEditing(undefined)} />}
        {dialog}
      </>
    ),
  }
}

export type CustomerActions = ReturnType<typeof useCustomerActions>
