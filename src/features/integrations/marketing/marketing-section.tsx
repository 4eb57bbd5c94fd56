/*
 * Switches the marketing section between the Klaviyo card and its sync activity. Settings are
 * loaded here once and passed down, while the parent owns the selected view and the state of a
 * returning OAuth login, which the card uses to start open and to react to a new connection.
 */
import { FormSkeleton } from '@/ui/form-skeleton'
import { FinishingBanner } from '../finishing-banner'
import { SECTION_VIEWS, type SectionProps } from '../section-props'
import { SubTabBar } from '../sub-tab-bar'
import { useIntegrationSettings } from '../use-integration-settings'
import { isReturningFrom } from '../use-oauth-return'
import { KlaviyoCard } from './klaviyo-card'
import { KlaviyoSyncActivity } from './klaviyo-sync-activity'

export default function MarketingSection({ storeId, view, onViewChange, oauth }: SectionProps) {
  const { klaviyo, isLoaded, error } = useIntegrationSettings()
  // Nothing below may read `klaviyo` before it is loaded. A failed load renders nothing here
  // instead of a skeleton that would never end.
  if (!isLoaded) return !error && <FormSkeleton />
  return (
    <>
      <SubTabBar tabs={SECTION_VIEWS} value={view} onChange={onViewChange} />
      {view === 'activity' ? (
        <KlaviyoSyncActivity storeId={storeId} connected={klaviyo.connected} />
      ) : (
        <>
          {oauth.finishing === 'klaviyo' && <FinishingBanner>Finishing Klaviyo connection…</FinishingBanner>}
          <KlaviyoCard
            storeId={storeId}
            status={klaviyo}
            startsOpen={isReturningFrom('klaviyo', oauth)}
            justConnected={oauth.justConnected === 'klaviyo'}
            onConsumedJustConnected={oauth.onConsumedJustConnected}
          />
        </>
      )}
    </>
  )
}
