import { useQuery } from '@tanstack/react-query'
import { usePermissions } from '@/foundation/auth/use-permissions'
import { type CustomFieldEntity, getCustomFieldsForEntity } from '@/services/custom-fields'
import { customFieldsKey } from '@/shared/custom-fields/custom-fields-key'

/** Whether a record's screen has anything to show of custom fields: some that are defined, or the right to define them. */
export function useCustomFieldsVisible(
  storeId: string | null | undefined,
  entityType: CustomFieldEntity,
): boolean {
  const { hasPermission } = usePermissions()
  const { data } = useQuery({
    queryKey: customFieldsKey(storeId ?? '', entityType),
    queryFn: () => getCustomFieldsForEntity(storeId ?? '', entityType),
    enabled: Boolean(storeId),
  })
  return Boolean(storeId) && (hasPermission('manage_settings') || Boolean(data?.length))
}
