/*
 * Switches between the notification activity and the sender settings with their templates, as the
 * parent's `view` says. Both need the provider status, so neither is drawn before the integration
 * settings have loaded.
 */
import { FormSkeleton } from '@/ui/form-skeleton'
import { SECTION_VIEWS, type SectionProps } from '../section-props'
import { SubTabBar } from '../sub-tab-bar'
import { useIntegrationSettings } from '../use-integration-settings'
import { MessageTemplatesPanel } from './message-templates-panel'
import { NotificationActivityPanel } from './notification-activity-panel'
import { NotificationSendersPanel } from './notification-senders-panel'

export default function NotificationsSection({ storeId, view, onViewChange }: SectionProps) {
  const { isLoaded, error, notifications, storeName } = useIntegrationSettings()
  // After a failed load `!error` is false, which React renders as nothing; the skeleton stands
  // only for a load still under way.
  if (!isLoaded) return !error && <FormSkeleton />
  return (
    <>
      <SubTabBar tabs={SECTION_VIEWS} value={view} onChange={onViewChange} />
      {view === 'activity' ? (
        <NotificationActivityPanel storeId={storeId} configured={notifications.provider !== null} />
      ) : (
        <>
          <NotificationSendersPanel status={notifications} storeName={storeName} />
          <MessageTemplatesPanel storeId={storeId} />
        </>
      )}
    </>
  )
}
