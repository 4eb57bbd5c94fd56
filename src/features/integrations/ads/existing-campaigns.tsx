import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { Card } from '@/ui/card'
import type { AdPlatform } from './ad-platform'
import { campaignsQuery } from './ads-service'

export function ExistingCampaigns({ platform }: { platform: AdPlatform }) {
  const rows = useQuery(campaignsQuery(platform, useStoreId())).data?.campaigns ?? []
  const campaigns = rows.map((row, position) => ({ position, ...row, ...row.campaign }))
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
