/*
 * Loads the Google Ads health of a store and shares it out among the connection, campaigns and
 * conversions tabs. The tabs are built inside QueryState from that one answer, so they agree on
 * what is connected.
 */
import { useQuery } from '@tanstack/react-query'
import { QueryState } from '@/shared/lists/query-state'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Notice } from '@/ui/notice'
import { AdsTabs } from '../ads/ads-tabs'
import { useSignInReturn } from '../ads/use-sign-in-return'
import type { SectionProps } from '../section-props'
import { CampaignsTab } from './campaigns-tab'
import { ConversionsTab } from './conversions-tab'
import { GoogleAdsConnectionTab } from './google-ads-connection-tab'
import { GOOGLE, healthQuery } from './google-platform'

export default function GoogleAdsSection({ storeId }: SectionProps) {
  const status = useQuery(healthQuery(storeId))
  // Called outside the QueryState callback, so it runs whatever state the health query is in.
  useSignInReturn(GOOGLE, 'Google Ads connected')
  // Campaigns follow ads.connected and conversions follow dm.connected, because these are separate
  // sign-ins. An empty guard reason also falls back to 'Policy protection'.
  return (
    <QueryState query={status} loading={<FormSkeleton />}>
      {(health) => (
        <>
          {health.guard.writeDisabled && (
            <Notice tone="danger" title="Ad writes are paused for this store">
              {health.guard.reason || 'Policy protection'} — contact support to re-enable.
            </Notice>
          )}
          <AdsTabs
            platform={GOOGLE}
            connected={health.ads.connected}
            connection={<GoogleAdsConnectionTab health={health} />}
            campaigns={<CampaignsTab storeId={storeId} connected={health.ads.connected} />}
            conversions={<ConversionsTab connected={health.dm.connected} />}
          />
        </>
      )}
    </QueryState>
  )
}
