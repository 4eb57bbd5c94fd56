/*
 * Lets the `till` read custom fields and learn which required ones are missing; `owner` defines
 * and fills them.
 */
import type { Procedures } from '../audiences.ts'

export default {
  custom_field_definition_delete: 'owner',
  custom_field_definition_set: 'owner',
  custom_field_value_set: 'owner',
  custom_field_values_of_kind: 'till',
  custom_fields_for_entity: 'till',
  custom_fields_missing_required: 'till',
} satisfies Procedures
