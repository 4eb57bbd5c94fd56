/**
 * Lists who a broadcast can go to, with wording for labels and for sentences.
 */
export const BROADCAST_AUDIENCES = [
  { value: 'merchants', label: 'Merchants', target: 'every merchant' },
  { value: 'agencies', label: 'Agencies', target: 'every agency' },
  { value: 'both', label: 'Agencies and merchants', target: 'every agency and merchant' },
] as const

/**
 * An unknown value falls back to the first entry, merchants.
 */
export const audienceOf = (audience: string) =>
  BROADCAST_AUDIENCES.find(({ value }) => value === audience) ?? BROADCAST_AUDIENCES[0]
