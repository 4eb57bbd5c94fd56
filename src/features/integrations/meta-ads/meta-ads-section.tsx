/*
 * Fills the shared ads tabs for Meta from a single status query. The answer is spread over the
 * connection and conversions tabs, and its `connected` flag also decides whether existing
 * campaigns are listed. The campaign builder is passed in either way, so it doesn't depend on an
 * account.
 */
import { useQuery } from '@tanstack/react-query'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { QueryState } from '@/shared/lists/query-state'
import { Badge } from '@/ui/badge'
import { Card } from '@/ui/card'
import { DetailList } from '@/ui/detail-list'
import { FormSkeleton } from '@/ui/form-skeleton'
import { Notice } from '@/ui/notice'
import { AdsTabs } from '../ads/ads-tabs'
import { CampaignBuilder } from '../ads/campaign-builder'
import { ExistingCampaigns } from '../ads/existing-campaigns'
import { useSignInReturn } from '../ads/use-sign-in-return'
import type { SectionProps } from '../section-props'
import { ConnectionTab } from './connection-tab'
import { META, type MetaAdsStatus, statusQuery } from './meta-platform'

function ConversionsTab({ connected, pixel_id }: MetaAdsStatus) {
  const name = usePlatformDisplayName()
  // Follows the pixel alone: while `pixel_id` is null the two rows read "Setting up…" and
  // "Pending", and they turn to the id and "Active" together. The badge is built in any case but
  // shown only when connected.
  const reporting = <Badge tone={pixel_id ? 'success' : 'neutral'}>{pixel_id ? 'Active' : 'Pending'}</Badge>
  return (
    <Card
      title="Server-side conversion tracking"
      description={`${name} reports your matched sales to Meta with server-side conversion tracking (the Conversions API) — including in-store sales — so your campaigns get credit for the revenue they drove. Because reporting happens on our servers, it keeps working even when browser tracking is blocked, and there's nothing to set up. This works best at volume, so a store with only a few sales a day may not see attribution right away.`}
    >
      {connected ? (
        <DetailList
          items={[
            { label: 'Conversion tracking (Pixel)', value: pixel_id ?? 'Setting up…' },
            { label: 'Server-side reporting', value: reporting },
          ]}
        />
      ) : (
        <Notice tone="warning">Connect Meta Ads on the Connection tab first.</Notice>
      )}
    </Card>
  )
}

export default function MetaAdsSection({ storeId }: SectionProps) {
  // A store that isn't connected arrives here as data with `connected` false, not as an error, so
  // the tabs still render and offer the connect button.
  const query = useQuery(statusQuery(storeId))
  // Stands outside the render callback below because hooks have to run on every render, whatever
  // the query's state. Its text names the next step, since signing in alone picks no ad account.
  useSignInReturn(META, { title: 'Meta Ads connected', description: 'Now pick your ad account.' })
  return (
    <QueryState query={query} loading={<FormSkeleton />}>
      {(status) => (
        <AdsTabs
          platform={META}
          connected={status.connected}
          connection={<ConnectionTab {...status} />}
          campaigns={
            <>
              <CampaignBuilder platform={META} />
              {status.connected && <ExistingCampaigns platform={META} />}
            </>
          }
          conversions={<ConversionsTab {...status} />}
        />
      )}
    </QueryState>
  )
}
