/*
 * Measures the assistant's reads one by one in a store with many sales and past chats. Each
 * statement runs through queryAsCaller with the caller that the store's token stands for, so the
 * figures include what that costs, and each becomes one line judged against the limit for a
 * request.
 */
import { queryAsCaller } from '../../backend/server/assistant/tool.ts'
import { bearerOf } from '../../backend/server/caller.ts'
import { figure, REQUEST_LIMIT_MS } from '../figures.ts'
import { openLargeStore } from '../open-large-store.ts'
import fillAssistant from './large-store/assistant.ts'
import fillCustomers from './large-store/customers.ts'
import fillInventory from './large-store/inventory.ts'
import fillSales from './large-store/sales.ts'

/**
 * The keys are the labels in the report. Each statement needs the store's id as `$1`, which is not
 * passed with the SQL, so it has to come from the scope.
 */
const READS = {
  'A year of sales': 'select app.assistant_sales($1, 366)',
  'Best sellers of a month': `select app.assistant_products($1, 30, 'best_selling', null, 50)`,
  'Not sold in a year': `select app.assistant_products($1, 366, 'not_selling', null, 50)`,
  'Best customers of a year': 'select app.assistant_customers($1, 366, null, 50)',
  'Past chats':
    'select * from assistant_conversations where store_id = $1 order by last_message_at desc limit 50',
  'Waiting drafts': `select * from ai_action_proposals where store_id = $1 and status = 'pending'`,
}

/** What the assistant's tools and lists read, over 100,000 sales. */
export async function benchAssistant(): Promise<string[]> {
  const { backend, id, token } = await openLargeStore([
    fillCustomers,
    fillInventory,
    fillSales,
    fillAssistant,
  ])
  try {
    const scope = { backend, caller: await bearerOf(token, backend), storeId: id }
    const lines: string[] = []
    // One after another, so that no read is slowed by another and each figure belongs to one
    // statement.
    for (const [name, sql] of Object.entries(READS)) {
      const began = performance.now()
      await queryAsCaller(scope, sql)
      lines.push(`${name}: ${figure(performance.now() - began, REQUEST_LIMIT_MS)}`)
    }
    return lines
  } finally {
    await backend.close()
  }
}
