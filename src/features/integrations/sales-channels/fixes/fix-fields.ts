/*
 * Sets which product and specification fields can be filled in by hand, and links them to channel
 * validation errors. One function picks the fields to ask for, the other strips blank answers
 * before saving.
 */
import type { ChannelItemError } from '@/services/integrations/sales-channels'

export const PRODUCT_FIX_FIELDS = ['brand', 'description', 'image'] as const
export const SPEC_FIX_FIELDS = ['condition', 'gtin'] as const
export const CONDITION_OPTIONS = ['new', 'refurbished', 'used'].map((value) => ({ value, label: value }))

export type FixField = (typeof PRODUCT_FIX_FIELDS | typeof SPEC_FIX_FIELDS)[number]
export type Fixes = Partial<Record<FixField, string>>

const CHANNEL_FIELD_TO_FIX_FIELD: Record<string, FixField> = {
  brand: 'brand',
  description: 'description',
  imageLink: 'image',
  image_url: 'image',
  condition: 'condition',
  gtin: 'gtin',
}

/**
 * Errors for both imageLink and image_url give one image, since the result filters the fixed name
 * lists, product fields first.
 */
export const fixFieldsOf = (errors: ChannelItemError[]): FixField[] =>
  [...PRODUCT_FIX_FIELDS, ...SPEC_FIX_FIELDS].filter((name) =>
    errors.some(({ code, field = '' }) => code === 'required' && CHANNEL_FIELD_TO_FIX_FIELD[field] === name),
  )

/** The values of these fields, trimmed; null where all are blank. */
export function filledIn(values: Fixes, fields: readonly FixField[]): Fixes | null {
  const entries = fields.map((name) => [name, values[name]?.trim()]).filter(([, value]) => value)
  return entries.length > 0 ? Object.fromEntries(entries) : null
}
