import { backendClient, setStoreContext } from '@/foundation/backend/backend-client'
import { getErrorMessage } from '@/foundation/backend/backend-errors'
import type { Json } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { fieldNameFromLabel } from '@/foundation/text/slug'
import { capitalize } from '@/foundation/text/words'

export const CUSTOM_FIELD_TYPES = [
  'text',
  'textarea',
  'number',
  'boolean',
  'select',
  'multiselect',
  'date',
  'json',
  'dimensions',
  'weight',
] as const
export type CustomFieldType = (typeof CUSTOM_FIELD_TYPES)[number]

export const CUSTOM_FIELD_TYPE_LABELS: Record<CustomFieldType, string> = {
  text: 'Text',
  textarea: 'Long text',
  number: 'Number',
  boolean: 'Yes / no',
  select: 'Choose one',
  multiselect: 'Choose several',
  date: 'Date',
  json: 'Structured data',
  dimensions: 'Dimensions',
  weight: 'Weight',
}

export const CUSTOM_FIELD_TYPE_OPTIONS = CUSTOM_FIELD_TYPES.map((value) => ({
  value,
  label: CUSTOM_FIELD_TYPE_LABELS[value],
}))

export const CUSTOM_FIELD_CHOICE_TYPES: readonly CustomFieldType[] = ['select', 'multiselect']

export const CUSTOM_FIELD_UNIT_TYPES: readonly CustomFieldType[] = ['number', 'weight', 'dimensions']

export const CUSTOM_FIELD_ENTITY_TYPES = [
  'products',
  'product_variants',
  'customers',
  'customer_addresses',
  'online_orders',
  'online_order_items',
  'suppliers',
  'supplier_orders',
  'expenses',
  'returns',
  'b2b_buyer_accounts',
  'sales',
] as const
export type CustomFieldEntity = (typeof CUSTOM_FIELD_ENTITY_TYPES)[number]

export const CUSTOM_FIELD_ENTITY_LABELS: Record<CustomFieldEntity, string> = {
  products: 'Products',
  product_variants: 'Product variants',
  customers: 'Customers',
  customer_addresses: 'Customer addresses',
  online_orders: 'Online orders',
  online_order_items: 'Order line items',
  suppliers: 'Suppliers',
  supplier_orders: 'Supplier orders',
  expenses: 'Expenses',
  returns: 'Returns',
  b2b_buyer_accounts: 'Wholesale buyers',
  sales: 'In-store sales',
}

export const CUSTOM_FIELD_ENTITY_OPTIONS = CUSTOM_FIELD_ENTITY_TYPES.map((value) => ({
  value,
  label: CUSTOM_FIELD_ENTITY_LABELS[value],
}))

/** A field that a store has given its records, with the value of one record where it was read for one. */
export interface CustomFieldDefinition {
  field_name: string
  field_label: string
  field_type: CustomFieldType
  field_options: string[]
  is_required: boolean
  is_public: boolean
  help_text: string | null
  placeholder_text: string | null
  unit_type: string | null
  owner_scope: 'store' | 'agency' | 'marketplace'
  value: Json
}

/** An edit that is not saved yet: a text, or a list or object in `valueJson`. */
export interface CustomFieldPendingValue {
  value?: string | null
  valueJson?: Json
}
export type CustomFieldPendingValues = Record<string, CustomFieldPendingValue>

/** What is wrong with each field, by its key. */
export type CustomFieldErrors = Record<string, string>

export type CustomFieldAnswer = { ok: true } | { ok: false; error: string }

interface Entity {
  storeId: string
  entityType: CustomFieldEntity
  entityId: string
}

/** The key under which a field with this name is stored; null for a name without letters or digits. */
export function customFieldKeyFromLabel(label: string): string | null {
  const key = fieldNameFromLabel(label).slice(0, 64)
  if (!key) return null
  return /^[a-z]/.test(key) ? key : `f_${key}`.slice(0, 64)
}

/** The choices typed one per line; none for a type that has no choices. */
export function parseCustomFieldChoices(type: CustomFieldType, text: string): string[] {
  return CUSTOM_FIELD_CHOICE_TYPES.includes(type) ? text.split('\n').flatMap((line) => line.trim() || []) : []
}

/** A validation error's text without its leading error code. */
export function customFieldErrorText(message: string): string {
  const text = message.replace(/^[a-z_]+:\s*/, '')
  return capitalize(text)
}

export function hasCustomFieldValue(value: unknown): boolean {
  if (value === null || value === undefined || value === '') return false
  return !Array.isArray(value) || value.length > 0
}

