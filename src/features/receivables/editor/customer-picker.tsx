/*
 * Lets the user choose the collection's customer, or add one by typing a name or through the full
 * customer form. Both ways of adding run through the same mutation, which then selects the new
 * customer in the collection form. The list holds the store's customers, plus the collection's own
 * one if it isn't among them.
 */
import { Plus } from 'lucide-react'
import { useMemo, useState } from 'react'
import { usePermissions } from '@/foundation/auth/use-permissions'
import type { NewRow } from '@/foundation/backend/records'
import { useRetryKey } from '@/foundation/runtime/use-retry-key'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { useStoreQuery } from '@/foundation/store/use-store-query'
import { createCustomer, getAllCustomersForStore } from '@/services/customers/customers-service'
import { matchesPhone } from '@/services/customers/matches-phone'
import type { Collection } from '@/services/receivables/receivables-service'
import { CustomerFormModal } from '@/shared/customers/customer-form-modal'
import { SearchableSelectField } from '@/shared/forms/fields'
import { Button } from '@/ui/button'
import { FailedState } from '@/ui/failed-state'
import type { SelectOption } from '@/ui/searchable-select'
import type { CollectionForm } from './collection-form'

export function CustomerPicker({ form, collection }: { form: CollectionForm; collection?: Collection }) {
  const customers = useStoreQuery(['customers', 'all'], getAllCustomersForStore)
  const mayAdd = usePermissions().mayDo('add_customers')
  const [isAdding, setIsAdding] = useState(false)
  // Supplies the id for a customer created from the typed name alone; the full form brings its
  // own.
  const retry = useRetryKey()
  const create = useStoreMutation({
    mutationFn: (store_id, row: Omit<NewRow<'customers'>, 'store_id'>) =>
      createCustomer({ ...row, store_id }),
    invalidates: [['customers']],
    errorToast: 'Failed to create customer. Please try again.',
    onSuccess: ({ id }) => {
      // The key is renewed only after a success, so the next customer gets a different id while a
      // failed attempt can be repeated with the same one.
      retry.renew()
      form.setValue('customer_id', id, { shouldDirty: true })
      // Setting the value doesn't run the checks, so an earlier "Customer is required" would
      // otherwise stay beside a chosen customer.
      form.clearErrors('customer_id')
    },
  })

  const options = useMemo(() => {
    // The phone must stay the first keyword, because `isAlsoFound` below reads it by position.
    // That is why a missing phone is kept as an empty text instead of being dropped.
    const customerOptions = (customers.data ?? []).map(
      ({ id, name, phone, email }): SelectOption => ({
        value: id,
        label: name,
        description: phone || email || undefined,
        keywords: [phone ?? '', email ?? ''],
      }),
    )
    // The customer may have been deleted since.
    const own = collection?.customer_id
    // This also covers the time before the list has loaded: the field can already show the name
    // stored with the collection instead of an unknown id.
    if (!own || customerOptions.some(({ value }) => value === own)) return customerOptions
    return [{ value: own, label: collection.customer_name ?? 'N/A' }, ...customerOptions]
  }, [customers.data, collection])

  // True only if the first load failed. When a later refresh fails, the customers already loaded
  // stay usable.
  if (customers.isLoadingError) {
    return <FailedState title="Failed to load customers" onRetry={() => void customers.refetch()} />
  }
  // Without the right to add customers, the button and creating from the search text are both
  // missing, and the empty text says why. The full form gets the promise of `mutateAsync`, so it
  // can wait for the outcome; the quick way doesn't wait.
  return (
    <div className="flex items-start gap-2">
      <SearchableSelectField
        form={form}
        name="customer_id"
        required
        label="Customer"
        className="min-w-0 flex-1"
        options={options}
        isAlsoFound={({ keywords }, search) => matchesPhone(keywords?.[0], search)}
        loading={customers.isLoading || create.isPending}
        onMissing={customers.refetch}
        placeholder="Select or search a customer…"
        searchPlaceholder="Search by name, phone, or email…"
        emptyText={mayAdd ? 'No matching customer' : 'No matching customer. Your role can’t add one.'}
        onCreate={mayAdd ? (name) => create.mutate({ id: retry.keyFor(name), name }) : undefined}
      />
      {mayAdd && (
        <Button
          className="mt-6.5"
          aria-label="Add customer"
          icon={<Plus />}
          busy={create.isPending}
          onClick={() => setIsAdding(true)}
        >
          Add
        </Button>
      )}
      {isAdding && (
        <CustomerFormModal
          onClose={() => setIsAdding(false)}
          onSubmit={({ id, name, email, phone, address }) =>
            create.mutateAsync({ id, name: name.trim(), email, phone, address: address || null })
          }
        />
      )}
    </div>
  )
}
