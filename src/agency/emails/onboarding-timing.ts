/*
 * Holds the delays and send conditions on offer for onboarding emails, and puts a delay in seconds
 * into words.
 */
import { formatCount } from '@/foundation/text/plural'

const DAY = 86_400

export const ONBOARDING_SEND_CONDITIONS: Record<string, string> = {
  no_products: 'only if they still have no products',
  no_orders: 'only if they still have no paid orders',
  no_payment_provider: 'only if they still have no payment method connected',
}

/** In seconds. */
export const ONBOARDING_DELAY_OPTIONS = [0, 1, 2, 3, 5, 6, 7, 14, 21, 30].map((days) => days * DAY)

export function formatOnboardingDelay(seconds: number): string {
  if (seconds === 0) return 'Immediately'
  const days = Math.round(seconds / DAY)
  // Whole weeks read as weeks: 14 days gives 2 weeks, but 30 leaves a remainder of 2 and stays 30
  // days.
  const [count, unit] = days >= 7 && days % 7 === 0 ? [days / 7, 'week'] : [days, 'day']
  return `After ${formatCount(count, unit)}`
}
