/*
 * Opens a dialog with a customer's details and latest purchases when the URL carries an id.
 * LinkedStatement looks the id up in the customer list of the store, and closing sets it back to
 * null. Statement is mounted only for a customer who was found, and so the purchases are queried
 * only then.
 */
import { useQuery } from '@tanstack/react-query'
import { formatStoreDate, formatStoreDateTime } from '@/foundation/locale/dates'
import { useCurrency } from '@/foundation/money/use-currency'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreTimezone } from '@/foundation/store/use-store-timezone'
import { type CustomerWithRfm, customersWithRfmQuery } from '@/services/customers/customer-rfm'
import { QueryState } from '@/shared/lists/query-state'
import { DetailList } from '@/ui/detail-list'
import { EmptyState } from '@/ui/empty-state'
import { SegmentBadge } from '../badges'
import { InfoDialog } from '../panel-parts'
import { recentPurchasesQuery } from './customer-list-service'
import { useLinkedCustomer } from './use-linked-customer'

/** The statement of the customer whom the URL names. */
export function LinkedStatement() {
  const [id, setId] = useLinkedCustomer()
  // Without an id the query stays disabled, so this component alone doesn't load the customers.
  // The spread keeps the query key, and with it the cache shared with other users of the same
  // query.
  const query = useQuery({ ...customersWithRfmQuery(useStoreId()), enabled: id !== null })
  const customer = query.data?.find((row) => row.id === id)
  const close = () => setId(null)
  // Stands before the check on fetching, so an open statement stays in place while the list is
  // refreshed.
  if (customer) return <Statement customer={customer} onClose={close} />
  // Cached rows can be older than the customer, so nobody is reported as not found until a fetch
  // has ended well. While it runs or after it failed, nothing is shown.
  if (!id || !query.isSuccess || query.isFetching) return null
  return (
    <InfoDialog
      size="sm"
      title="Customer not found"
      description="They may have been deleted, or belong to another store."
      onClose={close}
    />
  )
}

function Statement({ customer, onClose }: { customer: CustomerWithRfm; onClose: () => void }) {
  const { formatPrice } = useCurrency()
  const timeZone = useStoreTimezone()
  const query = useQuery(recentPurchasesQuery(useStoreId(), customer.id))
  // Missing and empty contacts are dropped before joining, so a customer with only a phone gets no
  // stray dot, and one with neither gets a dash. The heading compares the listed rows with
  // total_purchases: 100 rows of 240 are headed Latest 100 purchases, 12 of 12 just Purchases.
  return (
    <InfoDialog title={customer.name} description="Statement" onClose={onClose}>
      <DetailList
        items={[
          { label: 'Contact', value: [customer.phone, customer.email].filter(Boolean).join(' · ') || '—' },
          { label: 'Address', value: customer.address || 'No address' },
          {
            label: 'RFM Segment',
            value: customer.rfm_segment ? <SegmentBadge segment={customer.rfm_segment} /> : 'No data',
          },
          { label: 'Orders', value: customer.total_purchases },
          { label: 'Total Spent', value: formatPrice(customer.total_spent) },
          {
            label: 'Last Purchase',
            value: customer.last_purchase ? formatStoreDate(customer.last_purchase, timeZone) : 'Never',
          },
        ]}
      />
      <QueryState
        query={query}
        errorTitle="Failed to load purchases"
        empty={<EmptyState title="No purchases yet" />}
      >
        {(purchases) => (
          <section>
            <h3 className="font-medium text-ink">
              {purchases.length < customer.total_purchases
                ? `Latest ${purchases.length} purchases`
                : 'Purchases'}
            </h3>
            <ul className="divide-y divide-line-soft">
              {purchases.map(({ id, description, created_at, total }) => (
                <li key={id} className="flex items-center justify-between gap-4 py-2">
                  <div>
                    <p>{description}</p>
                    <p className="text-ink-faint text-xs">{formatStoreDateTime(created_at, timeZone)}</p>
                  </div>
                  <span className="whitespace-nowrap tabular-nums">{formatPrice(total)}</span>
                </li>
              ))}
            </ul>
          </section>
        )}
      </QueryState>
      <p className="text-ink-soft text-xs">
        Only purchases are listed. Look under Collections and wholesale Invoices for what they owe, and under
        Returns for what they brought back.
      </p>
    </InfoDialog>
  )
}
