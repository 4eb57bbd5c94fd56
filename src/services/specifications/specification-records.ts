import type { Json } from '@/foundation/backend/database'
import type { Row } from '@/foundation/backend/records'

export const SPEC_FIELD_TYPES = [
  'text',
  'number',
  'select',
  'multiselect',
  'boolean',
  'date',
  'textarea',
  'color',
  'url',
  'email',
  'phone',
  'dimensions',
  'weight',
  'currency',
  'percentage',
  'json',
] as const

export type SpecificationField = Row<'specification_fields'>

export interface SpecificationTemplate extends Row<'specification_templates'> {
  category: { id: string; name: string } | null
  /** In `display_order`. */
  fields: SpecificationField[]
}

/** Without a `display_order` a field takes its position in the list. */
export type SpecificationFieldInput = Pick<SpecificationField, 'field_name' | 'field_label' | 'field_type'> &
  Partial<Omit<SpecificationField, 'template_id' | 'store_id'>>

/** Values by field name. Keys that the template no longer has stay. */
export type SpecificationData = Record<string, Json>
export type SpecificationStatus = Row<'product_specifications'>['status']

/** The values of one variant under one template: a "sheet". */
export interface ProductSpecification extends Row<'product_specifications'> {
  template: { id: string; name: string; category_id: string } | null
  variant: {
    id: string
    name: string | null
    sku: string
    product: { id: string; name: string; category_id: string | null } | null
  } | null
  field_values: Row<'specification_field_values'>[]
}
