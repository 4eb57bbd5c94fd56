/*
 * Inserts a single automation for paid orders, with its steps held as JSON in the definition
 * column.
 */
import type { Demo } from '../demo-context.ts'

/**
 * The condition on the order total stands before the email step, and the array keeps that order
 * when stored.
 */
const STEPS = [
  { type: 'condition', when: 'order.total > 100' },
  { type: 'notify', channel: 'email', template: 'vip_thanks' },
]

/** A recipe to try out, switched off so that it mails nobody. */
export default async function seedExtensions(demo: Demo): Promise<void> {
  await demo.backend.database.query(
    `insert into merchant_extensions (store_id, name, enabled, tier, kind, trigger_event, execution, is_sync, definition)
     values ($1, 'VIP thank-you email', false, 'declarative', 'automation', 'order.paid', 'hosted', false, $2::text::jsonb)`,
    [demo.stores.first, JSON.stringify({ steps: STEPS })],
  )
}
