import { useQuery } from '@tanstack/react-query'
import { useStoreId } from '@/foundation/store/use-store'
import { Notice } from '@/ui/notice'
import type { AdPlatform } from './ad-platform'
import { autonomousQuery } from './ads-service'

/** For a platform without a connected ad account: its campaigns run on, and the monthly cap can't pause them. */
export function UnwatchedCapNotice({ platform }: { platform: AdPlatform }) {
  const { data } = useQuery(autonomousQuery(platform, useStoreId()))
  if (!data?.config?.enabled || !data.config.max_monthly_spend_usd) return null
  return (
    <Notice tone="warning" title="Your monthly cap is not kept">
      Campaigns that run at {platform.company} go on spending. Nothing here can pause them until your ad
      account is connected again.
    </Notice>
  )
}
