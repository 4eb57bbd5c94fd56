/*
 * Loads the store's customers and shapes them into options for a searchable select, leaving out
 * those already taken.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { buyerCandidatesQuery } from '@/services/wholesale/buyers-service'

/** The props of a select over the store's customers, without those that the rows already name. */
export function useCustomerOptions(taken: { customer_id: string }[], enabled = true) {
  // With enabled false nothing is fetched, and without cached data the options are an empty list.
  const { data, error, isLoading, refetch } = useQuery({ ...buyerCandidatesQuery(useStoreId()), enabled })
  // A set keeps the filter below to one quick lookup per customer, however many rows are taken.
  const ids = new Set(taken.map((row) => row.customer_id))
  // The label falls back from name to email to the first eight characters of the id. The email
  // becomes a description when a name is there too, so it isn't shown twice, and it stays a
  // keyword in both cases.
  return {
    loading: isLoading,
    onMissing: refetch,
    emptyText: error ? 'Failed to load customers' : 'Nobody found. Add new customers under Customers.',
    options: (data ?? [])
      .filter(({ id }) => !ids.has(id))
      .map(({ id, name, email }) => ({
        value: id,
        label: name || email || id.slice(0, 8),
        description: (name && email) || undefined,
        keywords: email ? [email] : [],
      })),
  }
}
