/*
 * Reads an agency's custom fields through a database function and changes them through agency
 * management actions. The query's key is what callers invalidate after adding or withdrawing a
 * field.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import { callAgencyManage } from '@/services/agencies/agency-service'
import type { NewAgencyField } from './field-schema'

export type AgencyCustomFieldSummary =
  Database['public']['Functions']['list_agency_custom_fields']['Returns'][number]

async function listAgencyCustomFields(agencyId: string): Promise<AgencyCustomFieldSummary[]> {
  const fields = unwrap(await backendClient.rpc('list_agency_custom_fields', { p_agency_id: agencyId }))
  // Sorts in place by the visible label, using locale rules so that upper and lower case don't
  // form separate blocks.
  return fields.sort((a, b) => a.field_label.localeCompare(b.field_label))
}

export const agencyCustomFieldsQuery = (agencyId: string) =>
  queryOptions({
    queryKey: ['agency', agencyId, 'custom-fields'],
    queryFn: () => listAgencyCustomFields(agencyId),
  })

/**
 * The input is the schema's output, so it already carries the derived `field_name` and the parsed
 * options next to the typed values.
 */
export const provisionAgencyCustomField = (agencyId: string, field: NewAgencyField) =>
  callAgencyManage('provision_custom_field', { agency_id: agencyId, ...field })

/**
 * A field is identified by its record type together with its name, the same pair that forms the
 * row key in the list; the name alone could occur on two record types.
 */
export const withdrawAgencyCustomField = (
  agencyId: string,
  { entity_type, field_name }: AgencyCustomFieldSummary,
) => callAgencyManage('withdraw_custom_field', { agency_id: agencyId, entity_type, field_name })
