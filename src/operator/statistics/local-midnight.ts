import { serverNow } from '@/foundation/runtime/server-clock'

/** The start of a day on the operator's own clock. */
export function localMidnight(daysAgo: number): Date {
  const now = new Date(serverNow())
  return new Date(now.getFullYear(), now.getMonth(), now.getDate() - daysAgo)
}
