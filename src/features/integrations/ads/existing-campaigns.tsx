/*
 * Lists the campaigns already in the connected ad account with their status, and takes up no space
 * when there is nothing to list.
 */
import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { AdsRequestError } from '@/services/integrations/google-ads'
import { Card } from '@/ui/card'
import { FailedState } from '@/ui/failed-state'
import type { AdPlatform } from './ad-platform'
import { campaignsQuery } from './ads-service'

export function ExistingCampaigns({ platform }: { platform: AdPlatform }) {
  const { data, error, refetch, isFetching } = useQuery(campaignsQuery(platform, useStoreId()))
  // Before an ad account is chosen there is nothing to list.
  const isUnset = error instanceof AdsRequestError && error.code === 'no_account'
  // A failure is shown only when there is no data at all. If a later refetch fails, the list
  // already loaded stays on screen.
  if (!data && error && !isUnset)
    return (
      <Card title="Existing campaigns">
        <FailedState error={error} onRetry={() => void refetch()} retrying={isFetching} />
      </Card>
    )
  // Rows may carry their fields directly or nested under campaign, and the nested ones win because
  // they are spread last. A first row with status A and a campaign named X becomes position 0,
  // name X, status A.
  const campaigns = (data?.campaigns ?? []).map((row, position) => ({ position, ...row, ...row.campaign }))
  if (!campaigns.length) return null
  return (
    <Card title="Existing campaigns">
      <ul className="divide-y divide-line text-sm">
        {campaigns.map(({ position, name, status }) => (
          <li key={position} className="flex justify-between gap-3 py-2">
            {name || '—'}
            <span className="text-ink-soft">{status}</span>
          </li>
        ))}
      </ul>
    </Card>
  )
}
