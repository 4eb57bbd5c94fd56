/*
 * Loads the throttle settings and their metrics, and saves changes to them through database
 * functions. The three queries share the LIMITS_KEY prefix, so one invalidation refreshes them
 * together. Saving turns known refusal codes into readable messages and throws them for the caller
 * to show.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import { invokeEdgeFunction } from '@/foundation/backend/edge-functions'
import { unwrap } from '@/foundation/backend/unwrap'
import { INFRASTRUCTURE_KEY } from '../status-service'

/**
 * Nested under INFRASTRUCTURE_KEY, so a refresh of the whole page includes the limits, while a
 * refresh of the limits leaves the rest alone.
 */
export const LIMITS_KEY = [...INFRASTRUCTURE_KEY, 'limits']

const getThrottleConfig = async () => unwrap(await backendClient.rpc('platform_get_throttle_config'))
const getThrottleMetrics = async () =>
  unwrap(await backendClient.rpc('platform_throttle_metrics', { p_hours: 24 }))
const getSaturationMetrics = async () => unwrap(await backendClient.rpc('platform_saturation_metrics'))

/**
 * Derived from what the call returns, so the types follow the database function.
 */
export type ThrottleConfig = Awaited<ReturnType<typeof getThrottleConfig>>
export type ThrottleMetric = Awaited<ReturnType<typeof getThrottleMetrics>>[number]

export const throttleConfigQuery = queryOptions({
  queryKey: [...LIMITS_KEY, 'config'],
  queryFn: getThrottleConfig,
  staleTime: 0,
})
export const throttleMetricsQuery = queryOptions({
  queryKey: [...LIMITS_KEY, 'metrics'],
  queryFn: getThrottleMetrics,
  staleTime: 0,
})
export const saturationQuery = queryOptions({
  queryKey: [...LIMITS_KEY, 'saturation'],
  queryFn: getSaturationMetrics,
  staleTime: 0,
})

/**
 * Kept as pairs, because the lookup searches for a code inside a message and the first match wins.
 * No code here may be part of another.
 */
const REFUSALS = Object.entries({
  otp_required: 'A confirmation code is required to enable enforcement.',
  otp_invalid: 'That code is wrong, expired, or already used.',
  not_authorized: 'Super admin access is required.',
  invalid_write_limit: 'Write limit must be between 1 and 100,000.',
  invalid_read_limit: 'Read limit must be between 1 and 1,000,000.',
})

/** What is left out stays as it is. */
interface ThrottleChange {
  mode?: string
  writeLimit?: number
  otpCode?: string
}

/**
 * Missing values are sent as null, and the read limit is always null because no caller can set it
 * here.
 */
export async function setThrottleConfig({ mode, writeLimit, otpCode }: ThrottleChange): Promise<void> {
  const { error } = await backendClient.rpc('platform_set_throttle_config', {
    p_mode: mode ?? null,
    p_write_limit: writeLimit ?? null,
    p_read_limit: null,
    p_otp_code: otpCode ?? null,
  })
  if (!error) return
  // Looks for the code anywhere in the message, so extra text around it does no harm. An unknown
  // message is shown as it is, and an empty one gets the general sentence.
  const refusal = REFUSALS.find(([code]) => error.message.includes(code))?.[1]
  throw new Error(refusal ?? (error.message || 'Could not save the throttle settings.'))
}

export async function sendThrottleEnforceCode(email: string): Promise<void> {
  await invokeEdgeFunction('super-admin-otp', { action: 'send_throttle_enforce', email })
}
