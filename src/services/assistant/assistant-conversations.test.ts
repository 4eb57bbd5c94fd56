/*
 * Runs the conversation services against a test backend, and the transcript builder on plain
 * objects. The first test inserts its rows directly, then lists, reads and deletes through the
 * services, so its steps build on each other.
 */
import { afterAll, expect, test } from 'vitest'
import { actAs, openTestApp } from '../../../backend/testing/app-client.ts'
import { openShop } from '../../../backend/testing/shops.ts'

const backend = await openTestApp()
/**
 * Imported dynamically because a static import would be evaluated before openTestApp has run.
 */
const {
  buildTranscriptMarkdown,
  deleteAssistantConversation,
  getAssistantMessages,
  listAssistantConversations,
} = await import('./assistant-conversations.ts')
afterAll(() => backend.close())

test('a store’s live conversations are listed by their last word, read in order, and go with their messages', async () => {
  const shop = await openShop(backend, 'Corner')
  // Each conversation gets two messages, with seq 2 listed before 1, so the reading order has to
  // come from the sort. 'Trial' has the latest date but is in the sandbox, so it must stay out of
  // the list.
  await backend.database.query(
    `with talk as (insert into assistant_conversations (store_id, title, environment, last_message_at) values
       ($1, 'Old', 'production', '2025-01-01'), ($1, 'New', 'production', '2025-02-01'), ($1, 'Trial', 'sandbox', '2025-03-01') returning id)
     insert into assistant_messages (store_id, conversation_id, role, content, seq)
     select $1, id, 'user', seq::text, seq from talk, unnest('{2,1}'::integer[]) seq`,
    [shop.id],
  )
  const titles = async () => (await listAssistantConversations(shop.id)).map(({ title }) => title)
  // Another shop's user gets an empty list for this store, not an error.
  actAs(backend, (await openShop(backend, 'Rival')).token)
  expect(await titles()).toEqual([])

  actAs(backend, shop.token)
  expect(await titles()).toEqual(['New', 'Old'])
  const id = (await listAssistantConversations(shop.id, 1))[0]?.id ?? ''
  expect((await getAssistantMessages(shop.id, id)).map(({ content }) => content)).toEqual(['1', '2'])
  await deleteAssistantConversation(shop.id, id)
  // The service sends a delete for the conversation alone, yet its messages must be gone too.
  expect([await titles(), await getAssistantMessages(shop.id, id)]).toEqual([['Old'], []])
})

const chart = {
  id: 'c',
  kind: 'line',
  title: 'Trend',
  xKey: 'month',
  series: [
    { key: 'revenue', label: 'Revenue' },
    { key: 'orders', label: 'Orders' },
  ],
  rows: [{ month: 'May', revenue: 12 }],
}

test('a transcript holds what was said and each chart as a table', () => {
  const conversation = { title: 'Sales in May', created_at: '2025-06-01T20:00:00Z' }
  const messages = [
    { role: 'user', content: 'How was May?', charts: null },
    { role: 'assistant', content: 'Good.', charts: [chart, { ...chart, subtitle: 'by month', rows: [] }] },
  ]
  // 20:00 UTC is 23:00 in Nairobi, hence 11:00 PM below.
  const text = buildTranscriptMarkdown(conversation, messages, 'Zov', 'Africa/Nairobi')
  // Time formatting can put a narrow no-break space before PM; it is made a plain space for the
  // comparison.
  expect(text.replace(/\u202f/g, ' ')).toBe(`# Sales in May

Started Jun 1, 2025, 11:00 PM · 2 messages

---

## You

How was May?

## Zov

Good.


Trend
| month | Revenue | Orders |
| --- | --- | --- |
| May | 12 |  |


Trend — by month
| month | Revenue | Orders |
| --- | --- | --- |
`)
  expect(buildTranscriptMarkdown(conversation, messages.slice(0, 1), 'Zov', 'UTC')).toContain(
    ' · 1 message\n',
  )
})
