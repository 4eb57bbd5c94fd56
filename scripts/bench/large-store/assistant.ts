/*
 * Fills the assistant's history through the database's own functions rather than by plain inserts.
 */
import type { LargeStore } from '../../insert-in-bulk.ts'

/** 2,000 past chats and 200 drafts that wait for approval. */
export default async function fillAssistant({ database, storeId }: LargeStore): Promise<void> {
  // The exchanges are recorded for the store's owner, whose id comes from the store's row, so the
  // store must exist.
  await database.query(
    `select app.record_exchange(id, owner_id, null, 'Question ' || n, '{"answer": "An answer."}', false)
     from stores, generate_series(1, 2000) n where id = $1`,
    [storeId],
  )
  await database.query(
    `select app.propose($1, 'gift_cards', jsonb_build_object('value', 10, 'issued_to', 'Customer ' || n), 'A loyal customer.')
     from generate_series(1, 200) n`,
    [storeId],
  )
}
