/*
 * Turns Klaviyo sync records into short display texts: a label for the event, a sentence on the
 * outcome and an age.
 */
import { formatShortTimeAgo } from '@/foundation/locale/dates'

export interface KlaviyoActivityEntry {
  event_type: string
  record_id: string
  status: string
  http_status: number | null
  error: string | null
  attempts: number
  updated_at: string
}

export const KLAVIYO_EVENT_LABELS: Record<string, string> = {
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

/**
 * A status other than sent, skipped or failed gives ''. A failure's error is cut to 80 characters,
 * and attempts are mentioned from the second on: error 'Bad key' with 3 attempts reads 'Failed —
 * Bad key · 3 attempts'.
 */
export function activityDetail({ status, http_status, error, attempts }: KlaviyoActivityEntry): string {
  if (status === 'sent') return http_status ? `Sent to Klaviyo (${http_status})` : 'Sent to Klaviyo'
  if (status === 'skipped') return error ? `Skipped — ${error}` : 'Skipped'
  if (status !== 'failed') return ''
  return `Failed${error ? ` — ${error.slice(0, 80)}` : ''}${attempts > 1 ? ` · ${attempts} attempts` : ''}`
}

export function formatActivityAge(time: string): string {
  // Whole days of 86400000 ms, rounded down: 47 hours reads '1d ago', while 23 hours, or a time in
  // the future, goes to formatShortTimeAgo.
  const days = Math.floor((Date.now() - Date.parse(time)) / 86_400_000)
  return days < 1 ? formatShortTimeAgo(time) : `${days}d ago`
}
