/*
 * Pins the assistant's text rules by example: parsed blocks, labels for charts and chats, the
 * phases chosen for a question and the exported transcript. The transcript is built as a real PDF
 * and its text is read back, so page breaks and replaced characters are checked as well.
 */
import { extractText } from 'unpdf'
import { expect, test } from 'vitest'
import { formatChartDay, formatChartValue, truncateLabel } from './answer/chart-format'
import { parseMarkdownBlocks } from './answer/markdown-blocks'
import { formatChatAge, transcriptFileStem } from './history/chat-labels'
import { buildTranscriptPdf } from './history/transcript-pdf'
import { progressPhasesFor } from './progress-phases'

test('an answer is split into headings, lists and paragraphs', () => {
  // The blank line before `1. e` is why the numbers come as two lists. The indented `- f` and the
  // five marks of `##### g` fit neither pattern and stay paragraphs with their markers.
  expect(parseMarkdownBlocks('## Sales\r\n- a\n* b\n3. c\n7) d\n\n1. e\n  - f\n##### g')).toEqual([
    { kind: 'heading', level: 2, text: 'Sales' },
    { kind: 'bullets', items: ['a', 'b'] },
    { kind: 'numbers', items: ['c', 'd'] },
    { kind: 'numbers', items: ['e'] },
    { kind: 'paragraph', text: '  - f' },
    { kind: 'paragraph', text: '##### g' },
  ])
  expect(parseMarkdownBlocks({ a: 1 })).toEqual([{ kind: 'paragraph', text: '{"a":1}' }])
})

// The limit of 8 for `Accessories` includes the ellipsis: seven letters and the sign. The age of
// 90 minutes lies far from a full hour, so the time the test takes cannot change its label.
test.each([
  [formatChartValue(999, 'currency', 'USD'), 'USD 999'],
  [formatChartValue(1500, 'currency', 'USD'), 'USD 1.5k'],
  [formatChartValue(-12345, 'currency', 'USD'), 'USD -12k'],
  [formatChartValue(1500.5, 'currency', 'USD', false), 'USD 1,500.5'],
  [formatChartValue(9999), '9,999'],
  [formatChartValue('many'), '0'],
  [formatChartDay('2024-03-05'), 'Mar 5'],
  [formatChartDay('2024-3-5'), '2024-3-5'],
  [truncateLabel('Accessories', 8), 'Accesso…'],
  [transcriptFileStem('Q3 — Plan!'), 'q3-plan'],
  [transcriptFileStem('?!'), 'chat'],
  [formatChatAge(new Date(Date.now() - 90 * 60_000).toISOString()), '1h'],
])('%s is written as %s', (written, expected) => expect(written).toBe(expected))

// Compares the third phase, where these five questions each get a different label.
test.each([
  ['Set up a weekly sale', 'Setting up the standing rule'],
  ['Create a discount for slow stock', 'Preparing the draft for your approval'],
  ['Make sales grow', 'Making the change'],
  ['How are sales?', 'Working out what it means'],
  ['What is a lookbook?', "Writing Zov's answer"],
])('"%s" goes through "%s"', (question, label) =>
  expect(progressPhasesFor(question, 'Zov')[2]?.label).toBe(label),
)

test('a transcript has plain text, numbered pages, and a table for a chart without a picture', async () => {
  const chart = {
    id: 'c',
    kind: 'line',
    title: 'Trend',
    xKey: 'day',
    series: [{ key: 'n', label: 'Orders' }],
    rows: [{ day: 'May', n: 12 }],
  }
  // Sixty line breaks fill the first page, so the answer lands on the second. The two bytes given
  // as the chart's picture are no image, which is why its rows are expected as a table.
  const bytes = await buildTranscriptPdf(
    { title: 'Sales', createdAt: '2025-06-01T20:00:00Z', assistantName: 'Zov', timeZone: 'UTC' },
    [
      { role: 'user', content: `“Well”?${'\n'.repeat(60)}` },
      { role: 'assistant', content: '## Up\n**12** – `new`🎉', charts: [chart] },
    ],
    async () => new Map([['c', new Uint8Array([1, 2])]]),
  )
  const { text } = await extractText(bytes)
  // The curly quotes come back straight; on the next page the dash has become a hyphen and the
  // emoji is gone.
  expect(text[0]).toMatch(/8:00 PM - 2 messages\nYou\n"Well"\?\n1 \/ 2$/)
  expect(text[1]).toBe('Zov\nUp\n12 - new\nTrend\nday | Orders\nMay | 12\n2 / 2')
})
