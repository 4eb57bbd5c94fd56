/*
 * Lists the customers of one tier in a read-only dialog. It picks them out of the store's full
 * customer list, which shares its cache entry with the assign dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { formatCount } from '@/foundation/text/plural'
import { QueryState } from '@/shared/lists/query-state'
import { EmptyState } from '@/ui/empty-state'
import { InfoDialog } from '../panel-parts'
import { TierName } from './tier-name'
import { type CustomerTier, tierCustomersQuery } from './tiers-service'

export function TierMembersDialog({ tier, onClose }: { tier: CustomerTier; onClose: () => void }) {
  const query = useQuery({
    ...tierCustomersQuery(useStoreId()),
    // Filtering in `select` leaves the cached list whole. Case is ignored because `assignTier`
    // sends names in lower case: a customer with "gold" belongs to the tier "Gold". A customer
    // without a tier never matches.
    select: (customers) => customers.filter((one) => one.tier?.toLowerCase() === tier.name.toLowerCase()),
  })
  return (
    <InfoDialog title={<TierName tier={tier} />} description={tier.description} onClose={onClose}>
      {query.data && (
        <p className="text-ink-soft">{formatCount(query.data.length, 'customer')} in this tier.</p>
      )}
      <QueryState query={query} empty={<EmptyState title="No customers in this tier yet." />}>
        {(members) => (
          <ul className="divide-y divide-line-soft">
            {members.map(({ id, name, email }) => (
              <li key={id} className="flex flex-wrap justify-between gap-x-4 py-2">
                {name} <span className="text-ink-soft">{email}</span>
              </li>
            ))}
          </ul>
        )}
      </QueryState>
    </InfoDialog>
  )
}
