/*
 * Turns a custom field's value, whatever its JSON shape, into one line of text, with its unit
 * where the type of field takes one.
 */
import type { Database, Json } from '@/foundation/backend/database'
import { formatStoreDate } from '@/foundation/locale/dates'
import { humanizeSnakeCase } from '@/foundation/text/words'
import { CUSTOM_FIELD_UNIT_TYPES, formatCustomFieldValue } from '@/services/custom-fields'

type Specifications = NonNullable<Database['public']['Functions']['storefront_specifications']['Returns']>
type ShownField = Specifications['custom_fields'][number]

/** `{"width": 10, "height": 5}` gives "width 10, height 5". */
function partsOf(value: Json): string {
  // Ends the recursion. Null becomes an empty string, while 0 and false keep their text, as `??`
  // replaces only null and undefined.
  if (value === null || typeof value !== 'object') return String(value ?? '')
  const parts = Array.isArray(value)
    ? value.map(partsOf)
    : Object.entries(value).map(([name, part]) => `${humanizeSnakeCase(name)} ${partsOf(part ?? null)}`)
  return parts.join(', ')
}

/** What a shopper reads of a custom field. */
export function customFieldText({ field_type, unit_type, value }: ShownField): string {
  if (field_type === 'date') return formatStoreDate(String(value))
  // `typeof null` is "object" as well, so null takes the first way and comes out empty.
  const text = typeof value === 'object' ? partsOf(value) : formatCustomFieldValue({ field_type }, value)
  // A unit on any other type of field is left out.
  return unit_type && CUSTOM_FIELD_UNIT_TYPES.includes(field_type) ? `${text} ${unit_type}` : text
}
