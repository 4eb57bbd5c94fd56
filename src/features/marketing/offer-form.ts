/*
 * Carries a campaign or promotion from its database row to form values and back, and checks the
 * fields that both forms share. offerValues fills a form from a row, or with defaults when there
 * is none; offerMessages and timeMessages judge what was typed; offerColumns turns the values back
 * into columns. storedOffer brings a saved row into the same shape, so that the two can be
 * compared field by field.
 */
import * as z from 'zod'
import { validateDateRange } from '@/foundation/locale/dates'
import type { Campaign } from '@/services/marketing/campaigns-service'
import { offerDay } from '@/services/marketing/offer-day'
import type { Promotion } from '@/services/marketing/promotions-service'
import type { FieldMessages } from '@/shared/forms/schemas'

// What the forms of campaigns and promotions have in common.

export type OfferNoun = 'Campaign' | 'Promotion'

/**
 * "expired" is not among these: shownStatus works it out from the end date, so nobody picks it.
 * The schema takes any string as status.
 */
export const STATUS_OPTIONS = [
  { value: 'active', label: 'Active' },
  { value: 'scheduled', label: 'Scheduled' },
  { value: 'ended', label: 'Ended' },
  { value: 'draft', label: 'Draft' },
] as const

/**
 * Checks shapes only: a blank name still parses here and gets its message from offerMessages. The
 * name is trimmed first, so one made of spaces counts as blank there.
 */
export const offerSchema = z.object({
  id: z.string().optional(),
  name: z.string().trim(),
  status: z.string(),
  startDate: z.string(),
  endDate: z.string(),
  image: z.string().nullable(),
  imageMobile: z.string().nullable(),
  hasTimeRestrictions: z.boolean(),
  startTime: z.string(),
  endTime: z.string(),
  timeZone: z.string(),
  applyToDays: z.array(z.string()),
})

export type OfferValues = z.infer<typeof offerSchema>

/** The database adds seconds, which would make "17:00" sort before the same time read back. */
const fieldTime = (time: string | null | undefined) => time?.replace(/^(\d\d:\d\d):00$/, '$1') ?? ''

export function offerValues(offer: Campaign | Promotion | null, storeTimeZone: string): OfferValues {
  // The operators differ on purpose: ?? replaces only null and undefined, while || also replaces
  // an empty image or time zone.
  return {
    id: offer?.id,
    name: offer?.name ?? '',
    status: offer?.status ?? 'active',
    startDate: offer?.start_date ?? '',
    endDate: offer?.end_date ?? '',
    image: offer?.image || null,
    imageMobile: offer?.image_mobile || null,
    hasTimeRestrictions: offer?.has_time_restrictions ?? false,
    startTime: fieldTime(offer?.start_time),
    endTime: fieldTime(offer?.end_time),
    timeZone: offer?.time_zone || storeTimeZone,
    applyToDays: offer?.apply_to_days ?? [],
  }
}

/**
 * The id is not among the columns, so a caller has to carry it separately. A blank time becomes
 * null, and typed times are kept even while the restrictions are switched off.
 */
export const offerColumns = (values: OfferValues) => ({
  name: values.name,
  status: values.status,
  start_date: values.startDate,
  end_date: values.endDate,
  image: values.image,
  image_mobile: values.imageMobile,
  has_time_restrictions: values.hasTimeRestrictions,
  start_time: values.startTime || null,
  end_time: values.endTime || null,
  time_zone: values.timeZone,
  apply_to_days: values.applyToDays,
})

/** As `offerColumns` writes it, to compare with. */
export const storedOffer = <Offer extends Campaign | Promotion>(offer: Offer) => ({
  ...offer,
  start_time: fieldTime(offer.start_time) || null,
  end_time: fieldTime(offer.end_time) || null,
})

export const offerMessages = (
  { name, startDate, endDate }: OfferValues,
  noun: OfferNoun,
  originalStartDate: string | null | undefined,
): FieldMessages => ({
  name: !name && `${noun} name is required`,
  ...validateDateRange({ startDate, endDate, originalStartDate, today: offerDay() }),
})

/** A window that lacks an end would hold all day at the till, and one that crosses midnight never. */
export const timeMessages = ({ startTime, endTime }: OfferValues): FieldMessages => ({
  startTime: !startTime && 'Start time is required when time restrictions are enabled',
  endTime: endTime
    ? startTime >= endTime && 'End time must be after start time'
    : 'End time is required when time restrictions are enabled',
})
