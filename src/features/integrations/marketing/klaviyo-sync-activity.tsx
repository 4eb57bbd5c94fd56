/*
 * Lists what was sent to Klaviyo for one store. `activityQuery` supplies the entries and the
 * shared `ActivityList` displays them, with this component adding only the wording for each entry.
 * Without a connection it shows a prompt to connect and fetches nothing.
 */
import { useQuery } from '@tanstack/react-query'
import { Activity } from 'lucide-react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { Card } from '@/ui/card'
import { EmptyState } from '@/ui/empty-state'
import { ActivityList } from '../activity-list'
import { activityQuery } from './klaviyo-service'

/**
 * Unknown event types fall back to their raw id in the list, so a new type is still visible before
 * it gets a label here.
 */
const KLAVIYO_EVENT_LABELS: Record<string, string> = {
  'customer.created': 'Profile created',
  'customer.updated': 'Profile updated',
  'order.placed': 'Order placed',
  'order.paid': 'Order placed (paid)',
  'order.fulfilled': 'Order fulfilled',
  'order.cancelled': 'Order cancelled',
  'order.refunded': 'Order refunded',
  'pos.sale': 'In-store sale',
  'checkout.abandoned': 'Abandoned checkout',
  'cart.abandoned': 'Abandoned cart',
  'wishlist.added': 'Added to wishlist',
  'newsletter.subscribed': 'Subscribed to the list',
  'newsletter.unsubscribed': 'Unsubscribed',
}

export function KlaviyoSyncActivity({ storeId, connected }: { storeId: string; connected: boolean }) {
  const platform = usePlatformDisplayName()
  // The hook has to run on every render, before the early return below, so `enabled` is what holds
  // back the request while disconnected.
  const query = useQuery({ ...activityQuery(storeId), enabled: connected })
  if (!connected) {
    return (
      <Card flush>
        <EmptyState
          icon={<Activity />}
          title="No activity yet"
          description="Connect Klaviyo in the Marketing section to start syncing — activity will appear here."
        />
      </Card>
    )
  }
  // An entry with `order.paid` and status 202 reads "Order placed (paid)" and "Sent to Klaviyo
  // (202)". With a null status the brackets are dropped.
  return (
    <ActivityList
      title="Klaviyo sync activity"
      description={`What ${platform} has sent to your Klaviyo account.`}
      query={query}
      empty={
        <EmptyState
          icon={<Activity />}
          title="No sync activity yet."
          description="New customers, orders, in-store sales, and abandoned carts will appear here as they sync."
        />
      }
      describe={({ event_type, http_status }) => ({
        label: KLAVIYO_EVENT_LABELS[event_type] ?? event_type,
        sent: http_status ? `Sent to Klaviyo (${http_status})` : 'Sent to Klaviyo',
      })}
    />
  )
}
