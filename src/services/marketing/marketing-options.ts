/** From the widest to the tallest. */
export const BANNER_ASPECT_RATIOS = [
  { value: '21:9', label: 'Ultra-wide banner (21:9)' },
  { value: '16:9', label: 'Wide (16:9)' },
  { value: '3:2', label: 'Wide landscape (3:2)' },
  { value: '4:3', label: 'Landscape (4:3)' },
  { value: '5:4', label: 'Almost square (5:4)' },
  { value: '1:1', label: 'Square (1:1)' },
  { value: '4:5', label: 'Portrait (4:5)' },
  { value: '3:4', label: 'Portrait (3:4)' },
  { value: '9:16', label: 'Tall / full-screen (9:16)' },
] as const

/** The preview frame of each ratio, spelled out because Tailwind only finds whole class names. */
export const BANNER_ASPECT_CLASSES: Partial<Record<string, string>> = {
  '21:9': 'aspect-21/9',
  '16:9': 'aspect-video',
  '3:2': 'aspect-3/2',
  '4:3': 'aspect-4/3',
  '5:4': 'aspect-5/4',
  '1:1': 'aspect-square',
  '4:5': 'aspect-4/5',
  '3:4': 'aspect-3/4',
  '9:16': 'aspect-9/16',
}

/**
 * `as const` keeps the values as the literal types 'email' and 'sms' rather than any string.
 */
export const CAMPAIGN_CHANNEL_OPTIONS = [
  { value: 'email', label: 'Email' },
  { value: 'sms', label: 'SMS' },
] as const

/**
 * The values must match the day names in a gift card's `allowed_days`, and the order here is the
 * one in which its email lists them. 'Friday' gives the value friday and the label Fri, so a
 * change of spelling would silently drop days from that email.
 */
export const WEEKDAY_OPTIONS = [
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
  'Sunday',
].map((day) => ({ value: day.toLowerCase(), label: day.slice(0, 3) }))
