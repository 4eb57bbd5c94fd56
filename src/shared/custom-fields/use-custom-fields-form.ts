import { useQuery } from '@tanstack/react-query'
import { useCallback, useRef, useState } from 'react'
import {
  type CustomFieldDefinition,
  type CustomFieldEntity,
  type CustomFieldErrors,
  type CustomFieldPendingValues,
  flushCustomFieldValues,
  getCustomFieldsForEntity,
  hasCustomFieldValue,
} from '@/services/custom-fields'
import { customFieldsKey } from '@/shared/custom-fields/custom-fields-key'
import type { CustomFieldsPanelProps } from '@/shared/custom-fields/custom-fields-panel'

const NONE: CustomFieldDefinition[] = []

/** Collects the custom fields of a record that does not exist yet, and saves them once it does. */
export function useCustomFieldsForm(entityType: CustomFieldEntity, storeId: string | null | undefined) {
  const collectedValues = useRef<CustomFieldPendingValues>({})
  const [errors, setErrors] = useState<CustomFieldErrors>({})
  const {
    data: definitions = NONE,
    isFetching,
    refetch,
  } = useQuery({
    queryKey: customFieldsKey(storeId ?? '', entityType),
    queryFn: () => getCustomFieldsForEntity(storeId ?? '', entityType),
    enabled: Boolean(storeId),
    // A field may have been made required since.
    refetchOnMount: 'always',
  })

  const collect = useCallback((values: CustomFieldPendingValues) => {
    collectedValues.current = values
  }, [])

  /** For the panel, which saves by itself where the record exists. */
  const panelProps = useCallback(
    (entityId?: string | null): CustomFieldsPanelProps => ({
      storeId: storeId ?? '',
      entityType,
      entityId: entityId ?? undefined,
      onPendingChange: collect,
      externalErrors: errors,
    }),
    [storeId, entityType, collect, errors],
  )

  /** Saves what was collected for the record that now exists; returns what was refused. */
  const flush = useCallback(
    async (entityId: string | null | undefined): Promise<CustomFieldErrors> => {
      const values = collectedValues.current
      if (!storeId || !entityId || Object.keys(values).length === 0) return {}
      const refusals = await flushCustomFieldValues({ storeId, entityType, entityId, values })
      // Refused values, and those edited meanwhile, wait for the next flush.
      collectedValues.current = Object.fromEntries(
        Object.entries(collectedValues.current).filter(
          ([key, value]) => key in refusals || value !== values[key],
        ),
      )
      setErrors(refusals)
      return refusals
    },
    [storeId, entityType],
  )

  /** The required fields that have no value yet. A quick save waits for the fields to load. */
  const validate = useCallback(
    async (values: Record<string, unknown> = {}): Promise<CustomFieldErrors> => {
      const current = isFetching ? ((await refetch({ cancelRefetch: false })).data ?? NONE) : definitions
      const missingFields = current.filter(({ field_name, is_required }) => {
        const pending = collectedValues.current[field_name]
        return (
          is_required && ![pending?.value, pending?.valueJson, values[field_name]].some(hasCustomFieldValue)
        )
      })
      const messages = Object.fromEntries(
        missingFields.map(({ field_name, field_label }) => [field_name, `${field_label} is required.`]),
      )
      setErrors(messages)
      return messages
    },
    [definitions, isFetching, refetch],
  )

  const reset = useCallback(() => {
    collectedValues.current = {}
    setErrors({})
  }, [])

  return {
    panelProps,
    flush,
    validate,
    reset,
    errors,
    requiredFields: definitions.filter((definition) => definition.is_required),
    definitions,
    enabled: Boolean(storeId),
  }
}

export type CustomFieldsForm = ReturnType<typeof useCustomFieldsForm>
