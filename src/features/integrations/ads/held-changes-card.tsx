/*
 * Lists changes that wait for the merchant's decision and sends back an approval or a refusal for
 * each. Both answers use one mutation with the same op, differing only in the approve flag. After
 * a success the platform's ads data is invalidated, which brings in a fresh list, and the card
 * disappears once that list is empty.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { useStoreMutation } from '@/foundation/store/use-store-mutation'
import { capitalize } from '@/foundation/text/words'
import { QueryState } from '@/shared/lists/query-state'
import { Button } from '@/ui/button'
import { Card } from '@/ui/card'
import type { AdPlatform } from './ad-platform'
import { adsKey, heldChangesQuery } from './ads-service'

/** Budget and bid changes above the merchant's limits. */
export function HeldChangesCard({ platform }: { platform: AdPlatform }) {
  const query = useQuery(heldChangesQuery(platform, useStoreId()))
  // The key for invalidation is built without naming an operation, unlike in the rules tab,
  // because an approved change can affect more than this list.
  const decide = useStoreMutation({
    mutationFn: (storeId, change: { id: string; approve: boolean }) =>
      platform.call({ storeId, op: 'decide_held_change', ...change }),
    invalidates: [adsKey(platform)],
    successToast: (_, { approve }) => (approve ? 'Change made' : 'Change turned down'),
    errorToast: 'Not changed',
  })
  // Only a loaded, empty list hides the card. While loading, or after a first failure, the length
  // is undefined and not 0, so the card stays and QueryState can show what is happening.
  if (query.data?.changes.length === 0) return null
  // Both buttons in every row are disabled while one decision is pending, so a change cannot be
  // approved and turned down at the same time.
  return (
    <Card
      title="Waiting for your approval"
      description="These changes are above your limits, or large for a new account."
    >
      <QueryState query={query}>
        {({ changes }) => (
          <ul className="divide-y divide-line text-sm">
            {changes.map(({ id, summary }) => (
              <li key={id} className="flex flex-wrap items-center gap-2 py-2">
                <span className="min-w-48 flex-1">{capitalize(summary)}</span>
                <span className="flex gap-2">
                  <Button
                    data-deliberate
                    size="sm"
                    disabled={decide.isPending}
                    onClick={() => decide.mutate({ id, approve: true })}
                  >
                    Approve
                  </Button>
                  <Button
                    size="sm"
                    variant="ghost"
                    disabled={decide.isPending}
                    onClick={() => decide.mutate({ id, approve: false })}
                  >
                    Turn down
                  </Button>
                </span>
              </li>
            ))}
          </ul>
        )}
      </QueryState>
    </Card>
  )
}
