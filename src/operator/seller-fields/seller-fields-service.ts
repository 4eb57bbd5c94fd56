/*
 * Reads, provisions and withdraws seller fields through backend functions. The list's row type
 * comes from the database function's own return type, so the page follows its shape.
 */
import { queryOptions } from '@tanstack/react-query'
import { backendClient } from '@/foundation/backend/backend-client'
import type { Database } from '@/foundation/backend/database'
import { unwrap } from '@/foundation/backend/unwrap'
import type { SellerFieldDraft } from './seller-field-form'

export type SellerFieldSummary = Database['public']['Functions']['list_seller_fields']['Returns'][number]

export const listSellerFields = async () => unwrap(await backendClient.rpc('list_seller_fields'))

export const sellerFieldsQuery = queryOptions({
  queryKey: ['operator', 'seller-fields'],
  queryFn: listSellerFields,
})

/** Returns the number of sellers that got the field. */
export const provisionSellerField = async (field: SellerFieldDraft) =>
  unwrap(await backendClient.rpc('provision_seller_field', { p_field: field }))

/**
 * A field is identified by its entity type together with its key, the same pair the page uses as
 * its row key, so both must be sent.
 */
export async function withdrawSellerField(field: Pick<SellerFieldSummary, 'entity_type' | 'field_name'>) {
  unwrap(
    await backendClient.rpc('withdraw_seller_field', {
      p_entity_type: field.entity_type,
      p_field_name: field.field_name,
    }),
  )
}
