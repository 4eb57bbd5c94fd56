import type { CustomFieldEntity } from '@/services/custom-fields'

/** Where the query cache keeps the fields of a kind of record, and below it one record's values. */
export const customFieldsKey = (storeId: string, entityType: CustomFieldEntity, entityId?: string) =>
  entityId ? [storeId, 'custom-fields', entityType, entityId] : [storeId, 'custom-fields', entityType]
