import type { Demo } from '../demo-context.ts'

/** The first store uses two of its starter messages, and has left a note on its latest shipments. */
export default async function seedOnlineOrders({ backend, stores }: Demo): Promise<void> {
  await backend.database.query(
    `update order_status_note_presets set enabled = true where store_id = $1 and to_status in ('processing', 'shipped')`,
    [stores.first],
  )
  await backend.database.query(
    `insert into order_status_notes (store_id, order_id, from_status, to_status, body, created_at)
     select store_id, id, 'processing', 'shipped', 'Your parcel is with our rider, who will call before arriving.', shipped_at
     from online_orders where store_id = $1 and shipped_at is not null order by shipped_at desc limit 12`,
    [stores.first],
  )
}
