/**
 * Builds the list of time zones to choose from: a fixed set with labels written by hand, then the
 * others that the runtime reports, labelled by their own names. The list is put together once, as
 * the module loads, and the steps depend on their order: the set of featured names must exist
 * before the runtime's zones are filtered against it.
 */
export interface TimeZoneOption {
  /**
   * The IANA name, as Intl takes it for its timeZone option.
   */
  value: string
  label: string
}

/**
 * The order here is the order shown, as nothing sorts it later. A test expects exactly 40 entries
 * at the head of the full list, so adding or removing one means changing that number too.
 */
export const FEATURED_TIME_ZONES: TimeZoneOption[] = [
  { value: 'America/New_York', label: 'US Eastern — New York (ET)' },
  { value: 'America/Chicago', label: 'US Central — Chicago (CT)' },
  { value: 'America/Denver', label: 'US Mountain — Denver (MT)' },
  { value: 'America/Los_Angeles', label: 'US Pacific — Los Angeles (PT)' },
  { value: 'America/Toronto', label: 'Canada Eastern — Toronto' },
  { value: 'America/Vancouver', label: 'Canada Pacific — Vancouver' },
  { value: 'Europe/London', label: 'UK — London (GMT/BST)' },
  { value: 'Europe/Dublin', label: 'Ireland — Dublin' },
  { value: 'Europe/Paris', label: 'Central Europe — Paris (CET)' },
  { value: 'Europe/Berlin', label: 'Central Europe — Berlin (CET)' },
  { value: 'Europe/Madrid', label: 'Spain — Madrid (CET)' },
  { value: 'Europe/Amsterdam', label: 'Netherlands — Amsterdam (CET)' },
  { value: 'Australia/Sydney', label: 'Australia Eastern — Sydney (AEST)' },
  { value: 'Australia/Perth', label: 'Australia Western — Perth (AWST)' },
  { value: 'Pacific/Auckland', label: 'New Zealand — Auckland (NZST)' },
  { value: 'America/Sao_Paulo', label: 'Brazil — São Paulo' },
  { value: 'America/Mexico_City', label: 'Mexico — Mexico City' },
  { value: 'America/Bogota', label: 'Colombia — Bogotá' },
  { value: 'America/Argentina/Buenos_Aires', label: 'Argentina — Buenos Aires' },
  { value: 'Asia/Dubai', label: 'UAE — Dubai (GST)' },
  { value: 'Asia/Riyadh', label: 'Saudi Arabia — Riyadh' },
  { value: 'Asia/Jerusalem', label: 'Israel — Jerusalem' },
  { value: 'Europe/Istanbul', label: 'Türkiye — Istanbul' },
  { value: 'Asia/Kolkata', label: 'India — Kolkata (IST)' },
  { value: 'Asia/Karachi', label: 'Pakistan — Karachi' },
  { value: 'Asia/Dhaka', label: 'Bangladesh — Dhaka' },
  { value: 'Asia/Singapore', label: 'Singapore' },
  { value: 'Asia/Hong_Kong', label: 'Hong Kong' },
  { value: 'Asia/Shanghai', label: 'China — Shanghai' },
  { value: 'Asia/Tokyo', label: 'Japan — Tokyo (JST)' },
  { value: 'Asia/Seoul', label: 'South Korea — Seoul' },
  { value: 'Asia/Jakarta', label: 'Indonesia — Jakarta' },
  { value: 'Asia/Manila', label: 'Philippines — Manila' },
  { value: 'Africa/Lagos', label: 'Nigeria — Lagos (WAT)' },
  { value: 'Africa/Cairo', label: 'Egypt — Cairo (EET)' },
  { value: 'Africa/Johannesburg', label: 'South Africa — Johannesburg (SAST)' },
  { value: 'Africa/Nairobi', label: 'Kenya — Nairobi (EAT)' },
  { value: 'Africa/Accra', label: 'Ghana — Accra' },
  { value: 'Africa/Casablanca', label: 'Morocco — Casablanca' },
  { value: 'UTC', label: 'UTC' },
]

function supportedTimeZones(): string[] {
  try {
    // Older runtimes lack this function, and calling it there throws a TypeError.
    return Intl.supportedValuesOf('timeZone')
  } catch {
    // With no further zones the full list is just the featured ones, and loading the module still
    // succeeds.
    return []
  }
}

/**
 * Names are compared letter by letter. Without this, America/New_York would come up twice: once
 * with its own label and again as "America/New York".
 */
const featured = new Set(FEATURED_TIME_ZONES.map(({ value }) => value))

/** The featured zones, then every other one that this runtime knows. */
export const TIME_ZONE_OPTIONS: TimeZoneOption[] = [
  ...FEATURED_TIME_ZONES,
  ...supportedTimeZones()
    .filter((zone) => !featured.has(zone))
    .map((zone) => ({ value: zone, label: zone.replaceAll('_', ' ') })),
]
