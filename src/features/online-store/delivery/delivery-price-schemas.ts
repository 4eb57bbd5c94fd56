/*
 * Validates the forms for delivery tiers and zones and turns empty inputs into values that can be
 * stored. Both schemas spread the same `price` fields, so fee, free-delivery threshold and
 * priority follow the same rules in each.
 */
import * as z from 'zod'
import type { ZoneShape } from '@/services/online-store/zone-shapes'
import { optionalMoneyAmount, requiredText } from '@/shared/forms/schemas'

/**
 * An empty distance becomes 0. Left empty, the maximum therefore fails the tier's check below, as
 * 0 is not greater than the minimum.
 */
const meters = z
  .number()
  .nullable()
  .transform((value) => value ?? 0)

/**
 * An empty fee means 0. A threshold of 0 or none is stored as null, and a priority of 0 or none
 * becomes 1.
 */
const price = {
  delivery_fee: optionalMoneyAmount(
    'Enter the fee as an amount',
    z.number().min(0, 'Delivery fee cannot be negative'),
  ).transform((fee) => fee ?? 0),
  free_delivery_threshold: optionalMoneyAmount('Enter an amount of 0 or more').transform(
    (total) => total || null,
  ),
  priority: z
    .number()
    .nullable()
    .transform((priority) => priority || 1),
}

/**
 * The two distances must differ: 1000 to 1000 is refused, and the message appears at the maximum.
 */
export const tierSchema = z
  .object({
    tier_name: requiredText('Tier name is required'),
    min_distance_meters: meters.refine((min) => min >= 0, 'Minimum distance cannot be negative'),
    max_distance_meters: meters,
    ...price,
  })
  .refine((tier) => tier.max_distance_meters > tier.min_distance_meters, {
    path: ['max_distance_meters'],
    message: 'Maximum distance must be greater than minimum',
  })

/** An edited zone keeps its stored shape while there is none on the map. */
export const zoneSchema = (isNew: boolean) =>
  z.object({
    zone_name: requiredText('Zone name is required'),
    color: z.string(),
    zone_polygon: z
      .custom<ZoneShape | null>()
      .refine((shape) => !isNew || shape, 'Please draw a zone on the map'),
    ...price,
  })

/**
 * Priorities 1 and 4 give 5, so gaps are not filled. The 0 makes an empty list give 1 instead of
 * -Infinity.
 */
export const nextPriority = (rows: { priority: number }[]) =>
  Math.max(0, ...rows.map((row) => row.priority)) + 1