export function formatCustomFieldValue(
  { field_type }: Pick<CustomFieldDefinition, 'field_type'>,
  value: unknown,
): string {
  if (value === null || value === undefined || value === '') return ''
  if (Array.isArray(value)) return value.join(', ')
  if (field_type === 'boolean') return String(value) === 'true' ? 'Yes' : 'No'
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

/** The fields of a kind of record, in the store's order; with a record's values when one is named. */
export async function getCustomFieldsForEntity(
  storeId: string,
  entityType: CustomFieldEntity,
  entityId?: string | null,
): Promise<CustomFieldDefinition[]> {
  await setStoreContext(storeId)
  const data = unwrap(
    await backendClient.rpc('custom_fields_for_entity', {
      p_store_id: storeId,
      p_entity_type: entityType,
      p_entity_id: entityId ?? null,
    }),
  )
  return data ?? []
}

/** What the records of a kind have in the store's own fields, by their ids and the fields' names: for long lists. */
export async function getCustomFieldValues(
  storeId: string,
  entityType: CustomFieldEntity,
): Promise<Map<string, Map<string, Json>>> {
  await setStoreContext(storeId)
  const data = unwrap(
    await backendClient.rpc('custom_field_values_of_kind', {
      p_store_id: storeId,
      p_entity_type: entityType,
    }),
  )
  const values = new Map<string, Map<string, Json>>()
  for (const { entity_id, field_name, value } of data ?? []) {
    const ofOne = values.get(entity_id) ?? new Map<string, Json>()
    values.set(entity_id, ofOne.set(field_name, value))
  }
  return values
}

/** The fields of many records with their values, by the records' ids. */
export async function getCustomFieldsForEntities(
  storeId: string,
  entityType: CustomFieldEntity,
  entityIds: readonly string[],
): Promise<Map<string, CustomFieldDefinition[]>> {
  const ids = [...new Set(entityIds)]
  const fields = await Promise.all(ids.map((id) => getCustomFieldsForEntity(storeId, entityType, id)))
  return new Map(ids.map((id, at) => [id, fields[at] ?? []]))
}

const answer = (error: { message: string } | null): CustomFieldAnswer =>
  error
    ? { ok: false, error: customFieldErrorText(getErrorMessage(error, 'Please try again.')) }
    : { ok: true }

export async function setCustomFieldValue({
  storeId,
  entityType,
  entityId,
  fieldName,
  value,
  valueJson,
}: Entity & CustomFieldPendingValue & { fieldName: string }): Promise<CustomFieldAnswer> {
  await setStoreContext(storeId)
  const { error } = await backendClient.rpc('custom_field_value_set', {
    p_store_id: storeId,
    p_entity_type: entityType,
    p_entity_id: entityId,
    p_field_name: fieldName,
    p_value: value ?? null,
    p_value_json: valueJson ?? null,
  })
  return answer(error)
}

/** Saves each value separately: rejected ones are listed in `errors`, the others stay saved. */
export async function saveCustomFieldValues({
  values,
  ...entity
}: Entity & { values: CustomFieldPendingValues }): Promise<{ ok: boolean; errors: CustomFieldErrors }> {
  const errors: CustomFieldErrors = {}
  await Promise.all(
    Object.entries(values).map(async ([fieldName, pending]) => {
      const response = await setCustomFieldValue({ ...entity, fieldName, ...pending })
      if (!response.ok) errors[fieldName] = response.error
    }),
  )
  return { ok: Object.keys(errors).length === 0, errors }
}

/** Saves what was collected for a record before it existed; returns what was refused. */
export async function flushCustomFieldValues(
  customValues: Entity & { values: CustomFieldPendingValues },
): Promise<CustomFieldErrors> {
  return (await saveCustomFieldValues(customValues)).errors
}

/** The required fields that a stored record lacks, each with its message. Never throws. */
export async function getMissingRequiredCustomFields({
  storeId,
  entityType,
  entityId,
}: Entity): Promise<CustomFieldErrors> {
  await setStoreContext(storeId)
  const { data, error } = await backendClient.rpc('custom_fields_missing_required', {
    p_store_id: storeId,
    p_entity_type: entityType,
    p_entity_id: entityId,
    p_environment: 'production',
  })
  if (error) console.error('Error reading required custom fields:', error)
  return Object.fromEntries(
    (data ?? []).map(({ field_name, field_label }) => [field_name, `${field_label} is required`]),
  )
}

/** Null keeps what a field has; of a hint or unit it clears it. */
export interface CustomFieldDefinitionDraft {
  storeId: string
  entityType: CustomFieldEntity
  fieldName: string
  fieldLabel?: string
  fieldType?: CustomFieldType
  fieldOptions?: string[]
  validationRules?: Json
  isRequired?: boolean
  displayOrder?: number
  fieldGroup?: string
  helpText?: string | null
  placeholderText?: string
  defaultValue?: string
  unitType?: string | null
  isPublic?: boolean
  isActive?: boolean
  /** Refuses a key that is taken, instead of changing that field. */
  isNew?: boolean
}

/** Gives every record of a kind one more field, or changes the field that has this key. */
export async function setCustomFieldDefinition(
  draft: CustomFieldDefinitionDraft,
): Promise<CustomFieldAnswer> {
  await setStoreContext(draft.storeId)
  const { error } = await backendClient.rpc('custom_field_definition_set', {
    p_store_id: draft.storeId,
    p_entity_type: draft.entityType,
    p_field_name: draft.fieldName,
    p_field_label: draft.fieldLabel ?? null,
    p_field_type: draft.fieldType ?? null,
    p_field_options: draft.fieldOptions ?? null,
    p_validation_rules: draft.validationRules ?? null,
    p_is_required: draft.isRequired ?? null,
    p_display_order: draft.displayOrder ?? null,
    p_field_group: draft.fieldGroup ?? null,
    p_help_text: draft.helpText ?? null,
    p_placeholder_text: draft.placeholderText ?? null,
    p_default_value: draft.defaultValue ?? null,
    p_unit_type: draft.unitType ?? null,
    p_is_public: draft.isPublic ?? null,
    p_is_active: draft.isActive ?? null,
    p_is_new: draft.isNew,
  })
  return answer(error)
}

/** The values recorded for the field go with it. */
export async function deleteCustomFieldDefinition(
  storeId: string,
  entityType: CustomFieldEntity,
  fieldName: string,
): Promise<CustomFieldAnswer> {
  await setStoreContext(storeId)
  const { error } = await backendClient.rpc('custom_field_definition_delete', {
    p_store_id: storeId,
    p_entity_type: entityType,
    p_field_name: fieldName,
  })
  return answer(error)
}
