import { createKeyPair } from '../../server/api-keys/key-pairs.ts'
import type { Demo } from '../demo-context.ts'

/** An unused key pair for each environment, and a reworded message. No provider is connected: none could answer. */
export default async function fillIntegrations({ backend: { database }, stores }: Demo): Promise<void> {
  for (const environment of ['production', 'sandbox'] as const)
    await database.transaction((inside) => createKeyPair(inside, stores.first, environment))
  await database.query(
    `insert into customer_message_templates (store_id, trigger_key, channel, body, enabled)
     values ($1, 'order_delivered', 'sms', $2, true)`,
    [
      stores.first,
      'Asante, {{customer_name}}! Order {{order_number}} has arrived. See you soon at {{store_name}}.',
    ],
  )
}
