/*
 * Renders what has been sent for a store: one query built from the store id feeds a shared list,
 * and this code supplies the wording of each row and the text for a list with nothing in it.
 * Whether a provider is configured changes only that empty text, so earlier activity still shows
 * after a provider is gone.
 */
import { useQuery } from '@tanstack/react-query'
import { Mail, MessageSquare } from 'lucide-react'
import { usePlatformDisplayName } from '@/foundation/deployment/use-branding'
import { WaitingMailsNotice } from '@/shared/messaging/waiting-mails-notice'
import { EmptyState } from '@/ui/empty-state'
import { ActivityList } from '../activity-list'
import { activityQuery } from './messages-service'

/**
 * A trigger key without an entry here is shown raw, so a row with the key `order_returned` would
 * read "order_returned" until it gets a label.
 */
const NOTIFICATION_TRIGGER_LABELS: Record<string, string> = {
  order_confirmation: 'Order confirmation',
  order_confirmed: 'Order confirmed',
  order_processing: 'Order being prepared',
  order_shipped: 'Order shipped',
  order_delivered: 'Order delivered',
  order_cancelled: 'Order cancelled',
  order_refunded: 'Order refunded',
  customer_welcome: 'Welcome',
  gift_card: 'Gift card delivery',
}

/** Lists the platform's mail too, so a store without a sender of its own sees what went out in its name. */
export function NotificationActivityPanel({ storeId, configured }: { storeId: string; configured: boolean }) {
  const platform = usePlatformDisplayName()
  const query = useQuery(activityQuery(storeId))
  const empty = configured ? (
    <EmptyState
      icon={<Mail />}
      title="No notifications sent yet."
      description="Order confirmations, shipping updates, and more will appear here."
    />
  ) : (
    <EmptyState
      icon={<Mail />}
      title="No activity yet"
      description="Configure a notification provider in the Email & SMS section to start sending — activity will appear here."
    />
  )
  // Any channel other than 'sms' gets the mail icon. The provider falls back with `||`, so an
  // empty name as well as a missing one reads "Sent via provider".
  return (
    <>
      <WaitingMailsNotice />
      <ActivityList
        title="Notification activity"
        description={`Transactional messages ${platform} has sent to your customers.`}
        query={query}
        empty={empty}
        describe={({ trigger_key, provider, channel }) => ({
          label: NOTIFICATION_TRIGGER_LABELS[trigger_key] ?? trigger_key,
          sent: `Sent via ${provider || 'provider'}`,
          icon:
            channel === 'sms' ? (
              <MessageSquare role="img" aria-label="SMS" />
            ) : (
              <Mail role="img" aria-label="Email" />
            ),
        })}
      />
    </>
  )
}
