import type { TestBackend } from './backend.ts'

/**
 * The customer of an online order returns one unit of its first line, or of a variant, and the store processes that. Answers what the last
 * step did, which may be a refusal.
 */
export async function returnUnit(
  backend: TestBackend,
  seller: { id: string; token: string },
  order: string,
  p_process_type: 'refund' | 'store_credit' = 'refund',
  variant: string | null = null,
) {
  const [line] = await backend.database.query<{ id: string }>(
    `with switched_on as (update stores set settings = '{"returns_enabled": true}' where id = $2)
     select id from online_order_items where order_id = $1 and coalesce(variant_id = $3, true)`,
    [order, seller.id, variant],
  )
  const client = backend.client(seller.token)
  const { data: p_return_id } = await client
    .rpc('create_return', {
      p_store_id: seller.id,
      p_channel: 'online',
      p_online_order_id: order,
      p_return_type: 'partial_refund',
      p_reason_code: 'other',
      p_items: [{ source_item_id: line?.id ?? '', quantity: 1, condition: 'sellable' }],
    })
    .throwOnError()
  const request = { p_store_id: seller.id, p_return_id }
  await client.rpc('approve_return', request).throwOnError()
  return client.rpc('process_return', { ...request, p_process_type })
}
