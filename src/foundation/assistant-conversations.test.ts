/*
 * Checks the Markdown that a conversation is exported as, with its heading, speakers and charts,
 * against one complete expected text.
 */
import { expect, test } from 'vitest'
import { buildTranscriptMarkdown } from './assistant-conversations.ts'

/**
 * The only row has no `orders`, which must leave an empty cell instead of shifting or dropping the
 * column.
 */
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
  // 20:00 UTC is 23:00 in Nairobi, hence 11:00 PM below.
  const conversation = { title: 'Sales in May', created_at: '2025-06-01T20:00:00Z' }
  const messages = [
    { role: 'user', content: 'How was May?', charts: null },
    { role: 'assistant', content: 'Good.', charts: [chart, { ...chart, subtitle: 'by month', rows: [] }] },
  ]
  const text = buildTranscriptMarkdown(conversation, messages, 'Zov', 'Africa/Nairobi')
  // Time formatting may put a narrow no-break space before PM, so it is made a plain space first.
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
