/*
 * Shows the form that adds a customer, or edits the one it is given. A submit first validates the
 * custom fields of a new customer, then asks for confirmation if a known email address changes,
 * and only then runs the mutation. A new record must exist before its custom fields can be
 * written, so these can be refused although the customer was added.
 */
import { missingRecordReason } from '@/foundation/backend/backend-errors'
import { serverNow } from '@/foundation/runtime/server-clock'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import type { CustomerWithRfm } from '@/services/customers/customer-rfm'
import {
  createCustomer,
  getCustomer,
  hasOrderedOnline,
  updateCustomer,
} from '@/services/customers/customers-service'
import { buysFromOwnStore } from '@/services/wholesale/buyers-service'
import { useCustomFieldsForm } from '@/shared/custom-fields/use-custom-fields-form'
import { CustomerFormModal, type CustomerFormValues } from '@/shared/customers/customer-form-modal'
import { mergedEdits } from '@/shared/forms/merged-edits'
import { useConfirmDialog } from '@/ui/use-confirm-dialog'

export function CustomerDialog({ customer, onClose }: { customer?: CustomerWithRfm; onClose: () => void }) {
  const storeId = useStoreId()
  const customFields = useCustomFieldsForm('customers', storeId)
  const { confirm, dialog } = useConfirmDialog()
  /** A wholesale buyer's own store, and the customer of an online order, are found by the address. */
  async function isAddressMeant({ email }: CustomerFormValues) {
    // New customers and those without an address so far need no question, nor does a change of
    // upper or lower case alone.
    if (!customer?.email || email.toLowerCase() === customer.email.toLowerCase()) return true
    const confirmLabel = 'Change address'
    // Asked before the check for online orders, so a buyer to whom both apply gets one question,
    // the one about its store.
    if (await buysFromOwnStore(storeId, customer.id)) {
      return confirm({
        title: 'Change a wholesale buyer’s email address?',
        message: `${customer.name} orders from its own store, which is known to you by ${customer.email}. With another address that store no longer sees its orders and invoices, and can’t order from you.`,
        confirmLabel,
      })
    }
    if (!(await hasOrderedOnline(storeId, { id: customer.id, email: customer.email }))) return true
    return confirm({
      title: 'Change an online customer’s email address?',
      message: `${customer.name} has ordered online as ${customer.email}. If they order with that address again, they count as a new customer, without this one’s tier and history.`,
      confirmLabel,
    })
  }
  const save = useStoreMutation({
    /** Resolves to the reasons why custom fields were refused. */
    mutationFn: async (storeId, { id, ...values }: CustomerFormValues & { id: string }) => {
      if (customer) {
        // A first try may have been saved without an answer, and edited by a colleague since.
        const edits = await mergedEdits(values, customer, () => getCustomer(id, storeId))
        await updateCustomer(id, edits, storeId)
        return []
      }
      // The join date comes from the server clock, so a device with a wrong clock doesn't shift
      // it.
      const newCustomer = await createCustomer({
        ...values,
        id,
        store_id: storeId,
        join_date: new Date(serverNow()).toISOString(),
      })
      // Needs the id of the created record, so it follows the insert. Refusals are returned as
      // data, because the customer exists by now and the save as a whole has not failed.
      return Object.values(await customFields.flush(newCustomer.id))
    },
    invalidates: [['customers']],
    // An empty list gives false instead of a toast. That is the result of an edit, and of an
    // addition without refusals.
    successToast: (refused) =>
      refused.length > 0 && {
        variant: 'warning',
        title: 'The customer was added, but some details were not saved',
        description: refused.join(' '),
      },
    errorToast: false,
  })

  return (
    <>
      <CustomerFormModal
        customer={customer}
        customFieldProps={customFields.panelProps(customer?.id)}
        onClose={onClose}
        onSubmit={async (values) => {
          // Only an addition is checked, because only an addition flushes these fields in the
          // mutation.
          if (!customer && Object.keys(await customFields.validate()).length > 0) return false
          if (!(await isAddressMeant(values))) return false
          // The form receives an error with a readable message: the reason for a missing record if
          // there is one, otherwise the general text. The first error stays attached as the cause.
          return save.mutateAsync(values).catch((cause: unknown) => {
            const failure = `Failed to ${customer ? 'update' : 'add'} customer. Please try again.`
            throw new Error(missingRecordReason(cause) ?? failure, { cause })
          })
        }}
      />
      {dialog}
    </>
  )
}
