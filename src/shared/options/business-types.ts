/*
 * Lists the business types and derives their select options, so `gas_station` needs no label of
 * its own.
 */
import { capitalize, humanizeSnakeCase } from '@/foundation/text/words'
export const BUSINESS_TYPES = [
  'retail',
  'restaurant',
  'grocery',
  'pharmacy',
  'electronics',
  'clothing',
  'bookstore',
  'gas_station',
  'other',
] as const

export const BUSINESS_TYPE_OPTIONS = BUSINESS_TYPES.map((value) => ({
  value,
  label: capitalize(humanizeSnakeCase(value)),
}))
