/*
 * Holds the page size, status colours, topics and answerer labels for support requests.
 */
import type { Tone } from '@/ui/badge'

export const SUPPORT_PAGE_SIZE = 10

/**
 * Keys match exactly, capital letter included; another status gives undefined at runtime despite
 * the type.
 */
export const SUPPORT_REQUEST_STATUS_CLASSES: Record<string, Tone> = {
  Open: 'brand',
  Replied: 'warning',
  Resolved: 'success',
  Closed: 'neutral',
}

/**
 * The first entry has an empty value, so it works as the prompt and not as a topic.
 */
export const SUPPORT_TOPICS = [
  { value: '', label: 'Choose a topic…' },
  { value: 'payments_billing', label: 'Payments & billing' },
  { value: 'orders_fulfilment', label: 'Orders & delivery' },
  { value: 'products_catalogue', label: 'Products & catalogue' },
  { value: 'integrations_sync', label: 'Integrations & syncing' },
  { value: 'account_access', label: 'Account & access' },
  { value: 'something_else', label: 'Something else' },
]

/** Who answered a request, where that is known. */
export function supportAnsweredByLabel(
  resolverKind: string | null | undefined,
  assistantName: string,
): string | undefined {
  // Null, undefined and unknown kinds all reach the default, so callers must be ready to show no
  // label.
  switch (resolverKind) {
    case 'assistant':
      return `${assistantName} Support`
    case 'agent':
      return 'Support team'
    case 'agency':
      return 'Your support team'
    case 'system':
      return 'Automatically resolved'
    default:
      return undefined
  }
}
